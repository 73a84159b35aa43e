// The results of interbeds as layers: printed in the listing and saved in binary files. All of them
// use BUFF.
#pragma once

#include <string_view>
#include <vector>

#include "utilities/array.hpp"
#include "utilities/griddata.hpp"

/// What a time step does with one kind of result.
struct LayerOutput {
  std::string_view text;  ///< 16 characters
  bool prints = false, saves = false;
  int print_code = 0;  ///< negative for the strip layout
  int unit = 0;
  StepTime time{};

  bool due() const { return prints || saves; }
  void print(View2<const float> values, int layer) const;
  void save(View2<const float> values, int layer) const;
};
void print_layer(View2<const float> values, std::string_view text, int KSTEP, int KPERIOD,
                 int layer, int print_code);

/// A result of one system of beds.
struct SystemResult {
  int system;  ///< its number among its kind
  int layer;
  View2<const double> values;
};
using SystemResults = std::vector<SystemResult>;
SystemResults by_system(View1<const int> layers, View3<const double> values);

// Each does nothing unless the output is due.
void put_layer(const LayerOutput& output, View2<const double> values, int layer);
/// The sum over all systems, as layer 1.
void put_sum(const LayerOutput& output, const SystemResults& results);
/// The sum in each layer that has a system: all of them printed, then all saved.
void put_layer_sums(const LayerOutput& output, const SystemResults& results);
/// The sums from the base of the model up to each layer's top.
void put_sums_from_base(const LayerOutput& output, const SystemResults& results);
/// One system after another, printed with its layer below a heading that ends with `kind`, and
/// saved with its own number in place of the layer's.
void put_systems(const LayerOutput& output, const SystemResults& results, std::string_view kind);

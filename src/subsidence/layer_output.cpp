/*
 * Turns the results of interbed systems into layers and hands them to the listing and to a binary
 * file. by_system pairs each system with its layer; the put functions take such lists, bring the
 * values to single precision in BUFF and pass them to LayerOutput, which prints or saves as its
 * flags say. BUFF is the only work array, so an output that is due overwrites what it held, and
 * one has to be finished before the next begins.
 */
#include "subsidence/layer_output.hpp"

#include <algorithm>

#include "subsidence/interbed_input.hpp"
#include "utilities/array_printers.hpp"

namespace {

View3<float> cleared_buffer() {
  const View3<float> BUFF = current<GRIDDATA>().BUFF;
  std::fill(BUFF.begin(), BUFF.end(), 0.0F);
  return BUFF;
}

template <class T>
void add(View2<float> to, View2<const T> values) {
  // Each addition is done in double precision and rounded once, to the float that BUFF can hold.
  std::transform(to.begin(), to.end(), values.begin(), to.begin(),
                 [](float sum, T value) { return float(double(sum) + double(value)); });
}

/// Leaves the sums in BUFF and returns the layers that have a system.
std::vector<int> sum_by_layer(const SystemResults& results) {
  const View3<float> BUFF = cleared_buffer();
  std::vector<int> layers;
  for (const SystemResult& result : results) {
    add(BUFF.slice(result.layer), result.values);
    layers.push_back(result.layer);
  }
  // Several systems may share a layer, and unique drops only equal neighbours, so the sort comes
  // first: 3, 1, 3 becomes 1, 3.
  std::sort(layers.begin(), layers.end());
  layers.erase(std::unique(layers.begin(), layers.end()), layers.end());
  return layers;
}

/// Prints a layer and saves it, the latter under another number if need be.
void put(const LayerOutput& output, View2<const double> values, int layer, int saved_layer) {
  const View2<float> shown = current<GRIDDATA>().BUFF.slice(1);
  std::transform(values.begin(), values.end(), shown.begin(),
                 [](double value) { return float(value); });
  output.print(shown, layer);
  output.save(shown, saved_layer);
}

void put_layers(const LayerOutput& output, const std::vector<int>& layers) {
  const View3<float> BUFF = current<GRIDDATA>().BUFF;
  for (const int layer : layers) output.print(BUFF.slice(layer), layer);
  for (const int layer : layers) output.save(BUFF.slice(layer), layer);
}

}  // namespace

void print_layer(View2<const float> values, std::string_view text, int KSTEP, int KPERIOD,
                 int layer, int print_code) {
  if (print_code < 0)
    UPRSTRIP(values, text, KSTEP, KPERIOD, layer, -print_code);
  else
    UPRWRAP(values, text, KSTEP, KPERIOD, layer, print_code);
}

void LayerOutput::print(View2<const float> values, int layer) const {
  if (prints) print_layer(values, text, time.KSTEP, time.KPERIOD, layer, print_code);
}

void LayerOutput::save(View2<const float> values, int layer) const {
  if (saves) USAVEBIN(values, text, time, layer, unit);
}

SystemResults by_system(View1<const int> layers, View3<const double> values) {
  SystemResults results;
  for (int s = 1; s <= layers.size(); ++s) results.push_back({s, layers(s), values.slice(s)});
  return results;
}

void put_layer(const LayerOutput& output, View2<const double> values, int layer) {
  if (output.due()) put(output, values, layer, layer);
}

void put_sum(const LayerOutput& output, const SystemResults& results) {
  if (!output.due()) return;
  const View2<float> sum = cleared_buffer().slice(1);
  for (const SystemResult& result : results) add(sum, result.values);
  output.print(sum, 1);
  output.save(sum, 1);
}

void put_layer_sums(const LayerOutput& output, const SystemResults& results) {
  if (output.due()) put_layers(output, sum_by_layer(results));
}

void put_sums_from_base(const LayerOutput& output, const SystemResults& results) {
  if (!output.due()) return;
  sum_by_layer(results);
  const View3<float> BUFF = current<GRIDDATA>().BUFF;
  std::vector<int> layers{1};
  // Goes up from the last layer but one, so that the layer below already holds its sum from the
  // base. Sums of 1, 2 and 4 in layers 1 to 3 become 7, 6 and 4. Layers without a system start at
  // 0 and are put out as well.
  for (int layer = int(BUFF.extent(3)) - 1; layer >= 1; --layer) {
    // T has to be named: the compiler can't deduce it when a view of plain floats is passed for
    // one of const T.
    add<float>(BUFF.slice(layer), BUFF.slice(layer + 1));
    layers.push_back(int(layers.size()) + 1);
  }
  put_layers(output, layers);
}

void put_systems(const LayerOutput& output, const SystemResults& results, std::string_view kind) {
  if (!output.due()) return;
  for (const auto& [system, layer, values] : results) {
    if (output.prints) list_system(system, kind);
    put(output, values, layer, system);
  }
}

// The output control of the packages SUB and SWT: what they print and save in each time step of the
// run, read before it begins.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "subsidence/layer_output.hpp"

/// A kind of result as the file and its echo know it.
struct OutputKind {
  std::string_view name;       ///< before " PRINT FORMAT IS NUMBER"
  std::string_view unit_name;  ///< between "UNIT FOR SAVING " and " IS"
  int print_flag;              ///< the flag that follows asks to save
  bool exists = true;          ///< whether the model has any such result: else no file is needed
};

class OutputPlan {
 public:
  /// A plan for all time steps, without any output.
  void start(const GRIDDATA& grid, std::vector<OutputKind> kinds, int flags);
  /// Reads the print codes and units of all kinds and then so many records, each with flags for a
  /// range of time steps. Stops when a file that is to receive results of this package can't.
  void read(int unit, const GRIDDATA& grid, int records, std::string_view package);

  bool asks(int flag, int KSTEP, int KPERIOD) const { return has(flags_of(KSTEP, KPERIOD), flag); }
  /// Whether any time step prints or saves this kind, counted from 0.
  bool ever_puts(int kind) const;
  LayerOutput output(int kind, std::string_view text, const StepTime& time) const;

 private:
  using Flags = std::uint32_t;  ///< a bit for each flag, from bit 1 on

  static bool has(Flags flags, int flag) { return (flags >> flag & 1U) != 0; }
  Flags flags_of(int KSTEP, int KPERIOD) const {
    return steps_[std::size_t(steps_before_[std::size_t(KPERIOD)] + KSTEP - 1)];
  }
  void read_forms(int unit);
  void read_record(int unit, const GRIDDATA& grid);

  struct Form {
    int print_code = 0, unit = 0;
  };
  std::vector<OutputKind> kinds_;
  std::vector<Form> forms_;  ///< of each kind
  int flag_count_ = 0;
  std::vector<Flags> steps_;       ///< for all time steps of the run
  std::vector<int> steps_before_;  ///< steps of the periods before each one, which count from 1
  Flags asked_ = 0;                ///< all flags that any step has
};

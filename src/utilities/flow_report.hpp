// What a package reports of its flows after each time step: a term of the volumetric budget, and on
// request the flow of every cell, in the listing or as a cell-by-cell record.
//
//   FlowReport report("          DRAINS", ICBUNIT, KSTEP, KPERIOD);
//   report.begin_list(NACTIVE, AUXNAMES);
//   for (each entry) {
//     if (active) report.add(cell, flow);      // and report.list_flow(...) when report.listed()
//     report.add_entry(cell, flow, auxiliary);
//   }
//   report.save_array();
//   report.book();
//
// Calls for a form of output that is not due do nothing. Cells are given by their number; a
// positive flow enters the aquifer.
#pragma once

#include <string>
#include <vector>

#include "utilities/budget_records.hpp"
#include "utilities/griddata.hpp"
#include "utilities/listing.hpp"

/// What a package writes when output control asks for compact records.
enum class CompactForm {
  list,    ///< an entry for each boundary cell: begin_list or begin_plain_list, then add_entry
  layers,  ///< a value for each row and column: save_layers
  cells,   ///< a value for every cell: save_array
  array    ///< the full array all the same: save_array
};

class FlowReport {
 public:
  /// The package's cell-by-cell unit receives the records when it is above 0; below 0 it asks for
  /// lines in the listing.
  FlowReport(const char* term, int unit, int KSTEP, int KPERIOD,
             CompactForm compact_form = CompactForm::list);

  void add(int cell, double flow) {
    add_to_budget(flow);
    add_to_array(cell, flow);
  }
  /// The same for packages that only take water out: a rounding error that turns the sign of a tiny
  /// flow is no inflow.
  void add_outflow(int cell, double flow) {
    rate_out_ -= flow;
    add_to_array(cell, flow);
  }
  // The two halves of add, for flows that count in only one of them.
  void add_to_budget(double flow) {
    if (flow >= 0)
      rate_in_ += flow;
    else
      rate_out_ -= flow;
  }
  void add_to_array(int cell, double flow) {
    if (array_ != nullptr) array_[cell - 1] += float(flow);
  }

  /// Whether this step's flows are due in the listing, or as an array.
  bool listed() const { return output_ == Output::listing; }
  bool has_array() const { return array_ != nullptr; }
  /// The heading begins with the term itself, not with a blank before it.
  void drop_margin() { margin_ = ""; }
  /// Prints a line about one flow, the first one below a heading.
  template <class... Pieces>
  void list_flow(const Pieces&... pieces) {
    if (!listed()) return;
    print_heading();
    list_line(" ", pieces...);
  }

  /// Announces how many entries follow. Their auxiliary values are saved when output control says
  /// so.
  void begin_list(int entries, const std::vector<std::string>& auxiliary_names);
  void begin_plain_list(int entries);
  void add_entry(int cell, double flow, const float* auxiliary = nullptr) {
    if (output_ == Output::list) UBDSV4ENT(unit_, cell, float(flow), auxiliary, auxiliary_count_);
  }

  void save_array();
  /// The same, or in compact form each column's value in the layer that `layers` names.
  void save_layers(View2<const int> layers, bool layer_1_only);

  /// Adds the term to the budget.
  void book();

 private:
  enum class Output { none, listing, array, layers, cells, list };

  void print_heading();

  const char* term_;
  const char* margin_ = " ";  ///< of the heading
  int unit_;
  StepTime time_;
  Output output_ = Output::none;
  float* array_ = nullptr;  ///< BUFF, when it is due
  double rate_in_ = 0, rate_out_ = 0;
  int auxiliary_count_ = 0;
  bool has_heading_ = false;
};

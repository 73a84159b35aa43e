/*
 * Decides once, in the constructor, in which form a package's flows are written; later calls act
 * only when their form was chosen. The budget sums are kept in any case, and book() hands them
 * over. The array forms share the global BUFF, so one report must be saved before the next that
 * uses it is constructed.
 */
#include "utilities/flow_report.hpp"

#include <algorithm>

FlowReport::FlowReport(const char* term, int unit, int KSTEP, int KPERIOD, CompactForm compact_form)
    : term_(term), unit_(unit), time_(step_time(current<BASDATA>(), KSTEP, KPERIOD)) {
  const int ICBCFL = current<BASDATA>().ICBCFL;
  if (ICBCFL == 0 || unit == 0) return;
  if (unit < 0)
    output_ = Output::listing;
  else if (ICBCFL == 1 || compact_form == CompactForm::array)
    output_ = Output::array;
  else if (compact_form == CompactForm::list)
    output_ = Output::list;
  else
    output_ = compact_form == CompactForm::cells ? Output::cells : Output::layers;
  if (output_ != Output::listing && output_ != Output::list) {
    const View3<float> BUFF = current<GRIDDATA>().BUFF;
    std::fill(BUFF.begin(), BUFF.end(), 0.0F);
    array_ = BUFF.data();
  }
}

void FlowReport::print_heading() {
  if (has_heading_) return;
  has_heading_ = true;
  list_line();
  list_line(margin_, term_, "   PERIOD ", integer(time_.KPERIOD, 4), "   STEP ",
            integer(time_.KSTEP, 3));
}

void FlowReport::begin_list(int entries, const std::vector<std::string>& auxiliary_names) {
  if (output_ != Output::list) return;
  const bool with_auxiliary = current<BASDATA>().IAUXSAVE != 0;
  // add_entry() passes this count with every entry, so it has to match the names given to UBDSV4
  // below.
  auxiliary_count_ = with_auxiliary ? int(auxiliary_names.size()) : 0;
  UBDSV4(time_, term_, unit_, with_auxiliary ? auxiliary_names : std::vector<std::string>{},
         entries);
}

void FlowReport::begin_plain_list(int entries) {
  if (output_ == Output::list) UBDSV2(time_, term_, unit_, entries);
}

void FlowReport::save_array() {
  if (output_ == Output::array) UBUDSV(time_, term_, unit_, current<GRIDDATA>().BUFF);
  if (output_ == Output::cells) UBDSV1(time_, term_, unit_, current<GRIDDATA>().BUFF);
}

void FlowReport::save_layers(View2<const int> layers, bool layer_1_only) {
  // Acts when the full array is due; output_ has one value, so at most one record is written.
  save_array();
  if (output_ == Output::layers)
    UBDSV3(time_, term_, unit_, current<GRIDDATA>().BUFF, layers, layer_1_only);
}

void FlowReport::book() { add_budget_term(current<BASDATA>(), term_, rate_in_, rate_out_); }

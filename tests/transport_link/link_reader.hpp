// Reads the link file back, in both of its forms.
#pragma once

#include <cstring>
#include <map>
#include <sstream>
#include <stdexcept>
#include <string>
#include <vector>

#include "support.hpp"

// One entry of a list. The origin is read for MNW and DRT only and is 0 for the others.
struct LinkEntry {
  int layer, row, column;
  double flow;
  int origin;
};

// Which members are filled depends on the label: values alone for arrays of cells, layers and
// values for RCH, EVT and ETS, entries alone for lists.
struct LinkRecord {
  std::vector<double> values;  ///< of each cell or column
  std::vector<int> layers;     ///< of each column
  std::vector<LinkEntry> entries;
};

struct LinkStep {
  int period, step;
  std::map<std::string, LinkRecord> records;
};

// The constructor reads the whole file, so header and steps are complete afterwards. Position at_
// serves the binary form and text_ the text form.
class LinkReader {
 public:
  LinkReader(const std::string& content, bool is_text, std::size_t size_of_grid,
             std::size_t columns)
      : content_(content), text_(content), is_text_(is_text) {
    EXPECT_EQ(label(11), "MT3D4.00.00");
    for (int i = 0; i < 21; ++i) header.push_back(integer());
    while (more()) read_record(size_of_grid, columns);
  }

  std::vector<int> header;
  std::vector<LinkStep> steps;

 private:
  template <class T>
  T number() {
    T value{};
    // Text ends when no further number can be parsed, binary content when fewer bytes are left
    // than the value takes.
    const bool ends = is_text_ ? !(text_ >> value) : at_ + sizeof value > content_.size();
    if (ends) throw std::runtime_error("the link file ends within a record");
    if (!is_text_) {
      std::memcpy(&value, content_.data() + at_, sizeof value);
      at_ += sizeof value;
    }
    return value;
  }
  int integer() { return number<int>(); }
  // Text is parsed as float, too, so that both forms round to the same number and can be compared
  // exactly.
  double real() { return double(number<float>()); }
  std::string label(std::size_t width) {
    std::string value;
    if (is_text_) {
      // The first getline drops the opening quote, the second reads up to the closing one and
      // keeps the blanks that fill the width.
      std::getline(text_ >> std::ws, value, '\'');
      std::getline(text_, value, '\'');
    } else {
      value = content_.substr(at_, width);
      at_ += width;
    }
    EXPECT_EQ(value.size(), width);
    return value.substr(0, value.find_last_not_of(' ') + 1);
  }
  // Skipping white space first keeps a final line break from passing for another record.
  bool more() { return is_text_ ? !(text_ >> std::ws).eof() : at_ < content_.size(); }

  void read_record(std::size_t cells, std::size_t columns) {
    const int period = integer(), step = integer();
    for (int i = 0; i < 3; ++i) integer();
    // Records of one step must follow each other; a change of period or step begins a new one.
    if (steps.empty() || steps.back().period != period || steps.back().step != step)
      steps.push_back({period, step, {}});
    const std::string name = label(16);
    LinkRecord& record = steps.back().records[name];
    if (name == "RCH" || name == "EVT" || name == "ETS") {
      for (std::size_t i = 0; i < columns; ++i) record.layers.push_back(integer());
      for (std::size_t i = 0; i < columns; ++i) record.values.push_back(real());
    } else if (name == "THKSAT" || name == "STO" || name.front() == 'Q') {
      for (std::size_t i = 0; i < cells; ++i) record.values.push_back(real());
    } else {
      for (int left = integer(); left > 0; --left) {
        LinkEntry& entry = record.entries.emplace_back();
        // Braces evaluate their items from left to right, which the order of these reads depends
        // on; a function call's arguments would not promise that.
        entry = {integer(), integer(), integer(), real(), 0};
        if (name != "MNW" && name != "DRT") continue;
        entry.origin = integer();
        EXPECT_EQ(real(), 0);
      }
    }
  }

  std::string content_;
  std::size_t at_ = 0;
  std::istringstream text_;
  bool is_text_;
};

// Looks for properties that no ground has. They stay as they are: the run only tells of them.
#pragma once

#include <limits>
#include <map>
#include <string>
#include <string_view>

#include "utilities/array.hpp"
#include "utilities/warnings.hpp"

class PropertyCheck {
 public:
  /// Looks at the active cells of a layer, for values below 0 or above the largest.
  void look_at(View2<const float> values, int layer, std::string_view title,
               float largest = std::numeric_limits<float>::max());
  /// One warning for each property.
  void warn() const;

 private:
  std::map<std::string, OddCells> faults_;
};

// What the tests of the interbeds share: a strip of cells whose heads follow the specified ones,
// and results found by their names.
#pragma once

#include <string>
#include <vector>

#include "support.hpp"

/// Confined or, when the type is 1, with a water table; the storage is the aquifer's own.
inline std::string flow_properties(int layers, int type, double conductivity, double storage) {
  const std::string all = std::to_string(layers) + "*";
  std::string text = "0 -888 0\n" + all + std::to_string(type) + "\n" + all + "0\n" + all + "1\n" +
                     all + "0\n" + all + "0\n";
  for (int k = 0; k < layers; ++k)
    text += "CONSTANT " + std::to_string(conductivity) + "\nCONSTANT 1\nCONSTANT " +
            std::to_string(storage) + "\n" + (type != 0 ? "CONSTANT 0.1\n" : "");
  return text;
}

/// The layers that were saved under this name, in their order.
inline std::vector<SavedRecord> saved(const Model& model, const std::string& text) {
  std::vector<SavedRecord> found;
  for (const SavedRecord& record : model.saved_heads())
    if (record.text == text) found.push_back(record);
  return found;
}

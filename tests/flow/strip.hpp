// Rows of cells. A strip has five, 100 long and 50 wide, between two specified heads.
#pragma once

#include <cmath>
#include <string>
#include <utility>
#include <vector>

#include "support.hpp"

inline constexpr const char* SOLVER = "100 50 1\n1E-7 1E-5 1 2 0 0 1\n";

/// Array input of one row of cells.
inline std::string cells(const std::vector<double>& values, double more = 0) {
  std::string text = "INTERNAL 1 (FREE) -1\n";
  for (const double value : values) text += std::to_string(value + more) + " ";
  return text;
}

inline ModelGrid strip(int layers, double first_head, double last_head) {
  ModelGrid grid;
  grid.layers = layers;
  grid.columns = 5;
  grid.delr = 100;
  grid.delc = 50;
  grid.bottoms.clear();
  for (int k = 1; k <= layers; ++k) grid.bottoms.push_back(-10 * k);
  grid.ibound.assign(std::size_t(layers), "INTERNAL 1 (FREE) -1\n-1 3*1 -1");
  grid.heads = "INTERNAL 1 (FREE) -1\n" + std::to_string(first_head) + " 3*" +
               std::to_string((first_head + last_head) / 2) + " " + std::to_string(last_head);
  return grid;
}

/// Between two fixed heads and under recharge R the squared thickness of the water is a parabola:
/// b^2 = b1^2 + (b5^2 - b1^2) x / L + R x (L - x) / K.
/// Each solver is a file type and the content of its file.
inline void expect_water_table(const std::vector<std::pair<std::string, std::string>>& solvers) {
  constexpr double K = 5, R = 0.002, L = 400, b1 = 8, b5 = 4;
  Model model(strip(1, b1 - 10, b5 - 10));
  model.package("LPF", "50 0 0\n1\n2\n1\n0\n0\nCONSTANT 5\nCONSTANT 1\n");
  model.package("RCH", "1 0\n0\nCONSTANT 0.002\n");
  for (const auto& [type, input] : solvers) model.package(type, input);
  model.run_well();
  const std::vector<double> heads = model.heads();
  for (std::size_t i = 0; i < heads.size(); ++i) {
    const double x = 100 * double(i);
    const double squared = b1 * b1 + (b5 * b5 - b1 * b1) * x / L + R * x * (L - x) / K;
    EXPECT_NEAR(heads[i] + 10, std::sqrt(squared), 1e-4);
  }
}

/// The LPF file of two layers with water tables.
inline std::string two_layers(const std::string& upper, const std::string& lower) {
  return "50 -888 0\n1 1\n0 0\n1 1\n0 0\n0 0\n" + upper + lower;
}

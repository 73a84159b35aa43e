// The file that observations are saved to: simulated value, observed value and name.
#pragma once

#include <sstream>
#include <string>
#include <vector>

#include "support.hpp"

/// Adds the file to a model, on unit 60.
inline void save_observations(Model& model) {
  model.name_file_line("DATA 60 observations REPLACE");
}

/// The simulated values, in their order.
inline std::vector<double> simulated_values(const Model& model) {
  std::vector<double> values;
  std::istringstream lines(model.read("observations"));
  for (std::string line; std::getline(lines, line);)
    if (line.front() != '"') values.push_back(std::stod(line));
  return values;
}

/// Expects values that agree to the digits of the file.
inline void expect_simulated(const Model& model, const std::vector<double>& expected) {
  const std::vector<double> values = simulated_values(model);
  ASSERT_EQ(values.size(), expected.size()) << model.read("observations");
  for (std::size_t i = 0; i < values.size(); ++i)
    EXPECT_NEAR(values[i], expected[i], 1e-6 * (1 + std::fabs(expected[i])))
        << "observation " << i + 1;
}

/*
 * Formats the texts that solvers share and writes them to the listing. Table entries are built as
 * strings first and then printed in groups side by side. The failure reports only tell what
 * happened: they return to the solver, which has to end the solve itself.
 */
#include "solvers/solver_reports.hpp"

#include <algorithm>

#include "utilities/listing.hpp"

void require_iterations(const InputLine& line, std::string_view name, int limit) {
  if (limit < 1) bad_input(line, name, " MUST BE AT LEAST 1");
}

Cell place_of(const GRIDDATA& grid, int cell) { return cell == 0 ? Cell{} : grid.cell_at(cell); }

std::string place_text(const GRIDDATA& grid, int cell) {
  // From 1000 columns or rows on, both numbers get 5 places, so that all entries of a table are
  // equally wide.
  const int width = is_wide(grid) ? 5 : 3;
  const auto [layer, row, column] = place_of(grid, cell);
  std::string text = "(";
  text.append(integer(layer, 3)).append(",").append(integer(row, width)).append(",");
  return text.append(integer(column, width)).append(")");
}

std::string repeated(std::string_view text, int times) {
  std::string result;
  for (int i = 0; i < times; ++i) result += text;
  return result;
}

// With 12 entries and 5 per group, the groups hold 0-4, 5-9 and 10-11. An empty range prints
// nothing; `per_group` must be above 0 for the loop to advance.
void list_groups(std::size_t first, std::size_t last, std::size_t per_group,
                 std::initializer_list<GroupLine> lines) {
  for (; first < last; first += per_group)
    for (const GroupLine& line : lines) {
      std::string text(line.margin);
      for (std::size_t i = first; i < std::min(first + per_group, last); ++i) text += line.entry(i);
      list_line(text);
    }
}

void report_not_converged(std::string_view solver, const GRIDDATA& grid, int KITERNO,
                          std::initializer_list<Closure> closures) {
  std::string report = " " + std::string(solver) + " HAS NOT CONVERGED IN " +
                       std::to_string(KITERNO) + " ITERATIONS";
  for (const auto& [quantity, largest, criterion, limit] : closures) {
    report.append("\n ")
        .append(text(quantity, 20))
        .append("=")
        .append(general(largest.value, 15, 5));
    // Cell 0 means that every value was 0, so there is no place to name.
    if (largest.cell != 0) report += " IN " + cell_text(grid, largest.cell);
    report.append(", ").append(criterion).append(" =").append(general(limit, 12, 3));
  }
  list_line();
  list_line(report);
  // The text outlives this call here, line breaks included, until the next such report replaces
  // it.
  current<BASDATA>().not_converged = report;
}

void report_not_finite(std::string_view solver, const GRIDDATA& grid, int KITERNO, int cell) {
  // Compares magnitudes, so that a head running away downwards is found too.
  const auto is_lower = [](double a, double b) { return std::abs(a) < std::abs(b); };
  if (cell == 0)
    cell =
        int(std::max_element(grid.HNEW.begin(), grid.HNEW.end(), is_lower) - grid.HNEW.begin()) + 1;
  list_line();
  list_line(" ", solver, " HAS NO SOLUTION: ITERATION ", integer(KITERNO),
            " GIVES HEADS THAT ARE NO NUMBERS, FIRST IN ", cell_text(grid, cell));
}

// Cell 0 has no special meaning here: the caller must pass the number of a real cell, counted from
// 1.
void report_zero_pivot(std::string_view solver, const GRIDDATA& grid, int KITERNO, int cell) {
  const auto [layer, row, column] = grid.cell_at(cell);
  list_line(" ");
  list_line(" DIVIDE BY 0 IN ", solver, " AT LAYER", integer(layer, 3), ",  ROW", integer(row, 4),
            ",  COLUMN", integer(column, 4), " IN ITERATION ", integer(KITERNO));
  list_line(" THIS CAN OCCUR WHEN A CELL IS CONNECTED TO THE REST OF");
  list_line(" THE MODEL THROUGH A SINGLE CONDUCTANCE BRANCH.  CHECK");
  list_line(" FOR THIS SITUATION AT THE INDICATED CELL.");
}

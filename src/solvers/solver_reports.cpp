#include "solvers/solver_reports.hpp"

#include <algorithm>

#include "utilities/listing.hpp"

namespace {

Cell place_of(const GRIDDATA& grid, int cell) { return cell == 0 ? Cell{} : grid.cell_at(cell); }

}  // namespace

void require_iterations(const InputLine& line, std::string_view name, int limit) {
  if (limit < 1) bad_input(line, std::string(name) + " MUST BE AT LEAST 1");
}

std::string place_text(const GRIDDATA& grid, int cell, int width) {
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

void list_groups(std::size_t first, std::size_t last, std::size_t per_group,
                 std::initializer_list<GroupLine> lines) {
  for (; first < last; first += per_group)
    for (const GroupLine& line : lines) {
      std::string text(line.margin);
      for (std::size_t i = first; i < std::min(first + per_group, last); ++i) text += line.entry(i);
      list_line(text);
    }
}

void report_not_finite(std::string_view solver, const GRIDDATA& grid, int KITERNO, int cell) {
  const auto [layer, row, column] = place_of(grid, cell);
  list_line();
  list_line(" ", solver, " HAS NO SOLUTION: ITERATION ", integer(KITERNO),
            " GIVES HEADS THAT ARE NO NUMBERS, FIRST IN LAYER ", integer(layer), ", ROW ",
            integer(row), ", COLUMN ", integer(column));
}

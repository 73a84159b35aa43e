// Reading a list of boundary cells against a bare pass of std::from_chars over the same text, and
// adding a parameter to an array against the speed of the memory.

#include <charconv>
#include <cstdio>
#include <random>
#include <string>

#include "files.hpp"
#include "timing.hpp"
#include "utilities/list_reader.hpp"
#include "utilities/parameters.hpp"

namespace {

// Times the list reader and the adding of a parameter, each against a bare loop that moves the
// same amount of data. Both sides are passed in as functions, timed together and printed in
// milliseconds with their ratio. Grid 1 gets 10 layers of 1000 by 1000 cells before the lists are
// read, which covers the random cell numbers in the text.
template <class Ours, class Bare>
void compare(const char* what, Ours ours, Bare bare) {
  const auto [time, bare_time] = shortest_runs(ours, bare);
  std::printf("%-34s %5.1f ms   bare %5.1f ms   ratio %.2f\n", what, 1e3 * time, 1e3 * bare_time,
              time / bare_time);
}

constexpr int ENTRIES = 500000;

std::string entries_text() {
  std::mt19937 random(1);
  std::string text;
  char line[100];
  for (int i = 0; i < ENTRIES; ++i) {
    std::snprintf(line, sizeof line, "%d %d %d %.3f %.2f\n", int(random() % 10 + 1),
                  int(random() % 1000 + 1), int(random() % 1000 + 1), double(random() % 100000) / 7,
                  double(random() % 1000) / 3);
    text += line;
  }
  return text;
}

// Writes five floats for each entry, so value needs room for 2.5 million. Adding 1 passes the one
// blank or line break behind each number; std::from_chars would not skip a second.
void bare_pass(const std::string& text, float* value) {
  const char* at = text.data();
  const char* const end = at + text.size();
  for (int i = 0; i < ENTRIES; ++i) {
    for (int j = 0; j < 3; ++j) {
      int index = 0;
      at = std::from_chars(at, end, index).ptr + 1;
      *value++ = float(index);
    }
    for (int j = 0; j < 2; ++j) at = std::from_chars(at, end, *value++).ptr + 1;
  }
}

void read_lists() {
  const std::string text = entries_text();
  write_file("list", text);
  open_input(20, "list");
  Array2<float> list(5, ENTRIES);
  compare(
      "500,000 list entries",
      [&] {
        rewind_file(20);
        ULISTREAD(list, 1, ENTRIES, {5, 5, 5, false}, 20, "", {});
      },
      [&] { bare_pass(text, list.data()); });
}

/// A parameter over three zones of ten million cells, against copying a layer of that size.
void add_clusters() {
  constexpr int SIZE = 3162;
  PARAMDATA& table = create<PARAMDATA>(1);
  table.MULTNAMES = {"", "M"};
  table.ZONENAMES = {"", "Z"};
  table.MULTARR.allocate(SIZE, SIZE, 1);
  table.ZONEARR.allocate(SIZE, SIZE, 1);
  std::mt19937 random(1);
  // Zones run from 0 to 5 and the cluster below takes three of them, so about half the cells get
  // the parameter.
  for (int& zone : table.ZONEARR) zone = int(random() % 6);
  table.PARVAL[1] = 2;
  table.PARLOC(parameter_first, 1) = table.PARLOC(parameter_last, 1) = 1;
  // The last three numbers are the zones 1, 3 and 5, and the one before them is the position of
  // the last zone. Another zone would raise that position by one and lengthen the loop.
  const int cluster[] = {0, 1, 1, cluster_first_value + 2, 1, 3, 5};
  for (int i = 0; i < 7; ++i) table.CLUSTERS(i + 1, 1) = cluster[i];
  Array2<float> layer(SIZE, SIZE), copy(SIZE, SIZE);
  compare(
      "a parameter over 10 million cells", [&] { UPARCLUADD(layer, 1, 0, false); },
      [&] { std::copy(layer.begin(), layer.end(), copy.begin()); });
}

}  // namespace

int main() {
  const OwnFolder folder;
  GRIDDATA& grid = create<GRIDDATA>(1);
  grid.NLAYS = 10;
  grid.NROWS = grid.NCOLS = 1000;
  grid.IFREEFMT = 1;
  read_lists();
  add_clusters();
}

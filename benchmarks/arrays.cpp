// Reading, printing and saving an array of five million reals, against the bare conversions over
// memory and against one large write.
#include <charconv>
#include <cstdio>
#include <filesystem>
#include <random>
#include <string>
#include <vector>

#include "files.hpp"
#include "timing.hpp"
#include "utilities/array_printers.hpp"
#include "utilities/array_readers.hpp"
#include "utilities/budget_records.hpp"

namespace {

// Times three jobs on reals: reading an array from text, printing it to the listing, and saving
// layers as a budget record. Each measuring function prepares its data untimed, times the
// library's routine and a bare counterpart, and hands both times to the report. One random array
// of 2500 by 2000 serves the reading and the printing; the saving uses five such layers and runs
// last, after grid 1 has got its sizes.
constexpr int COLUMNS = 2500, ROWS = 2000;

void report(const char* what, double time, const char* bare, double bare_time) {
  std::printf("%-34s %.3f s   %-22s %.3f s   ratio %.2f\n", what, time, bare, bare_time,
              time / bare_time);
}

/// Opens a new file and begins it, as a run does before its first time step: until then all that is
/// written waits in memory.
void begin_file(int unit, const char* name, FileForm form) {
  close_file(unit);
  open_file(unit, name, {form, FileStatus::replace});
  flush_files();
}

void open_listing() {
  begin_file(7, "listing.txt", FileForm::text);
  set_listing(7);
}

// Writes each value in the shortest form that std::from_chars turns back into the same float.
// Exactly one character follows each number: a line break after values_per_line of them, otherwise
// a space. With 10, the tenth value gets the break and the count returns to 0.
std::string array_text(const Array2<float>& array, int values_per_line) {
  std::string text;
  char number[32];
  int on_line = 0;
  for (const float value : array) {
    text.append(number, std::to_chars(number, number + 32, value).ptr);
    text += ++on_line == values_per_line ? '\n' : ' ';
    if (on_line == values_per_line) on_line = 0;
  }
  return text;
}

/// Converts every number of the text and nothing else.
float convert_all(const std::string& text) {
  float sum = 0, value = 0;
  const char* end = text.data() + text.size();
  // std::from_chars skips no leading blanks and stops right behind the number, so the loop's own
  // step passes the single separator. At a second separator in a row nothing would convert, and
  // the value before would be added again.
  for (const char* at = text.data(); at < end; ++at) {
    at = std::from_chars(at, end, value).ptr;
    sum += value;
  }
  return sum;
}

void measure_reading(const Array2<float>& array, int values_per_line) {
  const std::string text = array_text(array, values_per_line);
  const std::string record = "INTERNAL 1 (FREE) -1\n";
  write_file("array.txt", record + text);
  Array2<float> read(COLUMNS, ROWS);
  const double time = shortest_run([&read] {
    open_input(11, "array.txt");
    UREADR2D(read, "BENCHMARK", 1, 11);
  });
  // Volatile, so that the compiler can't drop the conversion as unused.
  volatile float sum = 0;
  const double bare = shortest_run([&] { sum = convert_all(text); });
  report(values_per_line == COLUMNS ? "read, a row on a line" : "read, ten values on a line", time,
         "from_chars", bare);
}

void measure_printing(const Array2<float>& array, const char* what, int print_code,
                      std::chars_format form, int digits) {
  // Sixteen characters are enough for the longest numbers asked for here, such as 9.999e+02 or
  // 1000.00.
  std::vector<char> text(std::size_t(array.size()) * 16);
  const double bare = shortest_run([&] {
    char* at = text.data();
    for (const float value : array) at = std::to_chars(at, at + 16, value, form, digits).ptr;
  });
  const double time = shortest_run([&] {
    open_listing();
    UPRWRAP(array, "BENCHMARK", 1, 1, 1, print_code);
    flush_files();
  });
  report(what, time, "to_chars", bare);
}

void measure_saving(const Array3<float>& layers) {
  const StepTime step{1, 1, 1, 1, 1};
  const auto save = [&] {
    begin_file(50, "flows", FileForm::binary);
    UBUDSV(step, "BENCHMARK", 50, layers);
    close_file(50);
  };
  const auto save_bare = [&layers] {
    std::FILE* file = std::fopen("flows", "wb");
    std::fwrite(layers.data(), sizeof(float), std::size_t(layers.size()), file);
    std::fclose(file);
  };
  // Emptying an old file costs as much as filling it: each run gets a new one.
  double time = 1e30, bare = 1e30;
  // The two ways take turns with a single run each, which keeps the removal of the old file out of
  // the time. The shortest round counts; 1e30 gives way to the first.
  for (int i = 0; i < (is_trial() ? 1 : 10); ++i) {
    std::filesystem::remove("flows");
    time = std::min(time, shortest_run(save, 1));
    std::filesystem::remove("flows");
    bare = std::min(bare, shortest_run(save_bare, 1));
  }
  report("save a budget record", time, "one fwrite", bare);
}

}  // namespace

int main() {
  const OwnFolder folder;
  open_listing();

  Array2<float> array(COLUMNS, ROWS);
  std::mt19937 random(1);
  std::uniform_real_distribution<float> heads(0, 1000);
  for (float& value : array) value = heads(random);
  measure_reading(array, COLUMNS);
  measure_reading(array, 10);
  measure_printing(array, "print, general form", 12, std::chars_format::scientific, 3);
  measure_printing(array, "print, fixed form", 4, std::chars_format::fixed, 2);

  GRIDDATA& grid = create<GRIDDATA>(1);
  grid.NCOLS = COLUMNS;
  grid.NROWS = ROWS;
  grid.NLAYS = 5;
  Array3<float> layers(COLUMNS, ROWS, 5);
  for (float& value : layers) value = 1;
  measure_saving(layers);
}

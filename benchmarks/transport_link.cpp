// The transport link of a transient time step in a model of a million cells, against writing as
// many bytes in one piece.

#include <algorithm>
#include <cstdio>
#include <random>
#include <string>
#include <vector>

#include "driver/gwf2bas7.hpp"
#include "files.hpp"
#include "flow/gwf2lpf7.hpp"
#include "timing.hpp"
#include "transport_link/lmt7.hpp"

namespace {

constexpr int COLUMNS = 500, ROWS = 500, LAYERS = 4;

/// The upper two layers have a water table, which lies between their tops and bottoms.
void create_model(const std::string& options) {
  write_file(
      "link.nam",
      "LIST 7 link.lst\nDIS 11 link.dis\nBAS6 12 link.bas\nLPF 13 link.lpf\nLMT6 14 link.lmt\n");
  std::string bottoms, status, heads, properties;
  // Layer k ends at -10k and its head starts halfway up: layer 1 reaches from 0 to -10 with a head
  // of -5. The fourth constant goes to the two layers with a 1 in the "1 1 0 0" of link.lpf; one
  // too many or too few would shift all that follows.
  for (int k = 1; k <= LAYERS; ++k) {
    bottoms += "CONSTANT " + std::to_string(-10 * k) + "\n";
    status += "CONSTANT 1\n";
    heads += "CONSTANT " + std::to_string(-10 * k + 5) + "\n";
    properties += "CONSTANT 1\nCONSTANT 10\nCONSTANT 1E-5\n";
    if (k <= 2) properties += "CONSTANT 0.2\n";
  }
  write_file("link.dis", std::to_string(LAYERS) + " " + std::to_string(ROWS) + " " +
                             std::to_string(COLUMNS) + " 1 4 2\n4*0\nCONSTANT 100\nCONSTANT 90\n" +
                             "CONSTANT 0\n" + bottoms + "10 1 1 TR\n");
  write_file("link.bas", "FREE\n" + status + "-999\n" + heads);
  write_file("link.lpf", "0 -1E30 0\n1 1 0 0\n4*0\n4*1\n4*0\n4*0\n" + properties);
  write_file("link.lmt", options);
  open_input(OPENCLOSE_UNIT, "link.nam");
  GWF2BAS7AR(OPENCLOSE_UNIT, 1);
  GWF2LPF7AR(1);
  GRIDDATA& grid = current<GRIDDATA>();
  current<BASDATA>().DELT = 10;
  std::copy(grid.HNEW.begin(), grid.HNEW.end(), grid.HPREV.begin());
  // The fixed seed gives both forms of the file the same heads. They scatter by 0.2 about a middle
  // that is 5 away from top and bottom, so no cell runs dry or fills up.
  std::mt19937 random(1);
  std::normal_distribution<double> normal;
  for (double& head : grid.HNEW) head += normal(random) / 5;
  // Runs after the heads have moved, so that the link starts from coefficients that belong to
  // them.
  GWF2LPF7FORM(1, 1, 1, 1);
  LMT6AR(1);
}

/// Writes as many bytes as a step has.
class PlainFile {
 public:
  // Five floats for each of a million cells are 20,000,000 bytes, the 20 MB that compare prints.
  PlainFile() : bytes_(std::size_t(COLUMNS) * ROWS * LAYERS * 5 * sizeof(float), 'x') {
    // Without a buffer the bytes go out in one piece and none wait for a later run. This has to
    // come before the first write; the file is open by now, because members are initialized ahead
    // of the constructor's body.
    std::setvbuf(file_, nullptr, _IONBF, 0);
  }
  ~PlainFile() { std::fclose(file_); }
  void write() { std::fwrite(bytes_.data(), 1, bytes_.size(), file_); }

 private:
  std::string bytes_;
  std::FILE* file_ = std::fopen("link.bytes", "wb");
};

void compare(const char* form, const std::string& options) {
  create_model(options);
  PlainFile plain;
  const auto [step, writing] = shortest_runs(
      [] {
        LMT6OUTP(1, 1, 1);
        // The flush belongs to the measured time, or bytes still in a buffer would go uncounted.
        flush_files();
      },
      [&] { plain.write(); }, 20);
  std::printf("%-7s 20 MB in one piece %5.1f ms   link step %6.1f ms (%.1f x)\n", form,
              1e3 * writing, 1e3 * step, step / writing);
  // The next call opens the same names on the same units and builds grid 1 again, so both have to
  // be free.
  close_files();
  release_all(1);
}

}  // namespace

int main() {
  const OwnFolder folder;
  compare("binary", "");
  compare("text", "OUTPUT_FILE_FORMAT FORMATTED\n");
}

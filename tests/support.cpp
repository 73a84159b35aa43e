/*
 * Writes a model's input as text into a temporary folder, runs the program there through the
 * shell, and decodes the binary files and the listing that it leaves. Workbench and Model share
 * write_grid, but Workbench calls the library within the test's own process, while Model gathers a
 * name file and starts the program on it. So packages and name file lines must be added before
 * run, and heads, flows and budget can be asked for only after it. These readers keep nothing
 * between calls: each reads and decodes its file anew, through Bytes for the binary ones.
 */
#include "support.hpp"

#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "driver/gwf2bas7.hpp"
#include "utilities/files.hpp"

namespace {

// A file that cannot be opened gives an empty string, just as an empty file does; callers cannot
// tell the two apart.
std::string file_content(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  std::ostringstream content;
  content << file.rdbuf();
  return content.str();
}

/// Takes values one after another from a binary file's content.
class Bytes {
 public:
  // Empty content is refused at once, so a missing or empty file ends the test here instead of
  // passing for a list of no records.
  explicit Bytes(std::string content) : content_(std::move(content)) {
    if (!more()) throw std::runtime_error("nothing was saved");
  }
  bool more() const { return at_ < content_.size(); }
  template <class T>
  T take() {
    // The value is copied bytewise because it may start at any offset, aligned for T or not. The
    // check comes first, so a record that is cut short throws rather than yielding rubbish.
    T value{};
    if (at_ + sizeof(T) > content_.size()) throw std::runtime_error("a saved file is cut off");
    std::memcpy(&value, content_.data() + at_, sizeof(T));
    at_ += sizeof(T);
    return value;
  }
  std::string text(std::size_t width) {
    // The position moves on by the full width, whatever is trimmed. For a text of blanks only,
    // find_last_not_of gives npos, which plus 1 is 0, so the whole text is erased.
    std::string value = content_.substr(at_, width);
    at_ += width;
    value.erase(value.find_last_not_of(' ') + 1);
    return value.erase(0, value.find_first_not_of(' '));
  }

 private:
  std::string content_;
  std::size_t at_ = 0;
};

/// The flows behind a budget header, spread over the grid.
void read_flows(Bytes& bytes, SavedRecord& record, int columns, int rows, int layers) {
  // The sign of the layer count tells the form: a positive one is followed by a plain array of all
  // cells, a negative one by a method number and three reals, which are skipped. Either way its
  // absolute value is the number of layers.
  const int plane = columns * rows;
  record.values.assign(std::size_t(plane * std::abs(layers)), 0.0);
  int method = 1;
  if (layers < 0) {
    method = bytes.take<int>();
    for (int i = 0; i < 3; ++i) bytes.take<float>();
  }
  // A cell outside the grid makes at() throw; a cell number of 0 in a list becomes -1 here and,
  // made unsigned, is refused as well.
  const auto add = [&record](int cell, float value) {
    record.values.at(std::size_t(cell)) += double(value);
  };
  if (method == 1) {
    for (double& value : record.values) value = double(bytes.take<float>());
  } else if (method == 3 || method == 4) {
    // One value for each column of cells: method 3 names the layer of each beforehand, method 4
    // means the top layer. With 20 cells in a plane, layer 3 at i = 4 gives cell 2 * 20 + 4 = 44,
    // counted from 0.
    std::vector<int> layer_of(std::size_t(plane), 1);
    if (method == 3)
      for (int& layer : layer_of) layer = bytes.take<int>();
    for (int i = 0; i < plane; ++i)
      add((layer_of[std::size_t(i)] - 1) * plane + i, bytes.take<float>());
  } else {
    // In method 5 each entry may carry further values after its flow, and their names of 16
    // characters come before the list. A count of 3 means two names to pass over, and two reals
    // after each flow.
    const int values = method == 5 ? bytes.take<int>() : 1;
    for (int i = 1; i < values; ++i) bytes.text(16);
    for (int n = bytes.take<int>(); n > 0; --n) {
      const int cell = bytes.take<int>() - 1;
      add(cell, bytes.take<float>());
      for (int i = 1; i < values; ++i) bytes.take<float>();
    }
  }
}

/// The files of the grid and the basic package.
void write_grid(const Folder& folder, const ModelGrid& grid) {
  // Arrays for each layer are taken with at(), so a list that is given but too short throws here.
  // The bottoms are written just as they come, since beds may add to their number.
  std::ostringstream dis, bas;
  dis << grid.layers << ' ' << grid.rows << ' ' << grid.columns << ' ' << grid.periods.size()
      << " 4 2\n"
      << (grid.beds.empty() ? std::to_string(grid.layers) + "*0" : grid.beds) << "\nCONSTANT "
      << grid.delr << "\nCONSTANT " << grid.delc << "\nCONSTANT " << grid.top << '\n';
  for (const double bottom : grid.bottoms) dis << "CONSTANT " << bottom << '\n';
  for (const std::string& period : grid.periods) dis << period << '\n';
  bas << grid.options << '\n';
  for (int k = 0; k < grid.layers; ++k)
    bas << (grid.ibound.empty() ? "CONSTANT 1" : grid.ibound.at(std::size_t(k))) << '\n';
  bas << grid.head_of_no_flow_cells << '\n';
  for (int k = 0; k < grid.layers; ++k)
    bas << (grid.layer_heads.empty() ? grid.heads : grid.layer_heads.at(std::size_t(k))) << '\n';
  folder.write("model.dis", dis.str());
  folder.write("model.bas", bas.str());
}

}  // namespace

ModelGrid separate_rows(int count, int periods) {
  ModelGrid grid;
  grid.columns = 2;
  // A count of 3 gives 5 rows: 1, 3 and 5 are in use, and the inactive rows 2 and 4 keep water
  // from passing between them.
  grid.rows = 2 * count - 1;
  std::string ibound = "INTERNAL 1 (FREE) -1";
  for (int row = 1; row <= grid.rows; ++row) ibound += row % 2 == 1 ? "\n-1 1" : "\n0 0";
  grid.ibound = {ibound};
  grid.heads = "CONSTANT 10";
  grid.periods.assign(std::size_t(periods), "1 1 1 SS");
  return grid;
}

Folder::Folder() {
  // mkdtemp writes the name it has chosen over the X's, so it needs a string of its own to change,
  // which afterwards holds the folder's path.
  std::string pattern = (std::filesystem::temp_directory_path() / "tellura-XXXXXX").string();
  if (mkdtemp(pattern.data()) == nullptr) throw std::runtime_error("no folder for the test");
  path_ = pattern;
}
Folder::~Folder() {
  // A folder that was moved from has an empty path, because the move swaps it away; so only the
  // last owner deletes the files.
  if (!path_.empty()) std::filesystem::remove_all(path_);
}
void Folder::write(const std::string& name, const std::string& content) const {
  std::ofstream(path(name), std::ios::binary) << content;
}
std::string Folder::read(const std::string& name) const { return file_content(path(name)); }

int run_program(const Folder& folder, const std::string& arguments) {
  const std::string command = "cd '" + folder.path("") + "' && '" TELLURA_PROGRAM "' " +
                              ">console 2>errors </dev/null " + arguments;
  const int status = std::system(command.c_str());
  // The status of std::system is encoded and must be unpacked; -1 tells that there was no normal
  // exit.
  return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

Workbench::Workbench() {
  open_file(7, folder_.path("listing"), {FileForm::text, FileStatus::replace});
  set_listing(7);
}
Workbench::~Workbench() {
  // Files are closed in the destructor's body, before the member folder_ is destroyed and takes
  // the files with it.
  release_all(1);
  close_files();
}
GRIDDATA& Workbench::create_grid(const ModelGrid& grid) {
  write_grid(folder_, grid);
  folder_.write("model.nam", "LIST 7 '" + folder_.path("listing") + "'\nDIS 8 '" +
                                 folder_.path("model.dis") + "'\nBAS6 9 '" +
                                 folder_.path("model.bas") + "'\n");
  // The name file above gives units 7, 8 and 9. Unit 7 has been open since the constructor, and an
  // earlier call may have left the others open, so all three are freed before the name file is
  // read.
  for (const int unit : {7, 8, 9}) close_file(unit);
  open_input(OPENCLOSE_UNIT, folder_.path("model.nam"));
  GWF2BAS7AR(OPENCLOSE_UNIT, 1);
  return current<GRIDDATA>();
}
void Workbench::open(int unit, const std::string& content) {
  const std::string name = "unit" + std::to_string(unit);
  folder_.write(name, content);
  // A failed ASSERT leaves only this function, not the test that called it.
  ASSERT_EQ(open_file(unit, folder_.path(name), {}), "");
}
void Workbench::open_binary(int unit) {
  const std::string name = "unit" + std::to_string(unit);
  ASSERT_EQ(open_file(unit, folder_.path(name), {FileForm::binary, FileStatus::replace}), "");
}
std::string Workbench::listing_text() {
  // The file is still open for writing, so text waiting in a buffer would be missing without the
  // flush.
  flush_files();
  return folder_.read("listing");
}
std::string Workbench::written(int unit) {
  flush_files();
  return folder_.read("unit" + std::to_string(unit));
}

Model::Model(const ModelGrid& grid) : grid_(grid) {
  write_grid(*this, grid);
  // Output control asks for heads and flows at every step, so the readers can rely on a full set
  // for each. Heads go to unit 51, which the name file below ties to the file "heads"; unit 50 is
  // "flows". The compact budget is what brings the method numbers that read_flows decodes.
  std::string control = "HEAD SAVE UNIT 51\nCOMPACT BUDGET AUX\n";
  for (std::size_t p = 1; p <= grid.periods.size(); ++p) {
    // Only the first two items of a period matter here: "100 40 1 TR" has 40 steps and so gives 40
    // blocks.
    std::istringstream period(grid.periods[p - 1]);
    double length = 0;
    int steps = 0;
    period >> length >> steps;
    for (int s = 1; s <= steps; ++s)
      control += "PERIOD " + std::to_string(p) + " STEP " + std::to_string(s) +
                 "\nSAVE HEAD\nSAVE BUDGET\nPRINT BUDGET\n";
  }
  write("model.oc", control);
  name_file_ =
      "LIST 7 model.lst\nDIS 11 model.dis\nBAS6 12 model.bas\nOC 13 model.oc\n"
      "DATA(BINARY) 50 flows REPLACE\nDATA(BINARY) 51 heads REPLACE\n";
}

void Model::package(const std::string& type, const std::string& content) {
  const std::string name = "model." + type;
  write(name, content);
  // Units count up from 20 in the order of the calls. An input file that names its own unit
  // therefore depends on how many packages were added before it.
  name_file_line(type + " " + std::to_string(next_unit_++) + " " + name);
}

void Model::add_flow_and_solver() {
  const std::string all = std::to_string(grid_.layers) + "*";
  // Each of the five flags is repeated for all layers, as in "3*0". Then come two arrays for each
  // layer, which is enough for steady periods; a transient one would need storage as well.
  std::string layers = "50 -888 0\n";
  for (const char* confined_layer : {"0", "0", "1", "0", "0"})
    layers += all + confined_layer + "\n";
  for (int k = 0; k < grid_.layers; ++k) layers += "CONSTANT 1\nCONSTANT 1\n";
  package("LPF", layers);
  package("PCG", "50 30 1\n1e-8 1e-8 1 0 0 0 1\n");
}

int Model::run() {
  // The name file is written only now, so that it holds each line added since the constructor.
  write("model.nam", name_file_);
  return run_program(*this, "model.nam");
}

void Model::run_well() {
  const int status = run();
  if (status != 0) {
    const std::string text = listing();
    // The end of the listing is where a stop explains itself. The min keeps the start from going
    // below 0 when the text is shorter than 2000 characters.
    FAIL() << "exit status " << status << '\n'
           << read("errors") << text.substr(text.size() - std::min<std::size_t>(text.size(), 2000));
  }
}

std::vector<SavedRecord> Model::saved_heads() const {
  std::vector<SavedRecord> records;
  for (Bytes bytes(read("heads")); bytes.more();) {
    SavedRecord& record = records.emplace_back();
    // The step stands before the period in the file, and the two reals after them are times that
    // no test needs. Each record holds one layer.
    record.step = bytes.take<int>();
    record.period = bytes.take<int>();
    bytes.take<float>();
    bytes.take<float>();
    record.text = bytes.text(16);
    const int columns = bytes.take<int>(), rows = bytes.take<int>();
    record.layer = bytes.take<int>();
    for (int i = 0; i < columns * rows; ++i) record.values.push_back(double(bytes.take<float>()));
  }
  return records;
}

std::vector<double> Model::heads() const {
  const std::vector<SavedRecord> records = saved_heads();
  std::vector<double> heads;
  // The last step's records are the last ones in the file, one for each layer: 2 steps of 3 layers
  // make 6 records, of which those at 3, 4 and 5 are joined.
  for (std::size_t i = records.size() - std::size_t(grid_.layers); i < records.size(); ++i)
    heads.insert(heads.end(), records[i].values.begin(), records[i].values.end());
  return heads;
}

std::vector<SavedRecord> Model::saved_flows() const {
  std::vector<SavedRecord> records;
  for (Bytes bytes(read("flows")); bytes.more();) {
    SavedRecord& record = records.emplace_back();
    record.step = bytes.take<int>();
    record.period = bytes.take<int>();
    record.text = bytes.text(16);
    const int columns = bytes.take<int>(), rows = bytes.take<int>(), layers = bytes.take<int>();
    read_flows(bytes, record, columns, rows, layers);
  }
  return records;
}

std::vector<double> Model::flows(const std::string& term) const {
  std::vector<double> found;
  // Later records replace earlier ones, so the last step's remains. A term that is not there fails
  // the test without stopping it, and the caller gets an empty vector.
  for (SavedRecord& record : saved_flows())
    if (record.text == term) found = std::move(record.values);
  if (found.empty()) ADD_FAILURE() << "no flows were saved for " << term;
  return found;
}

Model::Rates Model::budget(const std::string& term) const {
  const std::string text = listing();
  // The search starts at the last table's title. There the first line with the term is the inflow
  // and the second the outflow, and without a title the loop does not run at all.
  const std::size_t table = text.rfind("VOLUMETRIC BUDGET FOR ENTIRE MODEL");
  std::vector<double> rates;
  for (std::size_t at = table; rates.size() < 2 && at != std::string::npos;) {
    // The term stands twice on a line: the volume, then the rate.
    at = text.find(" " + term + " =", at);
    if (at != std::string::npos) at = text.find(" " + term + " =", at + 1);
    if (at == std::string::npos) break;
    at += term.size() + 3;
    rates.push_back(std::strtod(text.c_str() + at, nullptr));
  }
  if (rates.size() < 2) {
    ADD_FAILURE() << "no budget term " << term;
    return {};
  }
  return {rates[0], rates[1]};
}

double Model::discrepancy() const {
  const std::string text = listing(), label = "PERCENT DISCREPANCY =";
  const std::size_t at = text.rfind(label);
  // Without a table the result is 999, so that a test for a small discrepancy fails instead of
  // passing on a 0.
  return at == std::string::npos ? 999.0 : std::strtod(text.c_str() + at + label.size(), nullptr);
}

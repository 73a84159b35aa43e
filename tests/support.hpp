// What tests share: a folder for a model's files, the program run in it, and its results read back.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "utilities/files.hpp"
#include "utilities/griddata.hpp"
#include "utilities/stop.hpp"

/// A new folder that goes away with the test.
class Folder {
 public:
  Folder();
  ~Folder();
  Folder(Folder&& other) noexcept { path_.swap(other.path_); }
  Folder& operator=(Folder&&) = delete;

  std::string path(const std::string& name) const { return path_ + "/" + name; }
  void write(const std::string& name, const std::string& content) const;
  std::string read(const std::string& name) const;

 private:
  std::string path_;
};

/// Runs the program in a folder and returns its exit status. What it prints is in the folder's
/// files "console" and "errors"; the arguments may redirect its input.
int run_program(const Folder& folder, const std::string& arguments);

struct ModelGrid {
  int layers = 1, rows = 1, columns = 1;
  double delr = 1, delc = 1;
  double top = 0;
  std::vector<double> bottoms = {-1};    ///< of each layer, and of the bed beneath it if any
  std::string beds = "";                 ///< a flag for each layer: 1 with a confining bed beneath
  std::vector<std::string> ibound = {};  ///< array input of each layer; all active if none
  std::string heads = "CONSTANT 0";      ///< array input of the starting heads of every layer
  std::vector<std::string> layer_heads = {};  ///< the same for each layer of its own
  std::vector<std::string> periods = {"1 1 1 SS"};
  std::string options = "FREE";
  double head_of_no_flow_cells = -999;
};

/// Rows that stand alone, for flows that follow by hand: column 1 holds a specified head of 10,
/// column 2 is active, and the conductance between them is 1 if the conductivity is. Inactive rows
/// lie in between.
ModelGrid separate_rows(int count, int periods = 1);

/// For tests that call the library directly: a listing file on unit 7 and input files beside it.
class Workbench : public ::testing::Test {
 protected:
  Workbench();
  ~Workbench() override;

  /// Makes this grid the current one, with all that packages find when they read their files.
  GRIDDATA& create_grid(const ModelGrid& grid);
  /// Opens a text file with this content for reading, or an empty one for reading and writing.
  void open(int unit, const std::string& content);
  /// Opens an empty file for binary output.
  void open_binary(int unit);
  std::string listing_text();
  std::string written(int unit);
  /// Reads this content on unit 20 and expects it to be refused with this message.
  template <class Read>
  void expect_stop(const std::string& content, const std::string& message, Read read_input) {
    open(20, content);
    EXPECT_THROW(read_input(), RunStopped) << message;
    EXPECT_THAT(listing_text(), testing::HasSubstr(message));
    close_file(20);
  }
  /// The same for a package with this type of file in a new grid.
  template <class Read>
  void expect_stop(const ModelGrid& grid, FileType type, const std::string& content,
                   const std::string& message, Read read_input) {
    create_grid(grid).FILEUNITS[std::size_t(type)] = 20;
    expect_stop(content, message, read_input);
  }

  Folder folder_;
};

/// One layer saved in binary form, or one cell-by-cell record.
struct SavedRecord {
  int step = 0, period = 0;
  std::string text;  ///< without the blanks around it
  int layer = 0;
  std::vector<double> values;  ///< of a layer, or of every cell of the grid, in storage order
};

/// A complete model. A test gives it packages, runs it, and asks for heads, flows and the budget.
class Model : public Folder {
 public:
  explicit Model(const ModelGrid& grid);

  /// Adds a package: its file type and the content of its file. Cell-by-cell flows go to unit 50.
  void package(const std::string& type, const std::string& content);
  /// Adds confined layers of conductivity 1 and a solver.
  void add_flow_and_solver();
  /// Adds a line to the name file.
  void name_file_line(const std::string& line) { name_file_ += line + "\n"; }

  /// Runs the program and returns its exit status.
  int run();
  /// Runs the program and shows its listing when it does not end normally.
  void run_well();
  std::string listing() const { return read("model.lst"); }

  /// The heads of all cells at the end of the last step, in storage order.
  std::vector<double> heads() const;
  std::vector<SavedRecord> saved_heads() const;
  std::vector<SavedRecord> saved_flows() const;
  /// The last record of this cell-by-cell term, one value for each cell of the grid. Entries of a
  /// list that share a cell are added.
  std::vector<double> flows(const std::string& term) const;

  struct Rates {
    double in = 0, out = 0;
  };
  /// The rates of a term in the last budget table of the listing.
  Rates budget(const std::string& term) const;
  /// In minus out of the last budget table, in percent.
  double discrepancy() const;

 private:
  ModelGrid grid_;
  std::string name_file_;
  int next_unit_ = 20;
};

// Files on numbered units: text read record by record, text and plain bytes written in blocks.
#pragma once

#include <cstdint>
#include <cstdio>
#include <string>
#include <string_view>
#include <tuple>
#include <utility>
#include <vector>

/// Unit 0 is the console; nothing can be opened there.
inline constexpr int CONSOLE = 0;
/// The name file's unit, and later the unit of files named in "OPEN/CLOSE" records.
inline constexpr int OPENCLOSE_UNIT = 99;

enum class FileForm { text, binary };
/// A file to be replaced keeps what it has until flush_files. So a run can begin with what an
/// earlier one left there, and one that its input stops leaves the old results.
enum class FileStatus { unknown, old, replace };
enum class FileAction { read, read_write };

struct FileSettings {
  FileForm form = FileForm::text;
  FileStatus status = FileStatus::unknown;
  FileAction action = FileAction::read_write;
};

/// Device and number of a file: the same under all its names. Devices and missing files have none.
struct FileIdentity {
  std::uint64_t device = 0, number = 0;

  explicit operator bool() const { return number != 0; }
  bool operator==(const FileIdentity& other) const {
    return device == other.device && number == other.number;
  }
  bool operator<(const FileIdentity& other) const {
    return std::tie(device, number) < std::tie(other.device, other.number);
  }
};
FileIdentity identity_of(const std::string& name);

/// A place in a text file to come back to.
struct RecordPlace {
  std::int64_t offset = 0;
  int number = 0;  ///< records before this place
};

/// One open file. A file that is only read is never changed; the first write cuts it off at the
/// place reached so far, as sequential files do. A file that gave the run text is never written.
class File {
 public:
  File(std::FILE* stream, std::string name, FileSettings settings);
  File(const File&) = delete;
  File& operator=(const File&) = delete;
  ~File();

  const std::string& name() const { return name_; }
  const FileIdentity& identity() const { return identity_; }
  FileForm form() const { return settings_.form; }
  bool can_write() const { return settings_.action == FileAction::read_write; }
  bool is_written() const { return writing_; }
  /// Whether it is still to be replaced; what is written to it waits in memory.
  bool waits() const { return settings_.status == FileStatus::replace; }
  /// The number of the record read last, counted from 1.
  int record_number() const { return record_number_; }

  /// Reads one line without its end. The text stays valid while the next record is read.
  bool next_record(std::string_view& record);
  /// Whether this is the first call: a warning about the whole file is told once.
  bool may_warn() { return !std::exchange(warned_, true); }
  RecordPlace next_place() const { return {block_offset_ + std::int64_t(at_), record_number_}; }
  void go_to(RecordPlace place);
  /// Reads exactly this many bytes; false at the end of the file.
  bool read(void* data, std::size_t bytes);

  /// Stops the run where a first write would cut off what the run reads.
  void keep_input() const;
  /// Empties a file that waits.
  void replace();
  void write(const void* data, std::size_t bytes);
  void write(std::string_view text) { write(text.data(), text.size()); }
  /// Hands everything written to the operating system; false when it was not taken.
  bool flush();
  /// Flushes and closes; false when something written was lost.
  bool close();

 private:
  bool refill();
  void start_reading();
  void start_writing();

  std::FILE* stream_;
  std::string name_;
  FileIdentity identity_;
  FileSettings settings_;
  std::vector<char> block_, last_block_;  ///< input; the last one keeps older records valid
  std::size_t at_ = 0, filled_ = 0;
  std::int64_t block_offset_ = 0;  ///< where the block begins in the file
  std::int64_t text_offset_ = 0;   ///< where the text begins: behind a byte order mark, if any
  int record_number_ = 0;
  std::string output_;
  bool writing_ = false, warned_ = false;
};

/// Opens a file on a unit. Returns why it could not be opened, or nothing.
std::string open_file(int unit, const std::string& name, FileSettings settings);
/// The same for a file named in a package's input: stops when it cannot be opened for reading.
void open_input(int unit, const std::string& name, FileForm form = FileForm::text);
/// Begins a file that the run itself names, replacing an old one; stops when that is not possible.
void open_output(int unit, const std::string& name, FileForm form = FileForm::text);
/// Adds to the end of a file that was begun and closed: one of too many to keep them open.
void append_to_file(const std::string& name, std::string_view text);
bool is_open(int unit);
/// The first unit from this one on that has no file.
int free_unit(int first);
/// The units whose files give text that the run has begun to read.
std::vector<int> units_of_input();
/// The name of the unit's file, for messages.
std::string file_name(int unit);
void close_file(int unit);
void rewind_file(int unit);

// The doors to an open file. Each stops the run when the unit has no file, or one of another form.
// What it is needed for makes the message clear: whoever will write hours later looks in early.
File& text_input(int unit, std::string_view purpose = {});
File& text_output(int unit, std::string_view purpose = {});
File& binary_input(int unit);
File& binary_output(int unit, std::string_view purpose = {});

/// Writes a value's own bytes, without marks or padding.
template <class... Values>
void write_binary(int unit, const Values&... values) {
  File& file = binary_output(unit);
  (file.write(&values, sizeof values), ...);
}

/// The listing file's unit; the console until it is open.
int listing();
/// From now on this file is the listing, and replaces the old one.
void set_listing(int unit);

/// Hands every file's output to the operating system, and empties those that wait to be replaced. A
/// file that cannot take it (a full disk) stops the run.
void flush_files();
/// Closes every file, keeping all that was written. Returns the first file that lost something.
std::string close_files();

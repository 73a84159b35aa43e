/*
 * Keeps the table of open files by unit and moves their bytes through blocks in memory. Callers
 * reach a file through door(), which checks its form and access; text then comes from
 * next_record() and refill(), output goes through write() and flush(). A File changes direction by
 * itself: start_reading() hands over what is held, start_writing() cuts the file at the place
 * reached. A file to be replaced only collects output until replace() is called. The identities in
 * handles, inputs_read and texts_read are shared by all files and keep the run from emptying what
 * it reads.
 */
#include "utilities/files.hpp"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <map>
#include <memory>
#include <set>
#include <system_error>
#include <utility>

#include "utilities/listing.hpp"
#include "utilities/stop.hpp"

namespace {

constexpr std::size_t INPUT_BLOCK = std::size_t{1} << 16;
constexpr std::size_t OUTPUT_BLOCK = std::size_t{1} << 20;
/// Some editors begin a file with it.
constexpr std::string_view BYTE_ORDER_MARK = "\xEF\xBB\xBF";

// Counted up in File's constructor and down in close(), which erases an entry at 0.
std::map<FileIdentity, int> handles;  ///< on how many units a file is open
std::map<int, std::unique_ptr<File>> open_files;
int listing_unit = CONSOLE;
std::set<FileIdentity> inputs_read;  ///< the input files that are closed again
std::set<FileIdentity> texts_read;   ///< all that gave text

File& console() {
  static File file(stdout, "the console", {});
  return file;
}

// Terminals, pipes and other devices get the empty identity, which counts as false, so the checks
// by identity pass over them.
FileIdentity identity_in(const struct stat& status) {
  if (!S_ISREG(status.st_mode)) return {};
  return {std::uint64_t(status.st_dev), std::uint64_t(status.st_ino)};
}

/// The unit on which this file is already open, other than through `self`; 0 when there is none.
int other_unit_of(const FileIdentity& identity, const File* self = nullptr) {
  const auto open = handles.find(identity);
  // The count includes self, so 1 means that no other unit has the file; at 2 the search goes on.
  if (open == handles.end() || open->second == (self != nullptr ? 1 : 0)) return 0;
  for (const auto& [unit, file] : open_files)
    if (file->identity() == identity && file.get() != self) return unit;
  return 0;
}

/// Whether the shell sends the console's output to this file.
bool takes_console(const FileIdentity& identity) {
  struct stat status {};
  // A terminal and a file that does not exist yet both have the empty identity; without the first
  // test they would compare equal.
  for (const int descriptor : {STDOUT_FILENO, STDERR_FILENO})
    if (identity && fstat(descriptor, &status) == 0 && identity_in(status) == identity) return true;
  return false;
}

// Opens without emptying: "r+b" keeps the contents, and "w+b" is tried only after errno has said
// that there is no such file. Where writing is refused, a file that is not to be replaced is
// opened for reading, and the changed action in settings lets can_write() tell so later.
std::FILE* open_stream(const std::string& name, FileSettings& settings) {
  if (settings.action == FileAction::read) return std::fopen(name.c_str(), "rb");
  std::FILE* stream = std::fopen(name.c_str(), "r+b");
  if (stream == nullptr && errno == ENOENT && settings.status != FileStatus::old)
    return std::fopen(name.c_str(), "w+b");
  if (stream == nullptr && settings.status != FileStatus::replace &&
      (errno == EACCES || errno == EROFS || errno == EPERM)) {
    settings.action = FileAction::read;
    stream = std::fopen(name.c_str(), "rb");
  }
  return stream;
}

File& door(int unit, FileForm form, bool for_writing, std::string_view purpose = {}) {
  if (unit == CONSOLE && for_writing && form == FileForm::text) return console();
  const auto needed = [purpose] {
    return purpose.empty() ? std::string() : " FOR " + std::string(purpose);
  };
  const auto place = open_files.find(unit);
  if (place == open_files.end())
    stop_run("UNIT", integer(unit, 5), " IS NEEDED", needed(),
             ", BUT THE NAME FILE OPENS NO FILE ON IT");
  File& file = *place->second;
  if (file.form() != form)
    stop_run("FILE ", file.name(), " ON UNIT", integer(unit, 5),
             form == FileForm::text ? " IS BINARY AND CANNOT BE USED AS TEXT"
                                    : " IS A TEXT FILE AND CANNOT BE USED IN BINARY FORM",
             needed());
  if (for_writing && !file.can_write())
    stop_run("FILE ", file.name(), " ON UNIT", integer(unit, 5), " CAN ONLY BE READ",
             purpose.empty() ? "" : ", NOT USED", needed());
  // A caller that names a purpose will write later, so the conflict that its first write would
  // meet stops the run here.
  if (for_writing && !purpose.empty()) file.keep_input();
  return file;
}

void open_or_stop(int unit, const std::string& name, FileSettings settings) {
  const std::string why = open_file(unit, name, settings);
  if (!why.empty()) stop_run("CANNOT OPEN FILE \"", name, "\": ", why);
}

[[noreturn]] void write_failed(const std::string& name) {
  // errno becomes text first, because printing to the listing may change it. The listing gets the
  // message only when it is not the failing file itself.
  const std::string reason = "cannot write to " + name + ": " + std::strerror(errno);
  if (listing_unit != CONSOLE && open_files.at(listing_unit)->name() != name)
    put_line(listing_unit, " *** ERROR: ", reason);
  throw RunStopped{reason};
}

}  // namespace

FileIdentity identity_of(const std::string& name) {
  struct stat status {};
  return stat(name.c_str(), &status) == 0 ? identity_in(status) : FileIdentity();
}

File::File(std::FILE* stream, std::string name, FileSettings settings)
    : stream_(stream), name_(std::move(name)), settings_(settings) {
  struct stat status {};
  if (fstat(fileno(stream_), &status) == 0) identity_ = identity_in(status);
  if (identity_) ++handles[identity_];
}

File::~File() { close(); }

// A second call does nothing, so the destructor may follow an explicit close. For a file that
// still waits, flush() writes nothing: its collected output is dropped and the old contents stay.
bool File::close() {
  if (stream_ == nullptr) return true;
  if (identity_ && --handles[identity_] == 0) handles.erase(identity_);
  const bool taken = flush();
  std::FILE* stream = std::exchange(stream_, nullptr);
  return (stream == stdout || std::fclose(stream) == 0) && taken;
}

/// Reads on behind the unfinished record. Unless that begins the block, it moves to the other one,
/// so that the records before it stay valid.
bool File::refill() {
  const std::size_t kept = filled_ - at_;
  if (at_ > 0) last_block_.swap(block_);
  // A record that takes half the block or more gets a larger one: 40000 bytes kept with a block of
  // 65536 make it 65536 + 80000 = 145536. An unused block has size 0 and is allocated by the same
  // test.
  if (kept >= block_.size() / 2) block_.resize(INPUT_BLOCK + 2 * kept);
  if (at_ > 0) std::memcpy(block_.data(), last_block_.data() + at_, kept);
  block_offset_ += std::int64_t(at_);
  at_ = 0;
  filled_ = kept + std::fread(block_.data() + kept, 1, block_.size() - kept, stream_);
  if (identity_) texts_read.insert(identity_);
  if (block_offset_ == 0 && std::string_view(block_.data(), filled_).rfind(BYTE_ORDER_MARK, 0) == 0)
    text_offset_ = std::int64_t(at_ = BYTE_ORDER_MARK.size());
  return filled_ > kept;
}

void File::start_reading() {
  if (!writing_) return;
  if (!flush()) write_failed(name_);
  writing_ = false;
  // From here on the stream again stands at block_offset_ + filled_, which go_to() and read() rely
  // on.
  block_offset_ = std::ftell(stream_);
  at_ = filled_ = 0;
  std::fseek(stream_, 0, SEEK_CUR);
}

// Looks for a line feed and refills until there is one. The count in searched starts at at_, so it
// still holds after refill() has moved the unfinished record, and no byte is searched twice.
bool File::next_record(std::string_view& record) {
  start_reading();
  std::size_t searched = 0;
  const void* end = nullptr;
  while (end == nullptr) {
    const std::size_t length = filled_ - at_;
    if (length > searched)
      end = std::memchr(block_.data() + at_ + searched, '\n', length - searched);
    searched = length;
    if (end == nullptr && !refill()) break;
  }
  // A last line without a line feed is still a record.
  if (end == nullptr && at_ == filled_) return false;
  const char* start = block_.data() + at_;
  const char* stop = end != nullptr ? static_cast<const char*>(end) : start + searched;
  record = {start, std::size_t(stop - start)};
  // This comes before the carriage return is dropped: for "ab\r\n" the record has 3 bytes, at_
  // moves by 4, and "ab" is returned.
  at_ += record.size() + (end != nullptr ? 1 : 0);
  if (!record.empty() && record.back() == '\r') record.remove_suffix(1);
  ++record_number_;
  return true;
}

void File::go_to(RecordPlace place) {
  start_reading();
  record_number_ = place.number;
  // Offset 0, as rewind_file() gives it, would otherwise show a byte order mark as text.
  place.offset = std::max(place.offset, text_offset_);
  // With a full block of 65536 bytes that begins at 65536, place 70000 only sets at_ to 4464.
  if (place.offset >= block_offset_ && place.offset <= block_offset_ + std::int64_t(filled_)) {
    at_ = std::size_t(place.offset - block_offset_);
    return;
  }
  std::fseek(stream_, long(place.offset), SEEK_SET);
  // The record returned last may point into this block; after the swap the next refill() does not
  // overwrite it.
  last_block_.swap(block_);
  block_offset_ = place.offset;
  at_ = filled_ = 0;
}

bool File::read(void* data, std::size_t bytes) {
  start_reading();
  const std::size_t buffered = std::min(bytes, filled_ - at_);
  if (buffered > 0) std::memcpy(data, block_.data() + at_, buffered);
  at_ += buffered;
  if (buffered == bytes) return true;
  // The rest goes straight to its place; the block is used up.
  const std::size_t got =
      std::fread(static_cast<char*>(data) + buffered, 1, bytes - buffered, stream_);
  block_offset_ += std::int64_t(at_ + got);
  at_ = filled_ = 0;
  return buffered + got == bytes;
}

void File::keep_input() const {
  if (writing_ && !waits()) return;
  if (const int unit = other_unit_of(identity_, this); unit != 0)
    stop_run("FILE ", name_, " CANNOT BE WRITTEN: IT IS ALSO OPEN ON UNIT", integer(unit, 5));
  if (!identity_) return;  // devices have no length to cut
  const auto position = std::uintmax_t(block_offset_) + at_;
  std::error_code error;
  // Bytes behind the position would be lost, so a file read partway is refused, while one read
  // exactly to its end can be added to. When the size cannot be found, file_size() gives the
  // largest value, which refuses too. A file that gave text is refused at any position.
  if ((position > 0 && position < std::filesystem::file_size(name_, error)) ||
      texts_read.count(identity_) != 0)
    stop_run("FILE ", name_, " CANNOT BE WRITTEN: THE RUN HAS READ IT");
}

void File::start_writing() {
  if (stream_ != stdout) keep_input();
  writing_ = true;
  if (stream_ == stdout || !identity_ || waits()) return;
  // This is the place the caller has reached, which may lie before the end of the block read
  // ahead; the seek below takes the stream back to it.
  const std::int64_t position = block_offset_ + std::int64_t(at_);
  std::error_code error;
  std::filesystem::resize_file(name_, std::uintmax_t(position), error);
  if (error || std::fseek(stream_, long(position), SEEK_SET) != 0) write_failed(name_);
}

void File::replace() {
  // The status must change first, since start_writing() leaves a waiting file uncut. What output_
  // holds is kept and becomes the start of the new file.
  settings_.status = FileStatus::old;
  block_offset_ = 0;
  at_ = filled_ = 0;
  start_writing();
}

void File::write(const void* data, std::size_t bytes) {
  if (!writing_) start_writing();
  // What is held goes out before bytes that do not fit: 1048000 held and 1000 new exceed 1048576.
  // So output_ is empty when a piece of a whole block or more is written past it, and the order is
  // kept.
  if (output_.size() + bytes > OUTPUT_BLOCK && !flush()) write_failed(name_);
  if (bytes < OUTPUT_BLOCK || waits()) {
    output_.append(static_cast<const char*>(data), bytes);
  } else if (std::fwrite(data, 1, bytes, stream_) != bytes) {
    write_failed(name_);
  }
}

bool File::flush() {
  if (waits()) return true;
  const bool taken = std::fwrite(output_.data(), 1, output_.size(), stream_) == output_.size() &&
                     std::fflush(stream_) == 0;
  output_.clear();
  return taken;
}

std::string open_file(int unit, const std::string& name, FileSettings settings) {
  std::error_code error;
  if (std::filesystem::is_directory(name, error)) return "it is a folder";
  const FileIdentity identity = identity_of(name);
  if (takes_console(identity)) return "the console's output goes there";
  if (settings.status == FileStatus::replace) {
    if (const int other = other_unit_of(identity); other != 0)
      return "it is in use on unit " + std::to_string(other) + " and would be emptied";
    if (inputs_read.count(identity) != 0) return "the run has read it, and it would be emptied";
  }
  std::FILE* stream = open_stream(name, settings);
  if (stream == nullptr) return std::strerror(errno);
  std::setvbuf(stream, nullptr, _IONBF, 0);  // File has blocks of its own
  open_files[unit] = std::make_unique<File>(stream, name, settings);
  return {};
}

void open_input(int unit, const std::string& name, FileForm form) {
  open_or_stop(unit, name, {form, FileStatus::old, FileAction::read});
}
void open_output(int unit, const std::string& name, FileForm form) {
  open_or_stop(unit, name, {form, FileStatus::replace});
  open_files.at(unit)->replace();
}

void append_to_file(const std::string& name, std::string_view text) {
  std::FILE* const stream = std::fopen(name.c_str(), "ab");
  const bool taken =
      stream != nullptr && std::fwrite(text.data(), 1, text.size(), stream) == text.size();
  // The close comes before the test of taken, so that the stream is closed even after a short
  // write.
  if (stream == nullptr || std::fclose(stream) != 0 || !taken) write_failed(name);
}

bool is_open(int unit) { return open_files.count(unit) != 0; }
int free_unit(int first) {
  while (is_open(first)) ++first;
  return first;
}

// A rewound file counts as not begun, since go_to() sets its record number back to 0.
std::vector<int> units_of_input() {
  std::vector<int> units;
  for (const auto& [unit, file] : open_files)
    if (file->form() == FileForm::text && file->record_number() > 0 && !file->is_written())
      units.push_back(unit);
  return units;
}

std::string file_name(int unit) {
  const auto place = open_files.find(unit);
  return place == open_files.end() ? "" : place->second->name();
}

void close_file(int unit) {
  const auto place = open_files.find(unit);
  if (place == open_files.end()) return;
  // Without this, close() would drop the collected output. A waiting file that was never written
  // to keeps its old contents.
  if (place->second->waits() && place->second->is_written()) place->second->replace();
  if (!place->second->close()) write_failed(place->second->name());
  const FileIdentity& identity = place->second->identity();
  if (identity && !place->second->can_write()) inputs_read.insert(identity);
  open_files.erase(place);
  // write_failed() looks this unit up with at(), which throws when the unit has no file.
  if (unit == listing_unit) listing_unit = CONSOLE;
}

void rewind_file(int unit) { text_input(unit).go_to({}); }

File& text_input(int unit, std::string_view purpose) {
  return door(unit, FileForm::text, false, purpose);
}
File& text_output(int unit, std::string_view purpose) {
  return door(unit, FileForm::text, true, purpose);
}
File& binary_input(int unit) { return door(unit, FileForm::binary, false); }
File& binary_output(int unit, std::string_view purpose) {
  return door(unit, FileForm::binary, true, purpose);
}

int listing() { return listing_unit; }
void set_listing(int unit) {
  open_files.at(unit)->replace();
  listing_unit = unit;
}

void flush_files() {
  for (const auto& [unit, file] : open_files)
    if (file->waits()) file->keep_input();  // no file is emptied unless all can be
  // Only after replace() does waits() become false, so that the flush() below really writes.
  for (const auto& [unit, file] : open_files)
    if (file->waits()) file->replace();
  for (const auto& [unit, file] : open_files)
    if (!file->flush()) write_failed(file->name());
}

// Goes on closing after a failure and names only the first file. Output still waiting is dropped,
// and clearing the two sets lets a later run in the same process replace what this one read.
std::string close_files() {
  std::string lost;
  for (const auto& [unit, file] : open_files)
    if (!file->close() && lost.empty()) lost = file->name();
  open_files.clear();
  inputs_read.clear();
  texts_read.clear();
  listing_unit = CONSOLE;
  return lost;
}

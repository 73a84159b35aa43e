/*
 * Checks how files are opened under unit numbers, read record by record, written and closed. Tests
 * reach a file through its unit, and the functions for text, binary, input and output stop the run
 * if the unit was not opened for that use. Much of this guards the user's data: a file must not be
 * emptied or overwritten while some of it is unread or another unit has it open.
 */
#include "utilities/files.hpp"

#include <filesystem>
#include <string>

#include "support.hpp"
#include "utilities/listing.hpp"

namespace {

class Files : public Workbench {
 protected:
  std::string path(const std::string& name) const { return folder_.path(name); }
};

TEST_F(Files, GiveRecordsWithoutTheirEnds) {
  // Longer than any block, and the record before it stays valid.
  const std::string long_line(300000, 'x');
  // Records end in both ways here, one is empty, and the last has no end at all.
  open(20, "first\r\n" + long_line + "\n\n" + long_line + "\nlast");
  File& file = text_input(20);
  std::string_view first, record;
  ASSERT_TRUE(file.next_record(first));
  // A place is taken before its record is read, as it names the record that comes next.
  const RecordPlace second = file.next_place();
  ASSERT_TRUE(file.next_record(record));
  EXPECT_EQ(first, "first");
  EXPECT_TRUE(record == long_line);
  ASSERT_TRUE(file.next_record(record));
  EXPECT_EQ(record, "");
  ASSERT_TRUE(file.next_record(record));
  const RecordPlace last = file.next_place();
  ASSERT_TRUE(file.next_record(record));
  EXPECT_EQ(record, "last");
  EXPECT_FALSE(file.next_record(record));

  file.go_to(second);
  ASSERT_TRUE(file.next_record(record));
  EXPECT_TRUE(record == long_line);
  // Going back restores the number as well; it doesn't count on from the fifth record.
  EXPECT_EQ(file.record_number(), 2);
  file.go_to(last);
  ASSERT_TRUE(file.next_record(record));
  EXPECT_EQ(record, "last");
}

TEST_F(Files, BeginBehindAByteOrderMark) {
  open(20, "\xEF\xBB\xBFstep 1\nstep 2\n");
  // The second pass shows that a rewind skips the mark again.
  for (int time = 1; time <= 2; ++time) {
    std::string_view record;
    ASSERT_TRUE(text_input(20).next_record(record));
    EXPECT_EQ(record, "step 1");
    rewind_file(20);
  }
}

TEST_F(Files, LoseNothingThatTheRunHasNotRead) {
  const std::string input = "step 1\nstep 2\n";
  open(20, input);
  std::string_view record;
  text_input(20).next_record(record);
  // With half of the file unread, flushing must leave it alone.
  flush_files();
  EXPECT_THROW(put_line(20, "new"), RunStopped);
  EXPECT_EQ(written(20), input);

  const struct {
    std::size_t bytes_read;
    // Before any reading, writing replaces the content. After 7 of the 14 bytes it stops the run
    // and the file stays as it was; at the end it appends.
    std::string content_after;
  } cases[] = {{0, "new"}, {7, input}, {input.size(), input + "new"}};
  for (const auto& [bytes_read, content_after] : cases) {
    folder_.write("binary", input);
    ASSERT_EQ(open_file(21, path("binary"), {FileForm::binary}), "");
    std::string data(bytes_read, ' ');
    ASSERT_TRUE(binary_input(21).read(data.data(), bytes_read));
    // A stop is expected only amid the file; the content compared below decides each case.
    try {
      binary_output(21).write("new");
    } catch (const RunStopped&) {
    }
    // Written bytes may wait in a buffer until the file is closed.
    close_file(21);
    EXPECT_EQ(folder_.read("binary"), content_after);
  }
}

TEST_F(Files, InUseAreNeverEmptied) {
  open(20, "input");
  // A link gives the same file a second path, so comparing names would not be enough.
  std::filesystem::create_symlink(path("unit20"), path("another name"));
  // An empty result means success; anything else is the message.
  EXPECT_NE(open_file(21, path("another name"), {FileForm::text, FileStatus::replace}), "");
  ASSERT_EQ(open_file(21, path("another name"), {}), "") << "two may read it";
  EXPECT_THROW(put_line(21, "output"), RunStopped);
  EXPECT_EQ(written(20), "input");
}

TEST_F(Files, StopWhenTheyCannotBeUsedSo) {
  open(20, "text");
  open_binary(21);
  folder_.write("input", "text");
  open_input(22, path("input"));
  EXPECT_THROW(binary_input(20), RunStopped);
  EXPECT_THROW(put_line(21, "text"), RunStopped);
  EXPECT_THROW(put_line(22, "text"), RunStopped);
  EXPECT_THROW(text_input(23), RunStopped);
  EXPECT_NE(open_file(23, path("missing"), {FileForm::text, FileStatus::old}), "");
  EXPECT_NE(open_file(23, path(""), {}), "") << "a folder is no file";
}

TEST_F(Files, ThatTakeNoMoreStopTheRun) {
  // Ten bytes may fit into a buffer and fail only when flushed, while 3 MiB may fail in the write
  // itself. Either way the run must stop.
  for (const std::size_t bytes : {std::size_t{10}, std::size_t{3} << 20}) {
    ASSERT_EQ(open_file(20, "/dev/full", {FileForm::binary}), "");
    const std::string data(bytes, '1');
    EXPECT_THROW(
        {
          binary_output(20).write(data);
          flush_files();
        },
        RunStopped);
    EXPECT_THAT(listing_text(), testing::HasSubstr("cannot write to /dev/full: No space left"));
    close_file(20);
  }
}

}  // namespace

/*
 * Checks reading words and column fields from records that pass through unit 20. Word readers move
 * along the record, so the order of calls decides what each one gets; field readers name their
 * columns and leave a const record as it is. Comment lines are checked through the listing.
 */
#include "utilities/words.hpp"

#include <string>
#include <vector>

#include "support.hpp"

namespace {

class Words : public Workbench {
 protected:
  InputLine line(const std::string& text) {
    open(20, text + "\n");
    return read_record(20);
  }
};

TEST_F(Words, EndAtSeparatorsOrApostrophes) {
  struct Case {
    std::string text;
    std::vector<std::string> words;
  };
  // In the last row abcde fills columns 197 to 201, so the word ends with c in column 199.
  const Case cases[] = {
      {"  WELL,,  12", {"WELL", "12", ""}},
      {"a\tb,'MY FILE,A'c 'open end", {"a", "b", "MY FILE,A", "c", "open end", ""}},
      {"one '' two", {"one", "", "two"}},  // an empty pair is a blank word, and is passed
      {"", {"", ""}},
      {" , ,", {""}},
      // The last of the 200 columns never counts.
      {std::string(196, ' ') + "abcde", {"abc", ""}},
  };
  for (const Case& c : cases) {
    InputLine record = line(c.text);
    for (const std::string& word : c.words) EXPECT_EQ(next_word(record), word) << c.text;
  }
}

TEST_F(Words, BecomeNumbersOrStopTheRun) {
  InputLine numbers = line("7 1.5D1 x 2");
  EXPECT_EQ(next_integer(numbers), 7);
  EXPECT_EQ(next_real(numbers), 15);
  // The x is used up although it yields no number, so the next call gets 2.
  EXPECT_FALSE(next_integer_if_any(numbers));
  EXPECT_EQ(next_integer(numbers), 2);
  EXPECT_EQ(next_integer(numbers), 0) << "a missing word is 0";

  const auto integer = [] {
    InputLine record = read_record(20);
    next_integer(record);
  };
  expect_stop("1.5\n", "FILE UNIT   20 : ERROR CONVERTING \"1.5\" TO AN INTEGER IN LINE:", integer);
  // The value would be 1, yet a word of 31 characters stops the run.
  expect_stop(std::string(30, '0') + "1", "ERROR CONVERTING", integer);
  // The columns beyond the record hold the rest of the number, or all of it.
  expect_stop(std::string(197, ' ') + "12345", "ERROR CONVERTING \"12\"", integer);
  expect_stop(std::string(250, ' ') + "5", "THE LINE IS TOO LONG", integer);
  // The loop gets 1 and 2, then stops the run at 34, cut off before column 200; unlike x, it is
  // not passed over.
  expect_stop("1 2" + std::string(194, ' ') + "345", "ERROR CONVERTING \"34\"", [] {
    InputLine layers = read_record(20);
    while (next_integer_if_any(layers).value_or(0) != 0) {
    }
  });
}

TEST_F(Words, StandInFixedColumnsToo) {
  const InputLine record = line("    1   2 1.5 text");
  // The arguments are the first column, counted from 1, and the width: columns 6 to 9 hold the 2.
  EXPECT_EQ(integer_field(record, 1, 5), 1);
  EXPECT_EQ(integer_field(record, 6, 4), 2);
  EXPECT_EQ(real_field(record, 10, 5), 1.5F);
  EXPECT_EQ(text_field(record, 15, 10), "text");
  EXPECT_EQ(integer_field(record, 30, 10), 0);
  EXPECT_THROW(integer_field(record, 15, 4), RunStopped);
}

TEST_F(Words, OfCommentsAreEchoed) {
  open(20, "# one  \n#two\n # no comment\n");
  // A # in column 2 does not make a comment, so this line is returned as data.
  EXPECT_EQ(USKIPCMT(20).text, " # no comment");
  EXPECT_EQ(listing_text(), " # one\n #two\n");
  EXPECT_THROW(USKIPCMT(20), RunStopped) << "the file has ended";
}

}  // namespace

/*
 * Checks input in free form, where blanks, tabs and commas part the values. A list takes values
 * from as many records as it needs. A new list on the same unit starts at the next record, so what
 * the former left on its last one is lost.
 */
#include "utilities/free_list.hpp"

#include <vector>

#include "support.hpp"

namespace {

class FreeLists : public Workbench {};

TEST_F(FreeLists, RunOverRecordsAndDropTheRestOfTheLast) {
  // A comma at the end of a record leaves no value out, and an empty record is passed over.
  open(20, "1,2\t3 ,\n\n 3*4.5,\r\n 6. dropped\n'my file' 2*7/\n12N/4E-8 8/");
  std::vector<float> reals(7);
  FreeList(20).read(reals.data(), 7);
  EXPECT_EQ(reals, (std::vector<float>{1, 2, 3, 4.5F, 4.5F, 4.5F, 6}));
  FreeList mixed(20);
  // Quotes keep the blank in the word, and 2*7 serves the next two calls.
  EXPECT_EQ(mixed.word(), "my file");
  EXPECT_EQ(mixed.integer(), 7);
  EXPECT_EQ(mixed.real(), 7);
  FreeList well(20);
  // A slash within a word belongs to it, while the one behind 8 ends the list.
  EXPECT_EQ(well.word(), "12N/4E-8");
  EXPECT_EQ(well.integer(), 8);
}

TEST_F(FreeLists, StopOnValuesThatAreNone) {
  const auto read = [] {
    int values[3];
    FreeList(20, "HEADS").read(values, 3);
  };
  expect_stop("1 2", "HEADS: THE FILE ENDS BEFORE ALL VALUES ARE READ", read);
  expect_stop("1,,3", "A VALUE IS LEFT OUT", read);
  // In Fortran such a gap would leave the variable unchanged; here it stops the run.
  expect_stop("1 2 /", "A VALUE IS LEFT OUT", read);
  expect_stop("1 3*", "A VALUE IS LEFT OUT", read);
  expect_stop("0*5 1", "BAD REPEAT COUNT IN \"0*5\"", read);
  expect_stop("1\n2 2.5 3", "\"2.5\" IS NOT AN INTEGER", read);
  expect_stop(std::string(60, '7') + " 2 3", '"' + std::string(50, '7') + "...\" IS NOT AN INTEGER",
              read);
  expect_stop("1 99999999999", "\"99999999999\" IS NOT AN INTEGER", read);
  // A 4-byte real ends near 3.4E38.
  expect_stop("1E39", "\"1E39\" IS NOT A REAL NUMBER", [] { FreeList(20).real(); });
  expect_stop("inf", "\"inf\" IS NOT A REAL NUMBER", [] {
    float value;
    FreeList(20).read(&value, 1);
  });
}

}  // namespace

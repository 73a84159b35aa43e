/*
 * Reads arrays through control records and checks the values, the listing and the messages of
 * failed reads. A control record says where the values are: behind it, on another unit, in a named
 * file, or nowhere because one constant fills the array. The fixture puts the record on unit 11
 * and returns the values as doubles, so that one set of expected values serves reals, doubles and
 * integers. The binary tests first save arrays and then read them back.
 */
#include "utilities/array_readers.hpp"

#include <string>
#include <vector>

#include "support.hpp"
#include "utilities/array_printers.hpp"
#include "utilities/listing.hpp"
#include "utilities/warnings.hpp"

namespace {

using testing::HasSubstr;
using Values = std::vector<double>;

class ArrayReaders : public Workbench {
 protected:
  /// Reads an array of three columns and two rows.
  template <class T>
  Values read(const std::string& input, void (*reader)(View2<T>, std::string_view, int, int),
              int layer = 1) {
    // Unit 11 holds the control record and, for "INTERNAL", the values that follow it.
    open(11, input);
    Array2<T> array(3, 2);
    reader(array, "TEST ARRAY", layer, 11);
    return Values(array.begin(), array.end());
  }
  Values reals(const std::string& input) { return read<float>(input, UREADR2D); }
  Values doubles(const std::string& input) { return read<double>(input, UREADD2D, 0); }
  Values integers(const std::string& input) { return read<int>(input, UREADI2D); }
};

/// A control record in fixed columns.
std::string fixed_record(int unit, const char* factor, const char* format, int print_code) {
  // The fields take 10, 10, 20 and 10 columns; a wrong width would shift all that follow.
  return std::string(integer(unit, 10)) + text(factor, 10) + text(format, 20) +
         std::string(integer(print_code, 10)) + "\n";
}

TEST_F(ArrayReaders, TakeTheSameValuesFromEveryRecordForm) {
  const Values expected = {1, 2, 3, 4, 5, 6};
  folder_.write("plain", "1 2 3\n4 5 6\n");
  open(12, "1,2\n3\n2*4 5\n");  // a row may go on over records, and drops the rest of its last one
  // A factor of 0 leaves the values as they are, and 99 is dropped with the rest of its record.
  EXPECT_EQ(reals("internal 0 (free) -1\n1 2 3 99\n4 5 6\n"), expected);
  // Without a point, F3.1 takes " 20" as 2.0, and the factor 0.5 makes it 1. A written point wins:
  // "8.0" is 8 and becomes 4.
  EXPECT_EQ(reals("INTERNAL 0.5 (3F3.1) 3\n 20 40 60\n8.010.12.\n"), expected);
  EXPECT_EQ(reals("OPEN/CLOSE " + folder_.path("plain") + " 1 (FREE) -1\n"), expected);
  // The file must be closed after the array, or the unit would stay taken.
  EXPECT_FALSE(is_open(OPENCLOSE_UNIT));
  // Unit 11 is the file being read, so the values follow the record itself.
  EXPECT_EQ(reals(fixed_record(11, "1.0", "(FREE)", -1) + "1 2 3\n4 5 6\n"), expected);
  // The first row needs two records of unit 12; in the second, 2*4 stands for two values.
  EXPECT_EQ(reals("EXTERNAL 12 1 (FREE) -1\n"), (Values{1, 2, 3, 4, 4, 5}));
  const Values tenths = {0.1, 0.2, 0.3, 0.4, 0.5, 0.6};  // which 4 bytes can't hold
  // Exact equality holds only if no value passes through a 4-byte real on its way.
  EXPECT_EQ(doubles("INTERNAL 1 (FREE) 0\n.1 .2 .3\n.4 .5 .6\n"), tenths);
  EXPECT_EQ(doubles("INTERNAL 0 (3F2.1) -1\n 1 2 3\n 4 5 6\n"), tenths);
  EXPECT_EQ(doubles("CONSTANT 0.1\n"), Values(6, 0.1));
  // The factor of an integer array may be written as a real if it is whole.
  EXPECT_EQ(integers("INTERNAL 2.0 (3I2) -1\n 1 1 1\n 2 2 2\n"), (Values{2, 2, 2, 4, 4, 4}));
  EXPECT_EQ(integers("CONSTANT 3.0"), Values(6, 3));
  EXPECT_EQ(reals("\n"), Values(6, 0)) << "a blank record is the constant 0";
}

TEST_F(ArrayReaders, ReadBackWhatIsSavedInBinaryForm) {
  Array2<float> saved(3, 2);
  for (int i = 0; i < 6; ++i) saved.data()[i] = float(i) + 0.5F;
  open_binary(45);
  USAVEBIN(saved, "HEAD", {1, 1, 1, 1, 1}, 1, 45);
  close_file(45);
  const Values expected = {0.5, 1.5, 2.5, 3.5, 4.5, 5.5};
  const std::string file = folder_.path("unit45");
  // Six values of 4 bytes take 24, which leaves 44 bytes for the header.
  EXPECT_EQ(folder_.read("unit45").size(), 68U);
  EXPECT_EQ(reals("OPEN/CLOSE " + file + " 1.0 (Binary) -1\n"), expected);
  open_input(45, file, FileForm::binary);
  // In the fixed form a negative unit means binary values on unit 45; the factor 2 turns 0.5 into
  // 1.
  EXPECT_EQ(reals(fixed_record(-45, "2", "", -1)), (Values{1, 3, 5, 7, 9, 11}));
  // The read before used up the file, so nothing is left for this array.
  expect_stop("EXTERNAL 45 1.0 (BINARY) -1\n", "ENDS BEFORE ALL OF TEST ARRAY IS READ", [] {
    Array2<float> array(3, 2);
    UREADR2D(array, "TEST ARRAY", 1, 20);
  });
}

TEST_F(ArrayReaders, TellOfSavedValuesThatBelongElsewhere) {
  const std::string heads = "            HEAD", odd = "ARRAY FOR LAYER   2 GETS THE VALUES OF ";
  const struct {
    bool opens_anew;  ///< with "OPEN/CLOSE" each array begins with the file's first layer
    std::string name;
    int columns, layers, warnings;
    std::string warning;
  } CASES[] = {
      {false, heads, 3, 2, 0, ""},
      {true, heads, 3, 2, 1, odd + "LAYER 1"},
      {true, heads, 3, 1, 0, ""},  // made for this array, whatever layer it says
      {true, "NDSYS COMPACTION", 3, 2, 0, ""},
      {false, heads, 2, 2, 2, odd + "A GRID OF 3 ROWS AND 2 COLUMNS"},
  };
  int unit = 45;
  for (const auto& c : CASES) {
    // Each case has a unit and thus a file of its own, from 46 on.
    SCOPED_TRACE(++unit);
    open_binary(unit);
    // Both shapes, 3 by 2 and 2 by 3, hold six values, so a wrong shape can still be read and is
    // merely warned of.
    for (int k = 1; k <= c.layers; ++k)
      USAVEBIN(Array2<float>(c.columns, 6 / c.columns), c.name, {1, 1, 1, 1, 1}, k, unit);
    close_file(unit);
    const std::string file = folder_.path("unit" + std::to_string(unit));
    open_input(unit, file, FileForm::binary);
    // The number of warnings runs on over the cases, so the difference is what counts.
    const int before = warnings_listed();
    // "EXTERNAL" goes on to the file's second layer for layer 2, while "OPEN/CLOSE" starts over
    // and gives it layer 1 again. That makes one warning; the wrong shape is met in both reads and
    // makes two.
    for (const int layer : {1, 2})
      read<float>((c.opens_anew ? "OPEN/CLOSE " + file : "EXTERNAL " + std::to_string(unit)) +
                      " 1 (BINARY) -1\n",
                  UREADR2D, layer);
    EXPECT_EQ(warnings_listed() - before, c.warnings);
    EXPECT_THAT(listing_text(), HasSubstr(c.warning));
  }
}

TEST_F(ArrayReaders, OfOneDimensionKnowNoBinaryFiles) {
  Array1<float> widths(12);
  // Here the negative unit stands for a constant, and 7.5 fills the array.
  open(11, fixed_record(-45, "7.5", "", 0) + "INTERNAL 1 (FREE) 0\n6*1 5*2\n3 4\n");
  UREADR1D(widths, "DELR", 11);
  EXPECT_EQ(Values(widths.begin(), widths.end()), Values(12, 7.5));
  UREADR1D(widths, "DELR", 11);
  // The first record gives 6 + 5 = 11 values; the twelfth comes from the next one, whose 4 is
  // dropped.
  EXPECT_EQ(widths(11), 2);
  EXPECT_EQ(widths(12), 3);
  EXPECT_THAT(listing_text(), HasSubstr("\n   2.0000       3.0000    \n"));
  const auto read = [&widths] { UREADR1D(widths, "DELR", 20); };
  expect_stop("EXTERNAL -45 1 (FREE) -1\n", "\"EXTERNAL\" NEEDS THE UNIT OF A FILE", read);
  expect_stop("INTERNAL 1 (BINARY) -1\n", "CANNOT BE READ IN BINARY FORM", read);
}

TEST_F(ArrayReaders, TellWhatIsWrongWithAnArray) {
  const auto read_reals = [] {
    Array2<float> array(3, 2);
    UREADR2D(array, "HEADS", 1, 20);
  };
  const auto read_integers = [] {
    Array2<int> array(3, 2);
    UREADI2D(array, "ZONES", 0, 20);
  };
  expect_stop(
      "INTERNL 1 (FREE)\n",
      "ERROR READING ARRAY CONTROL RECORD FOR HEADS                    FOR LAYER   1:", read_reals);
  expect_stop("EXTERNAL\n", "\"EXTERNAL\" NEEDS THE UNIT OF A FILE", read_reals);
  expect_stop("EXTERNAL 77 1 (FREE)\n", "UNIT   77 IS NEEDED", read_reals);
  expect_stop("OPEN/CLOSE missing 1 (FREE)\n", "CANNOT OPEN FILE \"missing\"", read_reals);
  expect_stop("INTERNAL 1 (BINARY)\n", "IS A TEXT FILE", read_reals);
  expect_stop("INTERNAL x (FREE)\n", "ERROR CONVERTING \"x\" TO A REAL NUMBER", read_reals);
  expect_stop("INTERNAL 1 (FREE)\n1 2 3\n4,,5 6\n",
              "IN READING HEADS FOR LAYER   1: A VALUE IS LEFT OUT", read_reals);
  expect_stop("INTERNAL 1 (FREE)\n1 2\n4 5 6\n", "A ROW ENDS AMID LINE 3\n FILE: ", read_reals);
  // 1E10 x 1E30 is 1E40, more than a 4-byte real can hold.
  expect_stop("INTERNAL 1E30 (FREE)\n1 2 3\n4 5 1E10\n", "OUT OF RANGE IN ROW     2, COLUMN     3",
              read_reals);
  expect_stop("CONSTANT 1.5\n", "ERROR CONVERTING \"1.5\" TO AN INTEGER", read_integers);
  // Twice 2000000000 is above 2147483647, the largest 4-byte integer.
  expect_stop("INTERNAL 2 (FREE)\n1 2 3\n4 5 2000000000\n", "ZONES HAS A VALUE OUT OF RANGE",
              read_integers);
}

}  // namespace

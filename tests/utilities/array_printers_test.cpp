/*
 * Compares the text that the array printers put into the listing, and into a file, with what is
 * expected character by character. The fixture's array of 25 columns is too wide for one line, so
 * it shows how rows are cut or wrapped. Tests look at the text added by one call, which keeps them
 * independent of earlier output.
 */
#include "utilities/array_printers.hpp"

#include <string>

#include "support.hpp"
#include "utilities/listing.hpp"

namespace {

using testing::HasSubstr;
using testing::Not;

class ArrayPrinters : public Workbench {
 protected:
  ArrayPrinters() {
    // Row 1 holds 0 to 24 and row 2 holds 25 to 49, so a printed value tells its own cell.
    for (int i = 0; i < 50; ++i) array_.data()[i] = float(i);
  }
  /// What the listing receives from this call.
  template <class Print>
  std::string printed(Print print) {
    // The listing grows during a test; the old length marks where the new text begins.
    const std::size_t before = listing_text().size();
    print();
    return listing_text().substr(before);
  }

  Array2<float> array_{25, 2};
};

TEST_F(ArrayPrinters, NumberTheColumns) {
  std::string first(120, ' ');
  for (int column = 1; column < 10; ++column)
    first[std::size_t(12 * column - 1)] = char('0' + column);
  // The number of a column ends where its field of 12 ends: 9 at index 107, and the two digits of
  // 10 at 118 and 119.
  first.replace(118, 2, "10");
  EXPECT_EQ(printed([] { UCOLHEAD(1, 12, 0, 10, 12); }), " \n " + first + "\n " + blanks(10) +
                                                             "11" + blanks(10) + "12\n " +
                                                             std::string(120, '.') + "\n");
  // Eleven columns of 14 would take 154 characters; the dotted line stops at 130.
  EXPECT_EQ(printed([] { UCOLHEAD(1, 11, 0, 11, 14); }), " \n " + std::string(130, '.') + "\n")
      << "headings wider than the page are left out";
  EXPECT_EQ(printed([] { UCOLHEAD(10123, 10123, 0, 1, 5); }), " \n  X123\n .....\n");
}

TEST_F(ArrayPrinters, CutLayersIntoStripsOrWrapTheirRows) {
  // This layout has 15 columns in a strip. The second strip starts at column 16, which in row 2 is
  // 25 + 15 = 40.
  const std::string strips = printed([&] { UPRSTRIP(array_, "HEAD", 2, 3, 1, 3); });
  const std::string heading =
      "1\n  HEAD             IN LAYER   1 AT END OF TIME STEP   2 IN STRESS PERIOD    3\n";
  EXPECT_THAT(strips, testing::StartsWith(heading));
  // Searching from position 1 passes over the heading at the very start.
  EXPECT_NE(strips.find(heading, 1), std::string::npos) << "each strip has a heading";
  EXPECT_THAT(strips, HasSubstr("\n   2     40.0    41.0    42.0    43.0    44.0    45.0    46.0"
                                "    47.0    48.0    49.0\n"));

  const std::string rows = printed([&] { UPRWRAP(array_, "HEAD", 2, 3, 0, 25); });
  EXPECT_THAT(rows, Not(HasSubstr("HEAD"))) << "layer 0 has no heading";
  // Print codes that do not exist act as 12: ten values a line in general form.
  EXPECT_THAT(rows,
              HasSubstr("\n        20.00       21.00       22.00       23.00       24.00    \n"
                        "   2    25.00    "));
}

TEST_F(ArrayPrinters, ShowEqualValuesInOneLine) {
  EXPECT_THAT(printed([&] { UPRARRAY(array_, "HY", -1, 12); }),
              HasSubstr("\n           HY FOR CROSS SECTION\n"));
  for (float& value : array_) value = 1;
  EXPECT_EQ(printed([&] { UPRARRAY(array_, "HY", 2, 12); }),
            " \n HY =   1.00000     FOR LAYER   2\n");
}

TEST_F(ArrayPrinters, SaveLayersAsText) {
  Array2<int> ibound(3, 2);
  ibound(3, 2) = -1;
  open(20, "");
  // Each row starts a new record, and (2I4) breaks its three values into two and one.
  USAVEIFMT(ibound, "IBOUND", {2, 3, 1, 10, 20}, 1, 20, "(2I4)", true);
  EXPECT_EQ(written(20),
            "     2    3   1.000000E+01   2.000000E+01 IBOUND               3     2     1 (2I4)"
            "               \n   0   0\n   0\n   0   0\n  -1\n");
}

}  // namespace

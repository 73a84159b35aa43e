#include "utilities/array_readers.hpp"

#include <string>
#include <vector>

#include "support.hpp"
#include "utilities/array_printers.hpp"
#include "utilities/files.hpp"
#include "utilities/listing.hpp"
#include "utilities/stop.hpp"

namespace {

using Values = std::vector<double>;

class ArrayReaders : public Workbench {
 protected:
  /// Reads an array of three columns and two rows.
  template <class T>
  Values read(const std::string& input, void (*reader)(View2<T>, std::string_view, int, int),
              int layer = 1) {
    open(11, input);
    Array2<T> array(3, 2);
    reader(array, "TEST ARRAY", layer, 11);
    return Values(array.begin(), array.end());
  }
  Values reals(const std::string& input) { return read<float>(input, UREADR2D); }
  Values integers(const std::string& input) { return read<int>(input, UREADI2D); }
};

TEST_F(ArrayReaders, EveryRecordFormGivesTheSameValues) {
  const Values expected = {1, 2, 3, 4, 5, 6};
  folder_.write("plain", "1 2 3\n4 5 6\n");
  open(12, "1,2\n3\n2*4 5\n");  // a row may go on over records, and drops the rest of its last one
  EXPECT_EQ(reals("internal 0 (free) -1\n1 2 3 99\n4 5 6\n"), expected);
  EXPECT_EQ(reals("INTERNAL 0.5 (3F3.1) 3\n 20 40 60\n8.010.12.\n"), expected);
  EXPECT_EQ(reals("OPEN/CLOSE " + folder_.path("plain") + " 1 (FREE) -1\n"), expected);
  EXPECT_FALSE(is_open(OPENCLOSE_UNIT));
  EXPECT_EQ(reals("        11       1.0" + text("(FREE)", 20) + "        -1\n1 2 3\n4 5 6\n"),
            expected);
  EXPECT_EQ(reals("EXTERNAL 12 1 (FREE) -1\n"), (Values{1, 2, 3, 4, 4, 5}));
  EXPECT_EQ(integers("INTERNAL 2.0 (3I2) -1\n 1 1 1\n 2 2 2\n"), (Values{2, 2, 2, 4, 4, 4}));
}

}  // namespace

/*
 * Checks byte for byte the records in which cell flows are saved. Each test saves values on unit
 * 50 and compares the file with bytes put together by hand. Plain and compact records share their
 * first fields; the compact one marks itself with a negative layer count and adds a method number
 * and three times before its data.
 */
#include "utilities/budget_records.hpp"

#include <string>

#include "support.hpp"

namespace {

/// The bytes of these values, one after another.
template <class... Values>
std::string bytes(const Values&... values) {
  std::string result;
  // The fold below calls this for the arguments from left to right, so their order is that of the
  // file. Numbers go in with the size of their type: 1 and 1.0F take 4 bytes, but 1.0 would take
  // 8.
  const auto add = [&result](const auto& value) {
    if constexpr (std::is_convertible_v<decltype(value), std::string>)
      result += value;
    else
      result.append(reinterpret_cast<const char*>(&value), sizeof value);
  };
  (add(values), ...);
  return result;
}

/// A grid of two columns, one row and two layers, holding 1 to 4.
class BudgetRecords : public Workbench {
 protected:
  BudgetRecords() {
    GRIDDATA& grid = create<GRIDDATA>(1);
    grid.NCOLS = grid.NLAYS = 2;
    grid.NROWS = 1;
    // Layer 1 holds 1 and 2, layer 2 holds 3 and 4.
    for (int i = 0; i < 4; ++i) buffer_.data()[i] = float(i + 1);
    open_binary(50);
  }
  ~BudgetRecords() override { release<GRIDDATA>(1); }
  /// The header of a compact record.
  static std::string compact(int method) {
    return bytes(1, 2, std::string("WELLS           "), 2, 1, -2, method, 3.0F, 4.0F, 5.0F);
  }

  Array3<float> buffer_{2, 1, 2};
  const StepTime time_{1, 2, 3, 4, 5};
};

TEST_F(BudgetRecords, HoldWholeArrays) {
  UBUDSV(time_, "WELLS", 50, buffer_);
  UBDSV1(time_, "WELLS", 50, buffer_);
  const std::string all = bytes(1.0F, 2.0F, 3.0F, 4.0F);
  EXPECT_EQ(written(50),
            bytes(1, 2, std::string("WELLS           "), 2, 1, 2) + all + compact(1) + all);
  EXPECT_EQ(listing_text(),
            " UBUDSV SAVING \"WELLS           \" ON UNIT 50 AT TIME STEP  1, STRESS PERIOD    2\n"
            " UBDSV1 SAVING \"WELLS           \" ON UNIT  50 AT TIME STEP  1, STRESS PERIOD   2\n");
}

TEST_F(BudgetRecords, HoldOneValueForEachColumn) {
  Array2<int> layers(2, 1);
  layers(2, 1) = 2;
  // This form writes no layer numbers and takes layer 1 throughout: column 2 gives 2, although its
  // entry in the layers is 2.
  UBDSV3(time_, "WELLS", 50, buffer_, layers, true);
  UBDSV3(time_, "WELLS", 50, buffer_, layers, false);
  // The first column names no layer: nothing flows in layer 1.
  EXPECT_EQ(written(50), compact(4) + bytes(1.0F, 2.0F) + compact(3) + bytes(1, 2, 0.0F, 4.0F));
}

TEST_F(BudgetRecords, HoldListsOfCells) {
  // This call writes the header and the number of entries; the cell and its value are written by
  // the caller.
  UBDSV2(time_, "WELLS", 50, 1);
  write_binary(50, 3, 7.5F);
  UBDSV4(time_, "WELLS", 50, {}, 0);
  // The 2 in the file counts the values of an entry, its flow and SALT; without names it is 1.
  UBDSV4(time_, "WELLS", 50, {"SALT"}, 1);
  const float salt = 0.5F;
  UBDSV4ENT(50, 3, 7.5F, &salt, 1);
  EXPECT_EQ(written(50), compact(2) + bytes(1, 3, 7.5F) + compact(5) + bytes(1, 0) + compact(5) +
                             bytes(2, std::string("SALT            "), 1, 3, 7.5F, 0.5F));
}

}  // namespace

/*
 * Checks the lists of cells that packages read, and the parameters that own rows of such a list.
 * Entries come from the package's own file or from where a control record points, and are scaled,
 * checked against the grid and listed. Parameters are defined first, which gives them rows; a
 * later record then activates one by name, and by instance if it has any. Tests read from unit 20
 * and share the grid and parameter table that the fixture creates.
 */
#include "support.hpp"
#include "utilities/files.hpp"
#include "utilities/list_reader.hpp"
#include "utilities/parameters.hpp"
#include "utilities/stop.hpp"

namespace {

/// A grid of 2 layers, 3 rows and 4 columns, and a package's list of 8 entries with one value.
class ListInput : public Workbench {
 protected:
  ListInput() {
    GRIDDATA& grid = create<GRIDDATA>(1);
    grid.NLAYS = 2;
    grid.NROWS = 3;
    grid.NCOLS = 4;
    grid.IFREEFMT = 1;
    create<PARAMDATA>(1);
  }
  ~ListInput() override {
    release<PARAMDATA>(1);
    release<GRIDDATA>(1);
  }

  void read(int count, const EntryFormat& format, const std::vector<std::string>& auxiliary = {}) {
    ULISTREAD(list, 1, count, format, 20, "LABEL", auxiliary);
  }
  std::vector<float> entry(int number, int values) const {
    // The values of an entry lie side by side, since the first index runs fastest.
    const float* first = &list(1, number);
    return {first, first + values};
  }

  Array2<float> list{7, 8};
};

using Entry = std::vector<float>;

TEST_F(ListInput, ReadsEntriesFromWhereTheControlRecordsSay) {
  folder_.write("more", "SFAC 10\n2 3 4 5 1.5 7\n");
  open(31, "SFAC 0.5\n1,1,2, 3. 4D0 5 trailing words\n1 2 2 1 1 1\n1 3 1 8 9 10\n");
  open(20, "external 31\nOPEN/CLOSE '" + folder_.path("more") +
               "'\nEXTERNAL 31\nINTERNAL\n1 1 1 7 7 7\n");
  // The usual unit is taken, so the named file needs another one, which must be closed again
  // afterwards.
  open(OPENCLOSE_UNIT, "in use\n");
  // An entry has five values before the auxiliary ones, and the factor applies to the fifth alone.
  const EntryFormat format{5, 5, 5, true};

  read(2, format, {"IFACE"});
  // 4D0 is 4 with a Fortran exponent, and the factor 0.5 makes it 2. The fourth value and IFACE
  // are not scaled.
  EXPECT_EQ(entry(1, 6), (Entry{1, 1, 2, 3, 2, 5}));
  EXPECT_EQ(entry(2, 6), (Entry{1, 2, 2, 1, 0.5, 1}));
  read(1, format, {"IFACE"});
  EXPECT_EQ(entry(1, 6), (Entry{2, 3, 4, 5, 15, 7}));
  EXPECT_TRUE(is_open(OPENCLOSE_UNIT));
  EXPECT_FALSE(is_open(OPENCLOSE_UNIT + 1));
  read(1, format, {"IFACE"});  // the other unit goes on where it stood
  // The factor 0.5 belonged to the first list: 9 stays 9.
  EXPECT_EQ(entry(1, 6), (Entry{1, 3, 1, 8, 9, 10}));
  // If it took one, the "INTERNAL" record would be gone before the next call.
  read(0, format);  // takes no record
  read(1, format, {"IFACE"});
  EXPECT_EQ(entry(1, 6), (Entry{1, 1, 1, 7, 7, 7}));

  const std::string listing = listing_text();
  EXPECT_NE(listing.find(" LABEL         IFACE           \n " + std::string(30, '-') + "\n"),
            std::string::npos);
  EXPECT_NE(
      listing.find("      1      1      1      2       3.000           2.000           5.000"),
      std::string::npos);
}

TEST_F(ListInput, ReadsFixedColumnsAndAuxiliaryWordsBehindThem) {
  // Now each of the first five values has ten columns; the auxiliary ones follow in free form.
  current<GRIDDATA>().IFREEFMT = 0;
  open(20,
       "SFAC 2\n"
       "         1         2         3       1.5        -7 8 9\n"
       "         1         1         1\n");
  read(2, {5, 4, 5, false}, {"A", "B"});
  // The factor 2 applies to values 4 and 5, giving 3 and -14, but not to 8 and 9.
  EXPECT_EQ(entry(1, 7), (Entry{1, 2, 3, 3, -14, 8, 9}));
  // Columns missing from a short record count as blank, hence 0.
  EXPECT_EQ(entry(2, 7), (Entry{1, 1, 1, 0, 0, 0, 0}));
}

TEST_F(ListInput, StopsOnBadEntries) {
  // The grid allows layers 1 to 2, rows 1 to 3 and columns 1 to 4.
  const auto read_two = [this] { read(2, {4, 4, 4, false}); };
  expect_stop("1 1 1 0\n3 0 1 5\n", "Layer number in list is outside of the grid: 3 in entry 2",
              read_two);
  expect_stop("1 0 1 0\n", "Row number in list is outside of the grid: 0 in entry 1", read_two);
  expect_stop("1 1 5 0\n", "Column number in list is outside of the grid: 5", read_two);
  expect_stop("1 1 1 x\n", "ERROR CONVERTING \"x\" TO A REAL NUMBER", read_two);
  expect_stop("1 1 1 0\n", "END OF FILE", read_two);
  expect_stop("OPEN/CLOSE nowhere\n", "nowhere", read_two);
  expect_stop("EXTERNAL 77\n", "77", read_two);
}

TEST_F(ListInput, ParametersOwnRowsAndAreActivatedOncePerPeriod) {
  PARAMDATA& table = current<PARAMDATA>();
  table.NPARAMS = 1;  // the parameter-value file gives wells2 the value 4
  table.PARNAMES[1] = "WELLS2";
  // This value wins over the 3 in the definition of wells2.
  table.PARVAL[1] = 4;
  open(20,
       "Parameter 2 5\nfirst record\n"
       "Wells1 Q 2.5 1\n"
       "wells2 q 3 2 instances 2\ndry\nWET\n"
       "wells2 Wet\nWELLS1\nwells1\n");
  InputLine line = read_record(20);
  const ListParameterCounts counts = UPARLSTNP(line);
  EXPECT_EQ(counts.parameters, 2);
  EXPECT_EQ(counts.entries, 5);
  EXPECT_EQ(line.text, "first record");

  // Parameters get rows 11 to 15. Wells1 takes row 11; wells2 takes two rows for each of its two
  // instances, dry 12 and 13, wet 14 and 15, which leaves 16 as the next row.
  int next_row = 11;
  const ListParameter simple = UPARLSTRP(next_row, 15, 20, "WEL", "Q");
  EXPECT_EQ(simple.instances, 0);
  EXPECT_EQ(next_row, 12);
  const ListParameter with_instances = UPARLSTRP(next_row, 15, 20, "WEL", "Q");
  EXPECT_EQ(with_instances.entries, 2);
  EXPECT_EQ(next_row, 16);
  // The instance names follow the definition, so they must be read before the next activation.
  for (int i = 1; i <= with_instances.instances; ++i) UINSRP(i, 20, with_instances.slot, true);

  const ListParameterRows wet = UPARLSTLOC(20, "WEL", "Q");
  // WET is the second instance: 12 + 1 x 2 = 14.
  EXPECT_EQ(wet.first, 14);
  EXPECT_EQ(wet.last, 15);
  EXPECT_EQ(wet.value, 4);
  const ListParameterRows first = UPARLSTLOC(20, "WEL", "Q");
  EXPECT_EQ(first.first, 11);
  EXPECT_EQ(first.value, 2.5);
  // The third record names wells1 again within the same period.
  EXPECT_THROW(UPARLSTLOC(20, "WEL", "Q"), RunStopped);
  EXPECT_NE(listing_text().find("\"Wells1\" HAS ALREADY BEEN ACTIVATED"), std::string::npos);
}

TEST_F(ListInput, StopsOnBadDefinitionsAndActivations) {
  const auto define = [] {
    // Without a new table, the d of an earlier case would be a duplicate.
    create<PARAMDATA>(1);
    int next_row = 1;
    // The loop has no end of its own; each case must leave it by stopping the run.
    for (;;) {
      const ListParameter parameter = UPARLSTRP(next_row, 5, 20, "DRN", "DRN");
      for (int i = 1; i <= parameter.instances; ++i) UINSRP(i, 20, parameter.slot, false);
    }
  };
  expect_stop("d drn 1 1\nD DRN 1 1\n", "Duplicate parameter name: D", define);
  expect_stop("d drn 1 0\n", "\"d\" INCLUDES NO CELLS", define);
  expect_stop("d drn 1 1 INSTANCES 0\n", "NUMINST SPECIFIED LESS THAN 1", define);
  expect_stop("d q 1 1\n", "Parameter type must be:DRN in the DRN Package", define);
  expect_stop("d drn 1 6\n", "6 list entries have been specified", define);
  // The product does not fit into four bytes.
  expect_stop("d drn 1 65536 INSTANCES 65536\n", "4294967296 list entries", define);
  expect_stop("d drn 1 1 INSTANCES 2\nsame\nSAME\n", "\"same\" IS A DUPLICATE INSTANCE NAME",
              define);

  // The definition is on unit 21, because the activations below are read from unit 20.
  open(21, "d drn 1 1 INSTANCES 1\none\n");
  create<PARAMDATA>(1);
  int next_row = 1;
  // The inner call runs first and reads the definition, then UINSRP reads the instance name.
  UINSRP(1, 21, UPARLSTRP(next_row, 5, 21, "DRN", "DRN").slot, false);
  const auto activate = [] { UPARLSTLOC(20, "DRN", "DRN"); };
  expect_stop("\n", "Blank parameter name in the DRN file", activate);
  expect_stop("e\n", "DRN file specifies an undefined parameter:e", activate);
  expect_stop("d\n", "Blank instance name in the DRN file for parameter d", activate);
  expect_stop("d two\n", "undefined instance \"TWO\" for parameter d", activate);
  expect_stop("d one\n", "Parameter type conflict", [] { UPARLSTLOC(20, "WEL", "Q"); });
}

}  // namespace

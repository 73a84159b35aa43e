// The guide in docs/ is true: every example runs, every file type has its page, every link leads
// somewhere.
//
// An example is a fenced block whose info string tells what it is:
//   WEL         a file of that type, which takes the place of the base model's
//   NAM         lines of the name file, which take the place of those with the same unit
//   rain.txt    any other file, by its name
// The blocks beneath one heading belong together and run as one model.

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <regex>
#include <sstream>

#include "support.hpp"
#include "utilities/file_types.hpp"

namespace {

namespace fs = std::filesystem;

const fs::path GUIDE = TELLURA_SOURCE "/docs";

struct Example {
  std::map<std::string, std::string> files;  ///< contents by type or name
  std::map<int, std::string> name_file;      ///< lines by unit
  std::map<std::string, std::string> names;  ///< of the files by type, where the name file has them
};

/// Sand over gravel: 2 layers, 4 rows and 5 columns of 100 m, and a lake beside the first column. A
/// steady period, then 30 days in 3 steps. It has no more than every model needs, so that an
/// example shows all that its file calls for.
Example base_model() {
  Example base;
  base.files["DIS"] = R"(2 4 5 2 4 2
0 0
CONSTANT 100
CONSTANT 100
CONSTANT 20
CONSTANT 10
CONSTANT 0
1 1 1 SS
30 3 1.2 TR
)";
  base.files["BAS6"] = R"(FREE
CONSTANT 1
CONSTANT 1
-999
CONSTANT 18
CONSTANT 18
)";
  base.files["GHB"] = R"(4 0
4
1 1 1 18 1000
1 2 1 18 1000
1 3 1 18 1000
1 4 1 18 1000
-1
)";
  base.files["LPF"] = R"(50 -888 0
1 0
0 0
1 1
0 0
0 0
CONSTANT 10
CONSTANT 1
CONSTANT 1E-5
CONSTANT 0.2
CONSTANT 40
CONSTANT 4
CONSTANT 1E-5
)";
  base.files["PCG"] = R"(50 30 1
1E-5 1E-3 1 2 0 1 1
)";
  base.files["OC"] = R"(HEAD SAVE UNIT 51
COMPACT BUDGET AUX
PERIOD 1 STEP 1
PRINT HEAD
PRINT BUDGET
SAVE HEAD
SAVE BUDGET
PERIOD 2 STEP 3
PRINT HEAD
PRINT BUDGET
SAVE HEAD
SAVE BUDGET
)";
  base.name_file = {{7, "LIST 7 model.lst"},
                    {50, "DATA(BINARY) 50 model.flows REPLACE"},
                    {51, "DATA(BINARY) 51 model.heads REPLACE"}};
  return base;
}

/// A model has one flow package and one solver: an example of either takes the place of the base's.
void make_room_for(const std::string& type, Example& example) {
  if (type == "BCF6" || type == "ZAR2") example.files.erase("LPF");
  if (type == "SIP" || type == "DE4" || type == "GMG") example.files.erase("PCG");
}

void add_block(const std::string& type, const std::string& content, Example& example) {
  if (type != "NAM") {
    make_room_for(type, example);
    example.files[type] = content;
    return;
  }
  std::istringstream lines(content);
  for (std::string line; std::getline(lines, line);) {
    std::istringstream words(line);
    std::string file_type, name;
    int unit = 0;
    if (!(words >> file_type >> unit >> name)) continue;
    example.name_file[unit] = line;
    example.names[file_type] = name;
  }
}

/// The examples of a page by the line of their first block.
std::map<int, Example> examples_of(const fs::path& page) {
  static const std::regex example_type("[A-Z0-9]+|[a-z0-9_]+\\.[a-z]+");
  std::map<int, Example> examples;
  std::ifstream file(page);
  std::string line, type, content;
  int number = 0, first = 0;
  for (bool in_block = false; std::getline(file, line);) {
    ++number;
    if (line.rfind("```", 0) == 0) {
      in_block = !in_block;
      if (in_block) {
        type = line.substr(3);
        content.clear();
      } else if (std::regex_match(type, example_type)) {
        if (first == 0) first = number;
        add_block(type, content, examples.emplace(first, base_model()).first->second);
      }
    } else if (in_block) {
      content += line + "\n";
    } else if (line.rfind('#', 0) == 0) {
      first = 0;
    }
  }
  return examples;
}

/// Without a warning, too: what is read otherwise than the page says often ends normally.
void expect_to_run(Example example, const Folder& folder = {}) {
  int unit = 11;
  for (const auto& [type, content] : example.files) {
    const bool is_listed = type.find('.') != std::string::npos || example.names.count(type) != 0;
    std::string& name =
        example.names.emplace(type, is_listed ? type : "model." + type).first->second;
    folder.write(name, content);
    if (is_listed) continue;
    while (example.name_file.count(unit) != 0) ++unit;
    example.name_file[unit] = type + " " + std::to_string(unit) + " " + name;
  }
  std::string name_file;
  for (const auto& entry : example.name_file) name_file += entry.second + "\n";
  folder.write("model.nam", name_file);
  const int status = run_program(folder, "model.nam");
  const std::string listing = folder.read("model.lst");
  EXPECT_EQ(status, 0) << folder.read("errors")
                       << listing.substr(listing.size() -
                                         std::min<std::size_t>(listing.size(), 1000));
  EXPECT_THAT(listing, testing::HasSubstr("VOLUMETRIC BUDGET"));
  EXPECT_THAT(listing, testing::Not(testing::HasSubstr("WARNING")));
}

/// In the same order everywhere.
std::vector<fs::path> pages(const fs::path& folder) {
  std::vector<fs::path> found;
  for (const auto& entry : fs::recursive_directory_iterator(folder))
    if (entry.path().extension() == ".md") found.push_back(entry.path());
  std::sort(found.begin(), found.end());
  return found;
}

std::string content_of(const fs::path& page) {
  std::ifstream file(page);
  return {std::istreambuf_iterator<char>(file), {}};
}

class GuidePage : public ::testing::TestWithParam<fs::path> {};

TEST_P(GuidePage, HasExamplesThatRun) {
  for (const auto& [line, example] : examples_of(GetParam())) {
    SCOPED_TRACE(GetParam().string() + ":" + std::to_string(line));
    expect_to_run(example);
  }
}

INSTANTIATE_TEST_SUITE_P(Guide, GuidePage, ::testing::ValuesIn(pages(GUIDE)), [](const auto& page) {
  std::string name = page.param.stem().string();
  std::replace(name.begin(), name.end(), '-', '_');
  return name;
});

/// The names in the table of a file's columns, each after a blank and this prefix.
std::string columns_of(const std::string& file, const std::string& page,
                       const std::string& prefix) {
  static const std::regex name("`([^`]+)`");
  std::istringstream table(page.substr(page.find("| columns of `" + file + "` |")));
  std::string row, columns;
  std::getline(table, row);
  while (std::getline(table, row) && !row.empty()) {
    row.resize(row.find('|', 1));
    for (std::sregex_iterator at(row.begin(), row.end(), name), end; at != end; ++at)
      columns += " " + prefix + (*at)[1].str();
  }
  return columns;
}

TEST(Guide, ListsTheColumnsOfFarmFiles) {
  const fs::path page = GUIDE / "files/zor.md";
  const struct {
    std::string file, codes;
    std::vector<std::string> prefixes;
  } CASES[] = {{"FDS.OUT", "0 0 1 0", {""}},
               {"FB_COMPACT.OUT", "0 0 0 1", {"Q-", "V-"}},
               {"FB_DETAILS.OUT", "0 0 0 2", {"Q-", "V-"}}};
  for (const auto& c : CASES) {
    Example example = examples_of(page).begin()->second;
    std::string& farms = example.files["ZOR"];
    farms.replace(farms.find("0 0 -2 0"), 8, c.codes);
    const Folder folder;
    expect_to_run(example, folder);
    std::string listed;
    for (const std::string& prefix : c.prefixes)
      listed += columns_of(c.file, content_of(page), prefix);
    std::string heading = folder.read(c.file);
    heading = heading.substr(0, heading.find('\n')).substr(heading.find("FID") + 3);
    EXPECT_EQ(std::regex_replace(heading, std::regex(" +"), " "), listed) << c.file;
  }
}

TEST(Guide, HasAPageForEachFileTypeThatTheMapShows) {
  const std::string map = content_of(GUIDE / "README.md");
  std::vector<std::string> keywords = {"NAM", "BAS6"};
  for (std::size_t type = 0; type < GRIDDATA{}.FILEUNITS.size(); ++type)
    if (const std::string_view keyword = keyword_of(FileType(type)); !keyword.empty())
      keywords.emplace_back(keyword);
  for (std::string keyword : keywords) {
    for (char& letter : keyword) letter = char(std::tolower(letter));
    const std::string page = "files/" + keyword + ".md";
    EXPECT_TRUE(fs::exists(GUIDE / page)) << page;
    EXPECT_THAT(map, testing::HasSubstr("(" + page + ")"));
  }
}

TEST(Guide, LinksLeadSomewhere) {
  static const std::regex link("\\]\\(([^)#:]+)(#[^)]*)?\\)");
  std::vector<fs::path> all = pages(GUIDE);
  for (const fs::path& page : pages(TELLURA_SOURCE "/examples")) all.push_back(page);
  all.emplace_back(TELLURA_SOURCE "/README.md");
  for (const fs::path& page : all) {
    const std::string text = content_of(page);
    for (std::sregex_iterator at(text.begin(), text.end(), link), end; at != end; ++at)
      EXPECT_TRUE(fs::exists(page.parent_path() / (*at)[1].str())) << page << ": " << (*at)[1];
  }
}

}  // namespace

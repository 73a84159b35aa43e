// The files of a benchmark.
#pragma once

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>

#include "utilities/files.hpp"
#include "utilities/griddata.hpp"

/// A new folder, current as long as this lives; then it goes away with all its files.
class OwnFolder {
 public:
  OwnFolder() {
    std::string name = std::filesystem::temp_directory_path() / "tellura-benchmark-XXXXXX";
    if (mkdtemp(name.data()) == nullptr) std::perror("no folder for the benchmark's files");
    std::filesystem::current_path(path_ = name);
  }
  OwnFolder(const OwnFolder&) = delete;
  OwnFolder& operator=(const OwnFolder&) = delete;
  ~OwnFolder() {
    std::filesystem::current_path("/");
    std::filesystem::remove_all(path_);
  }

 private:
  std::filesystem::path path_;
};

inline void write_file(const std::string& name, const std::string& content) {
  std::FILE* file = std::fopen(name.c_str(), "wb");
  std::fwrite(content.data(), 1, content.size(), file);
  std::fclose(file);
}

/// Hands a package its input file.
inline void give_input(GRIDDATA& grid, FileType type, const std::string& text, int unit = 20) {
  if (is_open(unit)) close_file(unit);
  const std::string name = "input-" + std::to_string(unit);
  write_file(name, text + '\n');
  open_input(unit, name);
  grid.FILEUNITS[std::size_t(type)] = unit;
}

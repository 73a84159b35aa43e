#include "utilities/array.hpp"

#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "utilities/listing.hpp"

#ifdef __linux__
#include <sys/mman.h>
#endif

namespace {

constexpr std::size_t LARGE_PAGE = std::size_t{1} << 21;

std::size_t up_to(std::size_t unit, std::size_t bytes) { return (bytes + unit - 1) / unit * unit; }

#if defined(__linux__) && defined(MADV_HUGEPAGE)
/// Whole large pages, unless that wastes more than an eighth.
std::size_t mapped_size(std::size_t bytes) {
  const std::size_t whole = up_to(LARGE_PAGE, bytes);
  return whole - bytes <= bytes / 8 ? whole : up_to(4096, bytes);
}

/// Touching memory for the first time is many times faster in large pages, which must begin at a
/// multiple of their size. What lies around them goes back.
void* large_memory(std::size_t bytes) {
  bytes = mapped_size(bytes);
  void* const mapped =
      mmap(nullptr, bytes + LARGE_PAGE, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  if (mapped == MAP_FAILED) return nullptr;
  const auto address = reinterpret_cast<std::uintptr_t>(mapped);
  const std::size_t before = up_to(LARGE_PAGE, address) - address;
  char* const memory = static_cast<char*>(mapped) + before;
  if (before > 0) munmap(mapped, before);
  if (before < LARGE_PAGE) munmap(memory + bytes, LARGE_PAGE - before);
  madvise(memory, bytes, MADV_HUGEPAGE);
  return memory;
}
void free_large_memory(void* memory, std::size_t bytes) { munmap(memory, mapped_size(bytes)); }
#else
void* large_memory(std::size_t bytes) { return std::calloc(bytes, 1); }
void free_large_memory(void* memory, std::size_t) { std::free(memory); }
#endif

}  // namespace

void* zeroed_memory(std::size_t bytes) {
  void* const memory =
      bytes < LARGE_PAGE ? std::calloc(std::max<std::size_t>(bytes, 1), 1) : large_memory(bytes);
  if (memory == nullptr)
    stop_run("NOT ENOUGH MEMORY: ", integer(static_cast<long long>(bytes >> 20)),
             " MEGABYTES MORE ARE NEEDED");
  return memory;
}

void free_memory(void* memory, std::size_t bytes) {
  if (bytes < LARGE_PAGE)
    std::free(memory);
  else
    free_large_memory(memory, bytes);
}

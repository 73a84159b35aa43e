#include "utilities/array.hpp"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>

#include "utilities/listing.hpp"

#ifdef __linux__
#include <sys/mman.h>
#endif

namespace {

/// Touching large memory for the first time is several times faster in large pages.
void ask_for_large_pages([[maybe_unused]] void* memory, [[maybe_unused]] std::size_t bytes) {
#if defined(__linux__) && defined(MADV_HUGEPAGE)
  constexpr std::size_t LARGE_PAGE = std::size_t{1} << 21;
  if (bytes < 4 * LARGE_PAGE) return;
  const auto address = reinterpret_cast<std::uintptr_t>(memory);
  const std::size_t skipped = (LARGE_PAGE - address % LARGE_PAGE) % LARGE_PAGE;
  madvise(static_cast<char*>(memory) + skipped, (bytes - skipped) / LARGE_PAGE * LARGE_PAGE,
          MADV_HUGEPAGE);
#endif
}

}  // namespace

void* zeroed_memory(std::ptrdiff_t count, std::size_t bytes_each) {
  const std::size_t wanted = std::size_t(std::max<std::ptrdiff_t>(count, 1));
  void* memory = std::calloc(wanted, bytes_each);
  if (memory == nullptr)
    stop_run(
        "NOT ENOUGH MEMORY: ", integer(std::llround(double(wanted) * double(bytes_each) / 1048576)),
        " MEGABYTES MORE ARE NEEDED");
  ask_for_large_pages(memory, wanted * bytes_each);
  return memory;
}

void free_memory(void* memory) { std::free(memory); }

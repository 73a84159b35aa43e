// Every package keeps its state in one object for each grid. Selecting a grid moves a pointer.
#pragma once

#include <array>
#include <cassert>
#include <cstddef>
#include <memory>
#include <utility>
#include <vector>

inline constexpr int GRID_SLOTS = 10;

template <class Data>
struct GridSlots {
  static inline std::array<std::unique_ptr<Data>, GRID_SLOTS + 1> slots;
  static inline Data* current = nullptr;
};

/// What each grid has: how its data is released, in the order of its making.
inline std::array<std::vector<void (*)(int)>, GRID_SLOTS + 1> grid_releases;

template <class Data>
void release(int GRIDNUM) {
  auto& slot = GridSlots<Data>::slots[static_cast<std::size_t>(GRIDNUM)];
  if (GridSlots<Data>::current == slot.get()) GridSlots<Data>::current = nullptr;
  slot.reset();
}

/// Releases the data of all packages of a grid, the last one first.
inline void release_all(int GRIDNUM) {
  auto releases = std::exchange(grid_releases[static_cast<std::size_t>(GRIDNUM)], {});
  for (; !releases.empty(); releases.pop_back()) releases.back()(GRIDNUM);
}

/// Makes the package's data of this grid the current one.
template <class Data>
Data& select(int GRIDNUM) {
  Data* data = GridSlots<Data>::slots[static_cast<std::size_t>(GRIDNUM)].get();
  assert(data != nullptr);
  return *(GridSlots<Data>::current = data);
}

/// Makes new data for this grid, all fields at their initial values, and selects it.
template <class Data>
Data& create(int GRIDNUM) {
  GridSlots<Data>::slots[static_cast<std::size_t>(GRIDNUM)] = std::make_unique<Data>();
  grid_releases[static_cast<std::size_t>(GRIDNUM)].push_back(release<Data>);
  return select<Data>(GRIDNUM);
}

template <class Data>
Data& current() {
  assert(GridSlots<Data>::current != nullptr);
  return *GridSlots<Data>::current;
}

/// Whether the package has data for this grid.
template <class Data>
bool exists(int GRIDNUM) {
  return GridSlots<Data>::slots[static_cast<std::size_t>(GRIDNUM)] != nullptr;
}

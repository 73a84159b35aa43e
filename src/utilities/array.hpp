// Arrays that count from 1, with the first index running fastest.
#pragma once

#include <array>
#include <cassert>
#include <cstddef>
#include <type_traits>
#include <utility>

/// First and last value of an index. A plain count n stands for 1 to n.
struct Range {
  std::ptrdiff_t first = 1;
  std::ptrdiff_t last = 0;
  constexpr Range() = default;
  constexpr Range(std::ptrdiff_t count) : last(count) {}  // NOLINT: counts are ranges
  constexpr Range(std::ptrdiff_t first_, std::ptrdiff_t last_) : first(first_), last(last_) {}
  constexpr std::ptrdiff_t size() const { return last < first ? 0 : last - first + 1; }
  constexpr bool holds(std::ptrdiff_t i) const { return i >= first && i <= last; }
};

/// Zeroed memory that costs nothing until it is touched. Stops the run with the number of
/// megabytes when it cannot be had.
void* zeroed_memory(std::size_t bytes);
void free_memory(void* memory, std::size_t bytes);

/// A view refers to storage that something else owns; copying it copies no value.
template <class T, int Rank>
class View {
 public:
  View() = default;
  View(T* data, const std::array<Range, Rank>& ranges) : data_(data), ranges_(ranges) {}

  /// A view that may change its values serves as one that may not.
  template <class U, class = std::enable_if_t<std::is_same_v<const U, T>>>
  View(const View<U, Rank>& other) : data_(other.data()), ranges_(other.ranges()) {}  // NOLINT

  template <class... Index>
  T& operator()(Index... index) const {
    static_assert(sizeof...(Index) == Rank, "one index for each dimension");
    const std::array<std::ptrdiff_t, Rank> at{static_cast<std::ptrdiff_t>(index)...};
    std::ptrdiff_t place = 0;
    for (int d = Rank - 1; d >= 0; --d) {
      const auto i = static_cast<std::size_t>(d);
      assert(ranges_[i].holds(at[i]));
      place = place * ranges_[i].size() + (at[i] - ranges_[i].first);
    }
    return data_[place];
  }

  /// The plane or row that belongs to one value of the last index.
  View<T, Rank - 1> slice(std::ptrdiff_t last_index) const {
    static_assert(Rank > 1);
    assert(ranges_[Rank - 1].holds(last_index));
    std::array<Range, Rank - 1> rest;
    std::ptrdiff_t size = 1;
    for (std::size_t d = 0; d + 1 < Rank; ++d) size *= (rest[d] = ranges_[d]).size();
    return {data_ + (last_index - ranges_[Rank - 1].first) * size, rest};
  }

  /// All values in storage order, numbered from 1: those of a grid by cell number.
  View<T, 1> flat() const { return {data_, {Range(size())}}; }

  /// Whether there is nothing behind the view.
  bool empty() const { return data_ == nullptr; }
  std::ptrdiff_t size() const {
    std::ptrdiff_t size = 1;
    for (const Range& range : ranges_) size *= range.size();
    return data_ == nullptr ? 0 : size;
  }
  /// Number of values of one index, counted from 1: extent(1) is the number of columns.
  std::ptrdiff_t extent(int dimension) const {
    return ranges_[static_cast<std::size_t>(dimension - 1)].size();
  }
  T* data() const { return data_; }
  T* begin() const { return data_; }
  T* end() const { return data_ + size(); }
  const std::array<Range, Rank>& ranges() const { return ranges_; }

 private:
  T* data_ = nullptr;
  std::array<Range, Rank> ranges_{};
};

/// An array owns its storage and starts at 0 everywhere. It is passed on as a view, which may
/// change its values only if the array may be changed.
template <class T, int Rank>
class Array {
  static_assert(std::is_trivially_copyable_v<T>);

 public:
  Array() = default;
  template <class... Ranges>
  explicit Array(Range first, Ranges... more) {
    allocate(first, more...);
  }
  Array(const Array&) = delete;
  Array& operator=(const Array&) = delete;
  Array(Array&& other) noexcept { swap(other); }
  Array& operator=(Array&& other) noexcept {
    swap(other);
    return *this;
  }
  ~Array() { free_memory(view_.data(), bytes()); }

  template <class... Ranges>
  void allocate(Ranges... range) {
    static_assert(sizeof...(Ranges) == Rank, "one range for each dimension");
    const std::array<Range, Rank> ranges{Range(range)...};
    release();
    std::size_t bytes = sizeof(T);
    for (const Range& r : ranges) bytes *= std::size_t(r.size());
    view_ = {static_cast<T*>(zeroed_memory(bytes)), ranges};
  }
  void release() { Array().swap(*this); }
  void swap(Array& other) noexcept { std::swap(view_, other.view_); }

  operator View<T, Rank>() { return view_; }              // NOLINT: passed on as a view
  operator View<const T, Rank>() const { return view_; }  // NOLINT

  template <class... Index>
  T& operator()(Index... index) {
    return view_(index...);
  }
  template <class... Index>
  const T& operator()(Index... index) const {
    return view_(index...);
  }
  View<T, Rank - 1> slice(std::ptrdiff_t last_index) { return view_.slice(last_index); }
  View<const T, Rank - 1> slice(std::ptrdiff_t last_index) const { return view_.slice(last_index); }
  View<T, 1> flat() { return view_.flat(); }
  View<const T, 1> flat() const { return view_.flat(); }
  T* data() { return view_.data(); }
  const T* data() const { return view_.data(); }
  T* begin() { return view_.begin(); }
  const T* begin() const { return view_.begin(); }
  T* end() { return view_.end(); }
  const T* end() const { return view_.end(); }

  bool empty() const { return view_.empty(); }
  std::ptrdiff_t size() const { return view_.size(); }
  std::ptrdiff_t extent(int dimension) const { return view_.extent(dimension); }
  const std::array<Range, Rank>& ranges() const { return view_.ranges(); }

 private:
  std::size_t bytes() const { return std::size_t(size()) * sizeof(T); }

  View<T, Rank> view_;
};

template <class T>
using View1 = View<T, 1>;
template <class T>
using View2 = View<T, 2>;
template <class T>
using View3 = View<T, 3>;
template <class T>
using Array1 = Array<T, 1>;
template <class T>
using Array2 = Array<T, 2>;
template <class T>
using Array3 = Array<T, 3>;

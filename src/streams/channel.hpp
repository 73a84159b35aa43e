// How deep, wide and fast water runs in the channel of a stream. A shape belongs to a segment; a
// channel is a stretch of it with a width and a slope of its own. Every relation is told once, as a
// function of depth, and goes back by the same search.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <limits>
#include <vector>

/// How a segment's depth follows from its flow: the codes of ICALC.
enum DepthMethod : int {
  given_depth,   ///< depth and width are input
  wide_channel,  ///< Manning's formula; the banks count for nothing
  eight_points,  ///< Manning's formula for a cross-section of eight points
  power_laws,    ///< depth and width are powers of the flow
  rating_table   ///< depth and width between the points of a table
};

/// Water in a channel at some depth, and how fast all that grows with the depth.
struct ChannelWater {
  double depth = 0, flow = 0, width = 0, perimeter = 0;
  double flow_slope = 0, width_slope = 0, perimeter_slope = 0;

  /// The water after a rise that is too small to change the slopes.
  ChannelWater raised(double rise) const {
    ChannelWater result = *this;
    result.depth += rise;
    result.flow += flow_slope * rise;
    result.width += width_slope * rise;
    result.perimeter += perimeter_slope * rise;
    return result;
  }
};

struct RatingPoint {
  double flow, depth, width;
};
struct SectionPoint {
  double x, height;
};
using SectionPoints = std::array<SectionPoint, 8>;

/// The relations of a segment. Those of Manning's formula hold for a slope of 1.
class ChannelShape {
 public:
  /// Depth and width are given.
  ChannelShape() = default;
  /// `manning` is the constant of Manning's formula over the roughness.
  static ChannelShape wide(double manning);
  /// The channel lies between points 3 and 6, the banks outside them. Depths count from the lowest
  /// point.
  static ChannelShape section(const SectionPoints& points, double channel_manning,
                              double bank_manning);
  /// depth = CDPTH flow^FDPTH, width = AWDTH flow^BWDTH
  static ChannelShape powers(double CDPTH, double FDPTH, double AWDTH, double BWDTH);
  static ChannelShape table(const std::vector<RatingPoint>& points);

  DepthMethod method() const { return method_; }
  /// What catches the rain while a channel of a changing width is dry.
  double dry_width() const { return dry_width_; }
  /// Wetted perimeter of a section that is full to this part of its height; with 1 it is flooded.
  double perimeter_at(double part) const;

 private:
  friend class Channel;

  /// One of the three parts of a section, above the depth at which a piece begins: width and
  /// perimeter grow steadily.
  struct SectionPart {
    double area = 0, width = 0, widening = 0, perimeter = 0, lengthening = 0;
  };
  /// Depths for which one formula holds.
  struct Piece {
    double begin = 0;
    std::array<SectionPart, 3> parts{};            ///< of a section: left bank, channel, right bank
    RatingPoint point{};                           ///< of a table, where
    double flow_exponent = 0, width_exponent = 0;  ///< flow and width are powers of the depth
    ChannelWater end;                              ///< where the next piece begins
  };

  ChannelWater water(const Piece& piece, double depth) const;
  void find_ends();

  DepthMethod method_ = given_depth;
  double manning_ = 0, bank_manning_ = 0;
  double dry_width_ = 0;
  std::vector<Piece> pieces_;
};

/// How far the two sides of an equation are apart at some depth, and how fast that grows with it.
struct Mismatch {
  double value, slope;
};

class Channel {
 public:
  /// The width counts for wide channels, the slope where Manning's formula holds.
  Channel(const ChannelShape& shape, double width, double slope)
      : shape_(shape),
        width_(width),
        root_slope_(shape.method_ <= eight_points ? std::sqrt(slope) : 1) {}

  ChannelWater at(double depth) const;
  /// The water that carries this flow. A depth near the result makes it quick.
  ChannelWater carrying(double flow, double guess = 0) const;

  /// The water for which an equation holds: `mismatch(water)` is negative where it is too shallow.
  /// In a channel with benches several depths may do; the lowest is taken. Where no depth does, the
  /// result is next to dry. `error` tells how far the depth is off if the search gave up, else 0.
  template <class Equation>
  ChannelWater solve(const Equation& mismatch, double guess, double& error) const;

 private:
  ChannelWater water(const ChannelShape::Piece& piece, double depth) const;
  ChannelWater end_of(const ChannelShape::Piece& piece) const { return scaled(piece.end); }
  ChannelWater scaled(ChannelWater water) const {
    water.flow *= root_slope_;
    water.flow_slope *= root_slope_;
    return water;
  }

  const ChannelShape& shape_;
  double width_, root_slope_;
};

inline ChannelWater Channel::water(const ChannelShape::Piece& piece, double depth) const {
  if (shape_.method_ != wide_channel) return scaled(shape_.water(piece, depth));
  const double root = std::cbrt(depth), q = shape_.manning_ * root_slope_ * width_ * root * root;
  return {depth, q * depth, width_, width_, 5.0 / 3 * q, 0, 0};
}

// Newton's method between two bounds, which halves their distance when it does not get on.
template <class Equation>
ChannelWater Channel::solve(const Equation& mismatch, double guess, double& error) const {
  constexpr int MOST_STEPS = 200;
  constexpr double DRY = 1E-10, ROUNDING = 1E-13;
  constexpr double NEAR = 1E-7;  // the next step would change the last digit
  double low = 0, high = std::numeric_limits<double>::infinity();
  std::size_t i = 0;
  for (; i + 1 < shape_.pieces_.size(); ++i) {
    const ChannelWater end = end_of(shape_.pieces_[i]);
    if (mismatch(end).value >= 0) {
      high = end.depth;
      break;
    }
    low = end.depth;
  }
  double depth =
      guess > std::max(low, DRY) && guess <= high ? guess : std::min(high, std::max(2 * low, 1.0));
  double last_change = high;
  for (int step = 1;; ++step) {
    const ChannelWater result = water(shape_.pieces_[i], depth);
    const auto [value, slope] = mismatch(result);
    (value < 0 ? low : high) = depth;
    const double change = std::fabs(value / slope);
    if (change <= NEAR * depth) return result.raised(-value / slope);
    if (high - low <= ROUNDING * depth || high < DRY) return result;
    if (step == MOST_STEPS) {
      error = change;
      return result;
    }
    double next = std::clamp(depth - value / slope, low, high);
    if (next == depth || !(change <= 0.7 * last_change))
      next = 0.5 * (low + std::min(high, 4 * depth));
    last_change = change;
    depth = next > 0 ? next : 0.1 * depth;
  }
}

/*
 * Cuts the outline, table or formula of a channel into pieces, depth ranges in which one formula
 * gives flow, width, wetted perimeter and their slopes. Each shape is built once, with its pieces
 * in rising order; where there are several, find_ends then closes each but the last with the water
 * at the next one's beginning. A channel later picks the piece for a depth, or searches them for
 * the depth that carries a flow.
 */
#include "streams/channel.hpp"

namespace {

/// A straight piece of a cross-section's outline. Heights count from the lowest point.
struct Bank {
  double low, high, width, length;
  std::size_t part;  ///< left bank, channel or right bank

  double wet_part(double depth) const {
    // A level bank, with low equal to high, is wholly wet or dry and does not reach the division.
    if (depth >= high) return 1;
    return depth > low ? (depth - low) / (high - low) : 0;
  }
};

/// The water within one part of a section, for a slope of 1: Manning's formula
///   flow = manning x area x (area / perimeter)^(2/3)
void add_part(ChannelWater& water, double manning, double area, double width, double widening,
              double perimeter, double lengthening) {
  // A level bed at depth 0 has width and perimeter but no area; a sloping one has neither, and the
  // ratio below would be 0 / 0.
  if (area <= 0) {
    water.width += width;
    water.perimeter += perimeter;
    return;
  }
  const double root = std::cbrt(area / perimeter), speed = manning * root * root;
  water.flow += speed * area;
  // The derivative of manning x area^(5/3) x perimeter^(-2/3), where the area grows by `width` per
  // unit of depth.
  water.flow_slope += speed * (5 * width - 2 * lengthening * area / perimeter) / 3;
  water.width += width;
  water.width_slope += widening;
  water.perimeter += perimeter;
  water.perimeter_slope += lengthening;
}

}  // namespace

ChannelShape ChannelShape::wide(double manning) {
  ChannelShape shape;
  shape.method_ = wide_channel;
  shape.manning_ = manning;
  // The piece stays empty, as Channel::water uses the channel's own width, but without one
  // Channel::at would return no water.
  shape.pieces_.resize(1);
  return shape;
}

ChannelShape ChannelShape::powers(double CDPTH, double FDPTH, double AWDTH, double BWDTH) {
  ChannelShape shape;
  shape.method_ = power_laws;
  shape.dry_width_ = 10;
  Piece piece;
  // The laws solved for depth, from flow 1 at CDPTH. With CDPTH = FDPTH = 0.5, depth 1 carries (1
  // / 0.5)^2 = 4.
  piece.point = {1, CDPTH, AWDTH};
  piece.flow_exponent = 1 / FDPTH;
  piece.width_exponent = BWDTH / FDPTH;
  shape.pieces_ = {piece};
  return shape;
}

// Below the first point flow and width are in proportion to the depth, above it their logarithms
// follow straight lines from point to point, the last of which goes on.
ChannelShape ChannelShape::table(const std::vector<RatingPoint>& points) {
  ChannelShape shape;
  shape.method_ = rating_table;
  shape.dry_width_ = points.front().width + 0.5 * points.back().width;
  Piece piece;
  piece.point = points.front();
  piece.flow_exponent = piece.width_exponent = 1;
  shape.pieces_ = {piece};
  for (std::size_t i = 0; i + 1 < points.size(); ++i) {
    const RatingPoint &a = points[i], &b = points[i + 1];
    // Depths must differ and all values be above 0. If depth goes from 1 to 2 and flow from 1 to
    // 8, the exponent is log 8 / log 2 = 3.
    const double rise = std::log(b.depth / a.depth);
    piece.begin = a.depth;
    piece.point = a;
    piece.flow_exponent = std::log(b.flow / a.flow) / rise;
    piece.width_exponent = std::log(b.width / a.width) / rise;
    shape.pieces_.push_back(piece);
  }
  shape.find_ends();
  return shape;
}

ChannelShape ChannelShape::section(const SectionPoints& points, double channel_manning,
                                   double bank_manning) {
  double lowest = points[0].height;
  for (const SectionPoint& point : points) lowest = std::min(lowest, point.height);
  std::vector<double> depths;
  for (const SectionPoint& point : points) depths.push_back(point.height - lowest);
  std::vector<Bank> banks;
  for (std::size_t j = 1; j < points.size(); ++j) {
    const auto [low, high] = std::minmax(depths[j - 1], depths[j]);
    const double width = std::fabs(points[j].x - points[j - 1].x);
    const std::size_t part = j <= 2 ? 0 : j <= 5 ? 1 : 2;
    banks.push_back({low, high, width, std::hypot(width, high - low), part});
  }
  // Sorting has to wait for the banks, which join neighbouring points. Between two distinct
  // heights no bank begins or ends, so one piece covers them.
  std::sort(depths.begin(), depths.end());
  depths.erase(std::unique(depths.begin(), depths.end()), depths.end());

  ChannelShape shape;
  shape.method_ = eight_points;
  shape.manning_ = channel_manning;
  shape.bank_manning_ = bank_manning;
  shape.dry_width_ = std::fabs(points[5].x - points[2].x);
  for (const double depth : depths) {
    Piece piece;
    piece.begin = depth;
    for (const Bank& bank : banks) {
      SectionPart& part = piece.parts[bank.part];
      const double wet = bank.wet_part(depth);
      // Wet width times its mean depth. A bank 4 wide that rises from 0 to 2 gives 2 x (1 - 0.5) =
      // 1 at depth 1.
      part.area += wet * bank.width * (depth - 0.5 * (bank.low + std::min(depth, bank.high)));
      part.width += wet * bank.width;
      part.perimeter += wet * bank.length;
      // Only banks that the waterline climbs from here on widen the piece. Level ones drop out
      // too, before their height of 0 divides.
      if (depth < bank.low || depth >= bank.high) continue;
      part.widening += bank.width / (bank.high - bank.low);
      part.lengthening += bank.length / (bank.high - bank.low);
    }
    shape.pieces_.push_back(piece);
  }
  shape.find_ends();
  return shape;
}

// Needs the method, the constants and all pieces in place, as Channel::solve chooses its piece by
// these ends.
void ChannelShape::find_ends() {
  for (std::size_t i = 0; i + 1 < pieces_.size(); ++i)
    pieces_[i].end = water(pieces_[i], pieces_[i + 1].begin);
}

ChannelWater ChannelShape::water(const Piece& piece, double depth) const {
  ChannelWater result;
  result.depth = depth;
  if (method_ == eight_points) {
    const double rise = depth - piece.begin;
    for (std::size_t i = 0; i < 3; ++i) {
      const SectionPart& part = piece.parts[i];
      const double width = part.width + part.widening * rise;
      if (width <= 0 && part.lengthening <= 0 && part.perimeter <= 0) continue;
      add_part(result, i == 1 ? manning_ : bank_manning_,
               part.area + 0.5 * (part.width + width) * rise, width, part.widening,
               part.perimeter + part.lengthening * rise, part.lengthening);
    }
    return result;
  }
  const double ratio = depth / piece.point.depth;
  result.flow = piece.point.flow * std::pow(ratio, piece.flow_exponent);
  result.width = result.perimeter = piece.point.width * std::pow(ratio, piece.width_exponent);
  // A power of the depth grows by exponent x value / depth, so the depth must be above 0.
  result.flow_slope = piece.flow_exponent * result.flow / depth;
  result.width_slope = result.perimeter_slope = piece.width_exponent * result.width / depth;
  return result;
}

double ChannelShape::perimeter_at(double part) const {
  const double depth = part * pieces_.back().begin;
  // With 1 the last piece stays, which includes level ground at full height.
  std::size_t i = pieces_.size() - 1;
  while (part < 1 && i > 0 && pieces_[i].begin >= depth) --i;
  return water(pieces_[i], depth).perimeter;
}

ChannelWater Channel::at(double depth) const {
  if (depth <= 0 || shape_.pieces_.empty()) return {};
  // A depth where a piece begins still belongs to the one below, so a level bench there is dry.
  std::size_t i = shape_.pieces_.size() - 1;
  while (i > 0 && shape_.pieces_[i].begin >= depth) --i;
  return water(shape_.pieces_[i], depth);
}

ChannelWater Channel::carrying(double flow, double guess) const {
  if (flow <= 0) return {};
  double error = 0;
  return solve(
      [flow](const ChannelWater& water) {
        return Mismatch{water.flow - flow, water.flow_slope};
      },
      guess, error);
}

// What the iterations of a time step have shown of a canal. Without it water would be promised and
// taken back for ever.
#pragma once

#include <algorithm>
#include <cmath>
#include <utility>

/// Losses on the way to a head gate. A canal that arrives empty tells only the least that its bed
/// takes.
class CanalLoss {
 public:
  void learn(double lost, double arriving) {
    if (arriving <= 0 && lost <= rate_) return;  // as expected
    is_least_ = arriving <= 0;
    rate_ = lost;
    reserve_ = is_least_ ? std::min(2 * reserve_, 1.0) : 0.01;
  }
  /// What to send in advance. Before any water has come through it doubles from pass to pass; later
  /// on it often takes just a little more.
  double expected() const { return with(reserve_); }
  /// A loss that is worth a try when the expected one leaves nothing.
  double hoped() const { return with(0.1); }
  double least() const { return rate_; }

 private:
  // A canal that gains water loses less than nothing.
  double with(double reserve) const {
    return is_least_ ? rate_ + reserve * std::fabs(rate_) : rate_;
  }

  double rate_ = 0;
  double reserve_ = 1;  // a part of the rate
  bool is_least_ = false;
};

/// Canal water by which a farm chooses its land. The crops' ground water and what the canal loses
/// hang together: where more water brings land back that takes it away again, it follows in smaller
/// steps.
class WaterForLand {
 public:
  double follow(double now) {
    const double change = now - rate_;
    const bool turns = change * std::exchange(last_change_, is_new_ ? 0 : change) < 0;
    step_ = turns ? step_ / 2 : std::min(2 * step_, 1.0);
    return rate_ = std::exchange(is_new_, false) ? now : rate_ + step_ * change;
  }

 private:
  double rate_ = 0, last_change_ = 0, step_ = 1;
  bool is_new_ = true;
};

/// What a canal asked of its river, and got.
class CanalHistory {
 public:
  /// What runs off a younger farm may seem to reach this canal as soon as it also gets that farm's
  /// water. But then nothing runs off there, and the promise comes again. A few may have been
  /// broken for other reasons.
  void learn(double missing) {
    constexpr int MOST_TIMES = 3;
    if (++broken_promises_ > MOST_TIMES) missing_ += missing;
  }
  /// Takes note of a change, and tells whether the river has too often taken back what it had just
  /// given.
  bool turns(double change, bool river_is_empty) {
    constexpr int MOST_TURNS = 2;
    const bool was_given_more = std::exchange(last_change_, change) > 0;
    if (was_given_more && change < 0 && river_is_empty) ++turns_;
    return turns_ >= MOST_TURNS;
  }
  void hold(double flow) {
    most_ = flow;
    turns_ = 0;
  }

  double missing() const { return missing_; }  ///< water that is no more promised
  double most() const { return most_; }        ///< where the canal is held

 private:
  int broken_promises_ = 0, turns_ = 0;
  double missing_ = 0, last_change_ = 0, most_ = HUGE_VAL;
};

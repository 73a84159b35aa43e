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
    if (arriving <= 0) {
      more_ = 0;
      if (lost <= rate_) return;  // as expected
    }
    is_least_ = arriving <= 0;
    more_ = more_to_come(lost, arriving);
    rate_ = lost;
    reserve_ = is_least_ ? std::min(2 * reserve_, 1.0) : 0.01;
  }
  /// What to send in advance. Before any water has come through it doubles from pass to pass; later
  /// on it often takes just a little more.
  double expected() const { return with(reserve_) + more_; }
  /// A loss that is worth a try when the expected one leaves nothing.
  double hoped() const { return with(0.1); }
  double least() const { return rate_; }

 private:
  // A canal that gains water loses less than nothing.
  double with(double reserve) const {
    return is_least_ ? rate_ + reserve * std::fabs(rate_) : rate_;
  }

  // Ground water may arrive while the bed swallows nearly all that is sent. Each pass would send
  // what was missing in the last one, and lose most of that, too: this is what all of them would
  // still lose. It is less than nothing where too much is sent.
  double more_to_come(double lost, double arriving) {
    constexpr double SLOW = 0.85, LITTLE = 0.003;
    const double missing = lost - rate_ - more_;
    const double part = missing / std::exchange(missing_, missing);
    const double little = LITTLE * (lost + arriving);
    if (is_least_ || (!is_slow_ && std::fabs(missing) <= little)) return 0;
    // A little too much may flow on, so that the heads come to rest.
    if (missing <= 0 && missing >= -little) return -missing;
    if (is_slow_ && part < 0) most_passes_ /= 4;  // heads that follow the sum may swing
    if (more_ != 0 || !(part > SLOW && part <= 1)) return 0;
    is_slow_ = true;
    return missing * std::min(part / (1 - part), most_passes_);
  }

  double rate_ = 0;
  double more_ = 0;            // beyond it, until more passes tell
  double missing_ = HUGE_VAL;  // what the last pass lost beyond what was expected
  double reserve_ = 1;         // a part of the rate
  bool is_least_ = false;
  bool is_slow_ = false;  // whether the losses have been summed up like this
  double most_passes_ = 50;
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

/// What a river didn't give of what it seemed to have for a canal.
class BrokenPromises {
 public:
  /// What runs off a younger farm may seem to reach this canal as soon as it also gets that farm's
  /// water. But then nothing runs off there, and the promise comes again. A few may have been
  /// broken for other reasons.
  void learn(double missing) {
    constexpr int MOST_TIMES = 3;
    if (++times_ > MOST_TIMES) missing_ += missing;
  }
  double missing() const { return missing_; }  ///< water that is no more promised

 private:
  int times_ = 0;
  double missing_ = 0;
};

/// How often a farm got more water, and less again.
class RightHistory {
 public:
  /// Takes note of a change, and tells whether that has happened too often. Swings that calm down
  /// end by themselves. Others count more where the river took back what it had given.
  bool turns(double before, double now, bool river_is_empty) {
    constexpr double TOO_OFTEN = 3, ALIKE = 0.7;
    const bool had_more = std::exchange(rises_, now > before);
    if (rises_ && !had_more) less_ = before;
    if (had_more && !rises_) {
      const double more = before - less_;
      if (more > ALIKE * std::exchange(last_more_, more)) turns_ += river_is_empty ? 1.5 : 1;
    }
    return turns_ >= TOO_OFTEN;
  }
  /// Lets the farm keep to the less.
  void hold(double now) {
    most_ = std::clamp(now, 0.0, less_);
    turns_ = 0;
  }
  double most() const { return most_; }

 private:
  bool rises_ = false;
  double turns_ = 0, less_ = 0, last_more_ = HUGE_VAL, most_ = HUGE_VAL;
};

#include "farm/river_water.hpp"

#include <algorithm>

bool can_be_asked(const SFRDATA& sfr, const Segment& segment) {
  const SegmentInput& input = segment.input;
  return input.SEGSRC > 0 && input.SEGSRC <= sfr.NSS && input.IPRIOR != fraction_of_flow &&
         input.IPRIOR != keep_minimum;
}

std::vector<int> find_canals(const SFRDATA& sfr, const std::vector<int>& served) {
  std::vector<int> sources(sfr.segments.size() + 1, not_a_canal);
  std::vector<bool> leads_to_farms(sources.size());
  for (const int n : served) leads_to_farms[std::size_t(n)] = true;
  for (const int n : sfr.network.order) {
    const SegmentInput& input = sfr.segment(n).input;
    const View1<const int> feeders = sfr.network.feeders(n);
    const bool goes_on = input.SEGSRC == 0 && input.inflow <= 0 && feeders.size() == 1;
    const int above = goes_on ? *feeders.begin() : input.SEGSRC;
    if (above > 0 && above <= sfr.NSS && is_canal(sources, above))
      sources[std::size_t(n)] = above;
    else if (leads_to_farms[std::size_t(n)] && can_be_asked(sfr, sfr.segment(n)))
      sources[std::size_t(n)] = river_source;
  }
  for (auto n = sfr.network.order.rbegin(); n != sfr.network.order.rend(); ++n) {
    int& source = sources[std::size_t(*n)];
    if (!leads_to_farms[std::size_t(*n)]) source = not_a_canal;
    if (source > 0) leads_to_farms[std::size_t(source)] = true;
  }
  return sources;
}

namespace {

/// What rounding leaves of a river is nothing: for that, others upstream would go without theirs.
double rest_of(double flow, double gone) { return flow - gone > 1E-6 * flow ? flow - gone : 0; }

}  // namespace

// --- The rivers without farms ---

/// Runs down the rivers, as the water does.
class RiverWater::Survey {
 public:
  Survey(const SFRDATA& sfr, const std::vector<int>& canals, const std::vector<GateWater>& gates,
         std::vector<double>& losses, RiverWater& rivers)
      : sfr_(sfr),
        canals_(canals),
        gates_(gates),
        losses_(losses),
        rivers_(rivers),
        places_(rivers.places_),
        first_(sfr.segments.size() + 1),
        more_(sfr.segments.size() + 1) {
    std::size_t count = 0;
    for (const int n : sfr.network.order) {
      first_[std::size_t(n)] = count;
      count += std::size_t(gates_on(n).size() + sfr.network.diversions(n).size() + 1);
    }
    losses.resize(count);
  }

  void run() {
    for (const int n : sfr_.network.order) {
      passed_ = sfr_.reach(sfr_.segment(n).first_reach).mean.inflow;
      left_ = std::max(passed_ + more_[std::size_t(n)], 0.0);
      pass_gates(n);
      pass_end(n);
    }
  }

 private:
  View1<const GateWater> gates_on(int n) const {
    const Segment& segment = sfr_.segment(n);
    const auto first_from = [this](int reach) {
      return std::lower_bound(gates_.begin(), gates_.end(), reach,
                              [](const GateWater& gate, int r) { return gate.reach < r; });
    };
    const auto begin = first_from(segment.first_reach);
    const auto end = first_from(segment.first_reach + segment.reaches);
    return {gates_.data() + (begin - gates_.begin()), {Range(int(end - begin))}};
  }
  bool is_canal(int n) const { return ::is_canal(canals_, n); }
  /// The first place of a segment further down. In a ring one link leads back, and ends here.
  std::size_t begin_of(int n) const {
    const std::size_t first = first_[std::size_t(n)];
    return first > places_.size() ? first : NOWHERE;
  }

  void arrive(double arriving) {
    double& loss = losses_[places_.size()];
    loss = arriving > 0 ? passed_ - arriving : std::max(loss, passed_);
    passed_ = arriving;
    left_ = rest_of(left_, loss);
  }
  void pass_gates(int n) {
    for (const GateWater& gate : gates_on(n)) {
      arrive(gate.arriving);
      passed_ -= gate.taken;
      if (!is_canal(n)) rivers_.begins_[gate.reach] = places_.size();
      places_.push_back({left_, places_.size() + 1});
      // What a canal gains on its way to farms serves them.
      if (is_canal(n) && gate.taken > 0) left_ = 0;
    }
  }
  void pass_end(int n) {
    const Segment& segment = sfr_.segment(n);
    double end = segment.SEGQOUT;
    for (const int d : sfr_.network.diversions(n)) end += sfr_.segment(d).DIVQ;
    arrive(end);
    for (const int d : sfr_.network.diversions(n)) pass_diversion(d);
    const int below = segment.input.SEGOUT;
    const bool flows_on = below > 0 && below <= sfr_.NSS;
    if (flows_on) more_[std::size_t(below)] += left_ - segment.SEGQOUT;
    places_.push_back({left_, flows_on ? begin_of(below) : NOWHERE});
  }
  void pass_diversion(int d) {
    const Segment& diversion = sfr_.segment(d);
    Place place;
    if (is_canal(d)) {
      rivers_.begins_[diversion.first_reach] = places_.size();
      if (is_canal(diversion.input.SEGSRC) && diversion.DIVQ > 0) left_ = 0;  // as at its gates
    } else {
      const int rule = diversion.input.IPRIOR;
      const auto asked = double(diversion.input.inflow);
      place.diverted = SGWF2SFR7DIVERT(rule, left_, asked);
      place.town = begin_of(d);
      place.share = rule == keep_minimum ? 1 : rule == fraction_of_flow ? std::min(asked, 1.0) : 0;
    }
    more_[std::size_t(d)] += place.diverted - diversion.DIVQ;
    place.left = left_ -= place.diverted;
    place.below = places_.size() + 1;
    places_.push_back(place);
  }

  const SFRDATA& sfr_;
  const std::vector<int>& canals_;
  const std::vector<GateWater>& gates_;
  std::vector<double>& losses_;
  RiverWater& rivers_;
  std::vector<Place>& places_;
  std::vector<std::size_t> first_;  ///< place of each segment
  std::vector<double> more_;        ///< than in the last pass: what enters each segment
  double passed_ = 0;               ///< what left the place above in the last pass
  double left_ = 0;                 ///< what does so without farms
};

RiverWater::RiverWater(const SFRDATA& sfr, const std::vector<int>& canals,
                       const std::vector<GateWater>& gates, std::vector<double>& losses) {
  Survey(sfr, canals, gates, losses, *this).run();
}

// --- Canal by canal ---

double RiverWater::most_for(int canal) const {
  std::vector<Place> trial = places_;
  return take_from(trial, begins_.at(canal), HUGE_VAL);
}

void RiverWater::take(int canal, double water) {
  const std::size_t begin = begins_.at(canal);
  take_from(places_, begin, water);
  places_[begin].has_right = true;
}

// Follows a drop that is gone. It is missing in the river, and where that is empty in the last
// canal without rights. Where nothing is left on its way, an older right would miss it, or the bed
// would have swallowed it.
double RiverWater::take_from(std::vector<Place>& places, std::size_t start, double most) {
  double taken = 0;
  std::vector<double> missing;  // part of the drop at each place
  while (taken < most) {
    missing.assign(places.size(), 0);
    missing[start] = 1;
    double drops = most - taken;
    const auto follow = [&](double flow, double part, std::size_t next) {
      if (part <= 0) return;
      drops = std::min(drops, flow / part);
      if (next != NOWHERE) missing[next] += part;
    };
    for (std::size_t p = start; p < places.size(); ++p) {
      const Place& place = places[p];
      if (missing[p] > 0 && place.left <= 0 && place.diverted <= 0) {
        if (p == start || place.has_right) return taken;
        missing[p] = 0;
      }
      const double town = missing[p] * place.lost_by_town();
      follow(place.left, missing[p] - town, place.below);
      follow(place.diverted, town, place.town);
    }
    for (std::size_t p = start; p < places.size(); ++p) {
      Place& place = places[p];
      const double town = missing[p] * place.lost_by_town();
      place.left = rest_of(place.left, drops * (missing[p] - town));
      place.diverted = rest_of(place.diverted, drops * town);
    }
    taken += drops;
  }
  return taken;
}

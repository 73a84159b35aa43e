#include "soil/kinematic_waves.hpp"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <limits>

namespace {

double flux_at_top(const Profile& profile) { return profile.empty() ? 0 : profile.back().flux; }

double top_of(const Profile& profile, std::size_t i) {
  return i + 1 < profile.size() ? profile[i + 1].depth : 0;
}

/// A front passes on what enters it from above and not below. Contents that differ by rounding only
/// may give it a tiny speed upwards.
void set_speed(Profile& profile, std::size_t i) {
  const Wave below = i > 0 ? profile[i - 1] : Wave{};
  Wave& wave = profile[i];
  const double step = wave.content - below.content;
  wave.speed = step == 0 ? 0 : std::max((wave.flux - below.flux) / step, 0.0);
}

void add_at_top(Profile& profile, double content, double flux) {
  profile.push_back({0, content, flux, 0});
  set_speed(profile, profile.size() - 1);
}

/// Makes a front above which the soil is drier a fan with equal steps of content.
void spread_front(Profile& profile, const Soil& soil, std::size_t i, int steps) {
  if (steps < 2) return;
  const double first = profile[i - 1].content, step = (first - profile[i].content) / steps;
  const Wave last = profile[i];
  profile.insert(profile.begin() + std::ptrdiff_t(i), std::size_t(steps - 1), last);
  for (int n = 1; n < steps; ++n, ++i) {
    profile[i].content = first - n * step;
    profile[i].flux = flux_of_content(soil, profile[i].content);
    set_speed(profile, i);
  }
  set_speed(profile, i);
}

/// Answers a new rate at the top: a rise makes one front, a fall a fan.
void follow_rate(Profile& profile, const Soil& soil, const WaveRules& rules, double rate) {
  const double change = rate - flux_at_top(profile);
  if (std::fabs(change) <= rules.tolerance_of(soil.conductivity)) return;
  add_at_top(profile, content_of_flux(soil, rate), rate);
  if (change < 0) spread_front(profile, soil, profile.size() - 1, rules.trailing_waves);
}

/// The first front that the next one above catches within `period`, which becomes the time until
/// then; the number of fronts if there is none.
std::size_t next_caught(const Profile& profile, double& period) {
  std::size_t caught = profile.size();
  for (std::size_t i = 0; i + 1 < profile.size(); ++i) {
    const double closing = profile[i + 1].speed - profile[i].speed;
    const double gap = profile[i].depth - profile[i + 1].depth;
    if (closing <= 0 || closing * period <= gap) continue;
    period = std::max(gap / closing, 0.0);
    caught = i;
  }
  return caught;
}

/// Takes out a front that the next one has caught. Where that leaves the same content on both sides
/// of the next one, it is none any more.
void drop_caught(Profile& profile, std::size_t caught) {
  const auto next = profile.erase(profile.begin() + std::ptrdiff_t(caught));
  if (next->content == (caught > 0 ? profile[caught - 1].content : 0))
    profile.erase(next);
  else
    set_speed(profile, caught);
}

/// Contents that differ by less than this part of the capacity are one to roots.
constexpr double ALIKE = 1E-5;
/// The part of their depth by which roots may miss the end of a wave.
constexpr double ROOT_FRINGE = 0.1;

/// Rain that has passed the roots within the period has fed them on its way. So they dry all the
/// soil through which it came, each piece by less. Counting it as a front in soil that they have
/// dried gives them what it brings, less what that soil passes on.
Roots follow_rain(const Profile& profile, const Soil& soil, const Roots& roots, double period) {
  const Wave& rain = profile.back();
  if (rain.content <= roots.content) return roots;
  const double speed =
      (rain.flux - flux_of_content(soil, roots.content)) / (rain.content - roots.content);
  const double depth = std::max(speed * period, roots.depth);
  return {roots.rate * roots.depth / depth, depth, roots.content};
}

/// The first wave that the roots reach. One that goes on far beneath them is parted there; what a
/// shorter one loses it loses evenly, or every day would add a wave.
std::size_t first_in_reach(Profile& profile, const Roots& roots) {
  std::size_t i = profile.size();
  while (i > 0 && top_of(profile, i - 1) < roots.depth) --i;
  if (i == profile.size() || profile[i].content <= roots.content) return i;
  if (profile[i].depth <= (1 + ROOT_FRINGE) * roots.depth) return i;
  profile.insert(profile.begin() + std::ptrdiff_t(i), profile[i]);
  profile[i + 1].depth = roots.depth;
  return i + 1;
}

/// Joins neighbours of almost the same content from a wave on. They keep their water.
void join_alike(Profile& profile, const Soil& soil, std::size_t first) {
  std::size_t last = first;
  for (std::size_t i = first + 1; i < profile.size(); ++i) {
    Wave &below = profile[last], &wave = profile[i];
    if (std::fabs(below.content - wave.content) > ALIKE * soil.capacity) {
      profile[++last] = wave;
      continue;
    }
    const double thickness = wave.depth - top_of(profile, i),
                 all = below.depth - top_of(profile, i);
    if (all > 0) below.content += (wave.content - below.content) * thickness / all;
  }
  profile.resize(last + 1);
}

}  // namespace

double flux_tolerance(int time_unit, int length_unit) {
  constexpr double DAYS[] = {1, 1.0 / 86400, 1.0 / 1440, 1.0 / 24, 1, 365};
  constexpr double METERS[] = {1, 1 / 0.3048, 1, 100};
  return 1E-7 * DAYS[time_unit] * METERS[length_unit];
}

double flux_of_content(const Soil& soil, double content) {
  return soil.conductivity * std::pow(content / soil.capacity, soil.exponent);
}

double content_of_flux(const Soil& soil, double flux) {
  return soil.capacity * std::pow(flux / soil.conductivity, 1 / soil.exponent);
}

void make_steady(Profile& profile, const Soil& soil, double flux, double water_table) {
  profile.clear();
  if (flux <= 0 || water_table <= 0) return;
  add_at_top(profile, content_of_flux(soil, flux), flux);
  profile.back().depth = water_table;
}

double move_waves(Profile& profile, const Soil& soil, const WaveRules& rules, double rate,
                  double period) {
  follow_rate(profile, soil, rules, rate);
  const double entered = flux_at_top(profile);
  while (period > 0) {
    double time = period;
    const std::size_t caught = next_caught(profile, time);
    for (Wave& wave : profile) wave.depth += wave.speed * time;
    if (caught == profile.size()) break;
    drop_caught(profile, caught);
    period -= time;
  }
  return entered;
}

double cut(Profile& profile, double water_table) {
  const double water = water_below(profile, water_table);
  std::size_t first = 0;
  while (first < profile.size() &&
         (top_of(profile, first) >= water_table || profile[first].content == 0))
    ++first;
  profile.erase(profile.begin(), profile.begin() + std::ptrdiff_t(first));
  if (profile.empty()) return water;
  profile.front().depth = std::min(profile.front().depth, water_table);
  set_speed(profile, 0);
  return water;
}

double take_up(Profile& profile, const Soil& soil, const WaveRules& rules, const Roots& plants,
               double period) {
  if (profile.empty()) return 0;
  const Roots roots = follow_rain(profile, soil, plants, period);
  std::size_t first = first_in_reach(profile, roots);
  double water = 0;
  for (std::size_t i = first; i < profile.size(); ++i) {
    Wave& wave = profile[i];
    const double top = top_of(profile, i), thickness = wave.depth - top;
    const double reached = wave.depth > roots.depth ? (roots.depth - top) / thickness : 1;
    const double left = std::max(wave.content - roots.rate * period * reached, roots.content);
    if (left >= wave.content) continue;
    water += (wave.content - left) * thickness;
    wave.content = left;
  }
  if (water == 0) return 0;
  if (first > 0) {
    const double fall = (profile[first - 1].content - profile[first].content) / soil.capacity;
    const double steps = std::ceil(rules.trailing_waves * (fall - ALIKE));
    spread_front(profile, soil, first--, int(steps));
  }
  join_alike(profile, soil, first);
  for (std::size_t i = first; i < profile.size(); ++i) {
    profile[i].flux = flux_of_content(soil, profile[i].content);
    set_speed(profile, i);
  }
  return water;
}

double water_above(const Profile& profile, double depth) {
  double water = 0;
  for (std::size_t i = profile.size(); i-- > 0 && top_of(profile, i) < depth;)
    water += profile[i].content * (std::min(profile[i].depth, depth) - top_of(profile, i));
  return water;
}

SoilLayer layer_at(const Profile& profile, double depth) {
  constexpr double ANY_DEPTH = std::numeric_limits<double>::max();
  if (profile.empty() || profile.front().depth < depth)
    return {profile.empty() ? 0 : profile.front().depth, ANY_DEPTH, 0, 0};
  double beneath = 0;
  for (std::size_t i = 0; i < profile.size(); ++i) {
    const double top = top_of(profile, i);
    if (top < depth) return {top, profile[i].depth, profile[i].content, beneath};
    beneath += profile[i].content * (profile[i].depth - top);
  }
  return {depth, depth, 0, beneath};
}

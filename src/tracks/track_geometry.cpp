/*
 * Works out a track's geometry from several driven laps. The median lap length fixes the stations,
 * each lap is resampled onto them, and the median place of the laps that agree is smoothed into a
 * centre line. Sideways offsets from that line, of the laps and of other cars, then give the
 * widths, while the laps alone give banking and confidence. Lines share the station index and so
 * must have equal lengths. Unknown values travel as NaN until the result turns them into empty
 * optionals or zeros.
 */
#include "tracks/track_geometry.h"

#include "base/numbers.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <unordered_map>

namespace tracks {
namespace {

using database::DistancePosition;
using database::WorldPoint;

// NaN spreads through arithmetic and fails comparisons, so an unknown place cannot pass for a real
// one. It does not equal itself either: test with is_known or std::isfinite, not with ==.
constexpr float nothing = std::numeric_limits<float>::quiet_NaN();
constexpr WorldPoint no_point{nothing, nothing, nothing};

using Line = std::vector<WorldPoint>;  // a place for each station, or no_point

bool is_known(const WorldPoint& p) { return std::isfinite(p.x) && std::isfinite(p.y) && std::isfinite(p.z); }

// ---- statistics ------------------------------------------------------------------------------------------

void keep_finite(std::vector<float>& values) {
    std::erase_if(values, [](float value) { return !std::isfinite(value); });
}

// The upper one of two middle values; NaN of none.
float median_of_finite(std::vector<float> values) {
    // Must come before nth_element, because NaN has no place in an order.
    keep_finite(values);
    if (values.empty()) return nothing;
    // For {1, 2, 3, 4} the index is 2 and the answer 3. No mean of the middle two is taken, so the
    // answer is a value that occurred.
    const auto middle = values.begin() + static_cast<std::ptrdiff_t>(values.size() / 2);
    std::ranges::nth_element(values, middle);
    return *middle;
}

float percentile_of_finite(std::vector<float> values, float percent) {
    keep_finite(values);
    if (values.empty()) return 0;
    const float last = static_cast<float>(values.size() - 1);
    // Takes the nearest rank without interpolating. At 99 percent, 3 values give index round(1.98)
    // = 2, the largest; 101 values give index 99, the second largest.
    const auto at = values.begin() + saturated<std::ptrdiff_t>(std::round(percent / 100 * last));
    std::ranges::nth_element(values, at);
    return *at;
}

// Drops what lies more than three median deviations from the median.
void reject_outliers_mad(std::vector<float>& values) {
    const float median = median_of_finite(values);
    std::vector<float> deviations(values.size());
    std::ranges::transform(values, deviations.begin(), [&](float value) { return std::abs(value - median); });
    const float deviation = median_of_finite(deviations);
    // If more than half of the values are almost equal, the deviation is near 0 and the rule would
    // drop all the others, so nothing is dropped. The negated test also leaves here on NaN, which
    // is what no values give.
    if (!(deviation >= 0.0001F)) return;
    // For {1, 2, 3, 4, 20} the median is 3 and the median deviation 1, so the limit is 3 and 20
    // goes. Being negated, the test drops NaN as well.
    std::erase_if(values, [&](float value) { return !(std::abs(value - median) <= 3 * deviation); });
}

// Divides by the number of values, so the caller must pass at least one; confidence_of asks only
// with two or more.
float standard_deviation(const std::vector<float>& values) {
    double sum = 0, squares = 0;
    for (const float value : values) sum += value;
    const double mean = sum / static_cast<double>(values.size());
    for (const float value : values) squares += (value - mean) * (value - mean);
    return static_cast<float>(std::sqrt(squares / static_cast<double>(values.size())));
}

// ---- laps on stations ------------------------------------------------------------------------------------

std::vector<DistancePosition> usable(const std::vector<DistancePosition>& lap) {
    std::vector<DistancePosition> samples;
    for (const DistancePosition& sample : lap)
        if (std::isfinite(sample.distance) && sample.distance >= 0
            && is_known({sample.x, sample.y, sample.z}))
            samples.push_back(sample);
    return samples;
}

float length_of(const std::vector<DistancePosition>& lap) {
    // fmax ignores a NaN beside a number, so the first real distance replaces this one. A lap
    // without any stays NaN, and the median leaves it out.
    float length = nothing;
    for (const DistancePosition& sample : lap)
        if (std::isfinite(sample.distance) && sample.distance >= 0)
            length = std::fmax(length, sample.distance);
    return length;
}

WorldPoint between(const DistancePosition& a, const DistancePosition& b, float distance) {
    // Metres. Across a longer gap a straight line could cut a corner, so the station stays
    // unknown.
    constexpr float longest_gap = 50;
    const float gap = b.distance - a.distance;
    if (gap > longest_gap) return no_point;
    // With samples at 100 and 110, a station at 104 gets t = 0.4. Two samples at nearly one
    // distance would divide by almost 0, so the first is taken.
    const float t = gap > 0.000001F ? (distance - a.distance) / gap : 0;
    return {std::lerp(a.x, b.x, t), std::lerp(a.y, b.y, t), std::lerp(a.z, b.z, t)};
}

// Stations lie `step` apart; the last one at the end of the lap.
struct Stations {
    float step = 0;
    float lap_length = 0;
    std::size_t count = 0;

    // The minimum pulls the last station back to the lap's end: 1003 m in steps of 5 make 202
    // stations, and the last lies at 1003, not 1005.
    [[nodiscard]] float at(std::size_t i) const { return std::min(static_cast<float>(i) * step, lap_length); }
};

Line resampled(const std::vector<DistancePosition>& lap, const Stations& stations) {
    constexpr std::size_t fewest_samples = 10;
    // Samples closer than same count as one; reach is how far a station may lie outside the
    // samples and still take the one at the end.
    constexpr float same = 0.001F, reach = 0.5F;  // metres
    Line line(stations.count, no_point);
    auto samples = usable(lap);
    if (samples.size() < fewest_samples) return line;
    // A lap longer than the median has its tail pressed onto the lap's end. The stable sort keeps
    // the order driven, so the earliest of these samples survives the removal of repeats.
    for (DistancePosition& sample : samples) sample.distance = std::min(sample.distance, stations.lap_length);
    std::ranges::stable_sort(samples, {}, &DistancePosition::distance);
    const auto is_repeated = [](const auto& a, const auto& b) { return b.distance - a.distance < same; };
    // Needs the sorted order, since unique looks only at neighbours. Afterwards distances rise
    // from sample to sample.
    samples.erase(std::unique(samples.begin(), samples.end(), is_repeated), samples.end());

    // Stations rise in distance too, so next never has to go back and the lap is read once.
    auto next = samples.begin();
    for (std::size_t i = 0; i < stations.count; ++i) {
        const float distance = stations.at(i);
        // A lap that began late or broke off leaves its missing stations at no_point instead of
        // stretching its end samples over them.
        if (distance < samples.front().distance - reach || distance > samples.back().distance + reach)
            continue;
        while (next != samples.end() && next->distance < distance) ++next;
        // Interpolating needs a sample on each side, so the cases without one, at the start and
        // past the end, are dealt with before between is called.
        if (next == samples.begin() || (next != samples.end() && next->distance - distance < same))
            line[i] = {next->x, next->y, next->z};
        else if (next == samples.end())
            line[i] = {samples.back().x, samples.back().y, samples.back().z};
        else
            line[i] = between(*(next - 1), *next, distance);
    }
    return line;
}

std::vector<Line> resampled_laps(const GeometryInput& input, const Stations& stations) {
    std::vector<Line> laps;
    for (const auto& lap : input.laps) {
        Line line = resampled(lap, stations);
        const auto known = static_cast<std::size_t>(std::ranges::count_if(line, is_known));
        // At least 70 percent of the stations must be known, reckoned in whole numbers: of 1000,
        // 700 are enough and 699 are not.
        if (known * 10 >= stations.count * 7) laps.push_back(std::move(line));
    }
    return laps;
}

// ---- the centre line -------------------------------------------------------------------------------------

struct Direction {
    float normal_x = nothing;
    float normal_z = nothing;
    float heading = nothing;
};

const WorldPoint& before(const Line& line, std::size_t i) {
    // The line is treated as closed, so the station before the first is the last. Adding the size
    // first keeps the unsigned index from running below 0.
    return line[(i + line.size() - 1) % line.size()];
}
const WorldPoint& after(const Line& line, std::size_t i) { return line[(i + 1) % line.size()]; }

std::vector<Direction> directions_of(const Line& line) {
    std::vector<Direction> directions(line.size());
    for (std::size_t i = 0; i < line.size(); ++i) {
        // The direction comes from the two neighbours, so a station whose own place is unknown can
        // still have one.
        const WorldPoint &from = before(line, i), &to = after(line, i);
        if (!is_known(from) || !is_known(to)) continue;
        const float dx = to.x - from.x, dz = to.z - from.z, length = std::hypot(dx, dz);
        directions[i].heading = std::atan2(dz, dx);
        // Without a distance between the neighbours there is no normal. It stays NaN, and so do
        // the offsets taken along it.
        if (length < 0.0001F) continue;
        // The direction turned by a quarter: driving along +x gives the normal (0, -1), so points
        // at smaller z have positive offsets.
        directions[i].normal_x = dz / length;
        directions[i].normal_z = -dx / length;
    }
    return directions;
}

// Metres from the centre line, along its normal; NaN when something is unknown.
float lateral_offset(const WorldPoint& point, const WorldPoint& centre, const Direction& direction) {
    if (!is_known(point) || !is_known(centre)) return nothing;
    // Height plays no part, though a point without a known height has been refused above.
    return (point.x - centre.x) * direction.normal_x + (point.z - centre.z) * direction.normal_z;
}

// Needs at least one lap, since the first gives the number of stations. Medians are taken of x, y
// and z apart, so a single stray lap among several does not drag the line along as it would a
// mean. A station that no lap knows stays unknown.
Line centre_of(const std::vector<const Line*>& laps) {
    Line centre;
    std::vector<float> x, y, z;
    for (std::size_t i = 0; i < laps.front()->size(); ++i) {
        x.clear();
        y.clear();
        z.clear();
        for (const Line* lap : laps) {
            x.push_back((*lap)[i].x);
            y.push_back((*lap)[i].y);
            z.push_back((*lap)[i].z);
        }
        centre.push_back({median_of_finite(x), median_of_finite(y), median_of_finite(z)});
    }
    return centre;
}

// Some laps were driven elsewhere: through the pit lane, across the grass.
bool keeps_to(const Line& lap, const Line& centre, const std::vector<Direction>& directions) {
    // Metres, as a mean over the whole lap, so a short excursion is forgiven: 100 m at 50 of 1000
    // stations averages 5 if the rest lies on the line.
    constexpr double farthest_mean = 12;
    double sum = 0;
    std::size_t count = 0;
    for (std::size_t i = 0; i < lap.size(); ++i) {
        const float offset = lateral_offset(lap[i], centre[i], directions[i]);
        if (!std::isfinite(offset)) continue;
        sum += std::abs(offset);
        ++count;
    }
    // A lap that shares no usable station with the centre is refused, which also avoids dividing
    // by 0.
    return count > 0 && sum / static_cast<double>(count) <= farthest_mean;
}

struct Consensus {
    // Points into the vector given to refined, which must outlive this and stay unchanged.
    std::vector<const Line*> laps;
    Line centre;
};

Consensus refined(const std::vector<Line>& all) {
    Consensus consensus;
    for (const Line& lap : all) consensus.laps.push_back(&lap);
    consensus.centre = centre_of(consensus.laps);
    for (int pass = 0; pass < 2; ++pass) {
        const auto directions = directions_of(consensus.centre);
        std::vector<const Line*> kept;
        // Each pass judges all laps again, so one refused against the first, rougher centre can
        // come back.
        for (const Line& lap : all)
            if (keeps_to(lap, consensus.centre, directions)) kept.push_back(&lap);
        // A single lap is no agreement, so the laps and centre of the step before stay.
        if (kept.size() < 2) break;
        consensus = {kept, centre_of(kept)};
    }
    return consensus;
}

float mean_of_finite(float a, float b, float c) {
    float sum = 0, count = 0;
    for (const float value : {a, b, c}) {
        if (!std::isfinite(value)) continue;
        sum += value;
        ++count;
    }
    // 10, NaN and 14 give 12, which fills a hole from its neighbours. If none is finite, b is not
    // either, and the place stays unknown.
    return count > 0 ? sum / count : b;
}

Line smoothed(Line line) {
    // Each pass carries known places one station further into a gap from both sides, so six can
    // close a gap of 12.
    for (int pass = 0; pass < 6; ++pass) {
        // Reading from a copy keeps the places already changed in this pass from feeding the next
        // ones, which would make the result depend on the direction of the loop.
        const Line rough = line;
        for (std::size_t i = 0; i < line.size(); ++i) {
            const WorldPoint &a = before(rough, i), &b = rough[i], &c = after(rough, i);
            line[i] = {mean_of_finite(a.x, b.x, c.x), mean_of_finite(a.y, b.y, c.y),
                       mean_of_finite(a.z, b.z, c.z)};
        }
    }
    return line;
}

// ---- other cars ------------------------------------------------------------------------------------------

// Finds the nearest station without looking at all of them: they lie in square cells.
class StationGrid {
public:
    explicit StationGrid(const Line& centre) : centre_(centre) {
        for (std::size_t i = 0; i < centre.size(); ++i)
            if (std::isfinite(centre[i].x) && std::isfinite(centre[i].z))
                cells_[key(cell(centre[i].x), cell(centre[i].z))].push_back(i);
    }

    [[nodiscard]] std::optional<std::size_t> nearest(const WorldPoint& point) const {
        std::optional<std::size_t> found;
        float shortest = cell_size;
        // A cell is as wide as the farthest distance that counts, so the point's own cell and its
        // eight neighbours hold every station in reach.
        for (std::int64_t x = cell(point.x) - 1; x <= cell(point.x) + 1; ++x)
            for (std::int64_t z = cell(point.z) - 1; z <= cell(point.z) + 1; ++z) {
                const auto stations = cells_.find(key(x, z));
                if (stations == cells_.end()) continue;
                for (const std::size_t i : stations->second) {
                    const float away = std::hypot(point.x - centre_[i].x, point.z - centre_[i].z);
                    // Of equally near stations the one found first stays. A station exactly at the
                    // limit still counts if there is no other.
                    if (away > shortest || (found && away == shortest)) continue;
                    shortest = away;
                    found = i;
                }
            }
        return found;
    }

private:
    static constexpr float cell_size = 25;  // metres; nothing farther away counts
    // floor, not a plain cast, puts -10 m in cell -1. A cast would give 0 and make the cell around
    // the origin twice as wide.
    static std::int64_t cell(float place) { return saturated<std::int32_t>(std::floor(place / cell_size)); }
    // x fills the upper half and z the lower. Cells fit in 32 bits, so two different ones do not
    // share a key.
    static std::int64_t key(std::int64_t x, std::int64_t z) { return x * (std::int64_t{1} << 32) + z; }

    // Only a reference, so the centre line must outlive the grid.
    const Line& centre_;
    std::unordered_map<std::int64_t, std::vector<std::size_t>> cells_;
};

// For each station how far to the side other cars drove.
std::vector<std::vector<float>> opponent_offsets(const GeometryInput& input, const Line& centre,
                                                 const std::vector<Direction>& directions) {
    constexpr float farthest = 16;
    std::vector<std::vector<float>> offsets(centre.size());
    if (!input.next_opponents) return offsets;
    const StationGrid grid(centre);
    // An empty batch ends the reading, so the source must not give one before it is done.
    for (auto points = input.next_opponents(); !points.empty(); points = input.next_opponents())
        for (const WorldPoint& point : points) {
            if (!std::isfinite(point.x) || !std::isfinite(point.z)) continue;
            const auto i = grid.nearest(point);
            if (!i) continue;
            const float offset = lateral_offset(point, centre[*i], directions[*i]);
            // The grid limits the distance in any direction, this only the one to the side. NaN
            // fails the comparison, so a point without a height or a station without a normal adds
            // nothing.
            if (std::abs(offset) <= farthest) offsets[*i].push_back(offset);
        }
    return offsets;
}

// ---- one station -----------------------------------------------------------------------------------------

struct Passes {
    // Entries at the same index belong to the same lap; banking_of pairs them, so both must be
    // filled or skipped together.
    std::vector<float> offsets, heights;  // of each lap at the station
};

Passes passes_at(std::size_t i, const Consensus& consensus, const WorldPoint& centre,
                 const Direction& direction) {
    Passes passes;
    for (const Line* lap : consensus.laps) {
        const float offset = lateral_offset((*lap)[i], centre, direction);
        if (!std::isfinite(offset)) continue;
        passes.offsets.push_back(offset);
        passes.heights.push_back((*lap)[i].y);
    }
    return passes;
}

// The slope of the height against the offset.
float banking_of(const Passes& passes) {
    const auto count = static_cast<double>(passes.offsets.size());
    // Two points always lie on some line, so they would give a slope even when it is mere noise.
    if (count < 3) return 0;
    double mean_offset = 0, mean_height = 0, together = 0, squares = 0;
    for (std::size_t i = 0; i < passes.offsets.size(); ++i) {
        mean_offset += passes.offsets[i] / count;
        mean_height += passes.heights[i] / count;
    }
    // Least squares: offsets -1, 0, 1 with heights 0, 0.1, 0.2 give 0.2 / 2 = 0.1, a rise of 10 cm
    // for each metre to the positive side.
    for (std::size_t i = 0; i < passes.offsets.size(); ++i) {
        const double offset = passes.offsets[i] - mean_offset;
        together += offset * (passes.heights[i] - mean_height);
        squares += offset * offset;
    }
    // If all laps passed at the same offset, there is no width to measure a slope over.
    return squares > 0.000001 ? static_cast<float>(together / squares) : 0;
}

float confidence_of(std::size_t laps, const std::vector<float>& offsets, std::uint32_t full_confidence_laps) {
    if (laps == 0) return 0;
    // The divisor is at least 1, so spread can only lower the result. With 5 of 10 laps and a
    // deviation of 2 m it is 2, and the confidence 0.5 / 2 = 0.25.
    const float spread = offsets.size() < 2 ? 1 : 0.5F * standard_deviation(offsets) + 1;
    // The maximum keeps a setting of 0 from dividing by 0.
    const float share = static_cast<float>(laps) / static_cast<float>(std::max(full_confidence_laps, 1U));
    return std::min(std::min(share, 1.F) / spread, 1.F);
}

// Unlike everything else it does not wrap around at the ends.
float curvature_at(const Line& line, std::size_t i) {
    if (i == 0 || i + 1 == line.size()) return 0;
    if (!is_known(line[i - 1]) || !is_known(line[i]) || !is_known(line[i + 1])) return 0;
    const float ax = line[i].x - line[i - 1].x, az = line[i].z - line[i - 1].z;
    const float bx = line[i + 1].x - line[i].x, bz = line[i + 1].z - line[i].z;
    const float a = std::hypot(ax, az), b = std::hypot(bx, bz);
    if (a < 0.001F || b < 0.001F) return 0;
    // The angle between the two legs, divided by their mean length: 0.1 rad between legs of 5 m
    // gives 0.02 per metre. Its sign is dropped, so left and right bends look alike.
    return std::abs(std::atan2(ax * bz - az * bx, ax * bx + az * bz)) / ((a + b) / 2);
}

std::optional<float> if_known(float value) {
    return std::isfinite(value) ? std::optional(value) : std::nullopt;
}

}

std::optional<database::TrackGeometry> build_track_geometry(const GeometryInput& input) {
    constexpr float shortest_track = 100;
    // A NaN step would slip past the comparison with 0, hence the test before it.
    if (!std::isfinite(input.step_m) || input.step_m <= 0 || input.laps.size() < 2) return std::nullopt;
    std::vector<float> lengths;
    for (const auto& lap : input.laps) lengths.push_back(length_of(lap));
    // The median keeps one lap that was cut short from setting the length for all.
    const float lap_length = median_of_finite(std::move(lengths));
    // Written as a negation so that NaN, when no lap had a usable distance, also ends here.
    if (!(lap_length > shortest_track)) return std::nullopt;
    const Stations stations{.step = input.step_m,
                            .lap_length = lap_length,
                            .count = saturated<std::size_t>(std::ceil(lap_length / input.step_m)) + 1};
    if (stations.count <= 2) return std::nullopt;
    const std::vector<Line> laps = resampled_laps(input, stations);
    // Counted again, because resampling leaves out laps with too many holes.
    if (laps.size() < 2) return std::nullopt;

    const Consensus consensus = refined(laps);
    const Line centre = smoothed(consensus.centre);
    // Taken anew from the smoothed line, since the offsets below are measured from that one and
    // not from the consensus.
    const auto directions = directions_of(centre);
    const auto others = opponent_offsets(input, centre, directions);

    database::TrackGeometry geometry{.track = input.track,
                                     .game = input.game,
                                     .version = 2,
                                     .lap_count = static_cast<std::uint32_t>(consensus.laps.size()),
                                     .track_length = lap_length,
                                     .step_m = input.step_m};
    for (std::size_t i = 0; i < stations.count; ++i) {
        const Passes passes = passes_at(i, consensus, centre[i], directions[i]);
        // A copy, because banking and the sample count still need the passes with their outliers.
        std::vector<float> offsets = passes.offsets;
        reject_outliers_mad(offsets);
        // Must come before the opponents are added: they help to show how wide the track is, but
        // not how well the laps agree.
        const float confidence = confidence_of(passes.offsets.size(), offsets, input.full_confidence_laps);
        std::vector<float> opponents = others[i];
        // Cleaned against their own median, so that many opponents on another line do not make the
        // laps look like outliers, or the reverse.
        reject_outliers_mad(opponents);
        offsets.insert(offsets.end(), opponents.begin(), opponents.end());
        // Fewer than three offsets leave both widths at 0. Otherwise percentiles of -4 and 5
        // become 4 to the left and 5 to the right; the left is the negative side, hence the minus.
        const bool is_wide = offsets.size() >= 3;
        geometry.stations.push_back({.s = static_cast<float>(i) * input.step_m,
                                     .cx = if_known(centre[i].x),
                                     .cy = if_known(centre[i].y),
                                     .cz = if_known(centre[i].z),
                                     .half_width_l = is_wide ? -percentile_of_finite(offsets, 1) : 0,
                                     .half_width_r = is_wide ? percentile_of_finite(offsets, 99) : 0,
                                     .heading = if_known(directions[i].heading),
                                     .curvature = curvature_at(centre, i),
                                     .banking = banking_of(passes),
                                     .elevation = if_known(centre[i].y),
                                     .sample_count = static_cast<std::uint32_t>(passes.offsets.size()),
                                     .confidence = confidence});
    }
    return geometry;
}

}

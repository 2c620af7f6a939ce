#include "driving/corners/detection.h"

#include "base/log.h"
#include "base/numbers.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>

namespace driving {

using telemetry::TelemetryData;

namespace {

constexpr float usual_rate = 10.1F;  // frames a second that are recorded

struct Range {
    std::size_t first, last;  // both belong to it
    [[nodiscard]] bool overlaps(const Range& other) const {
        return first <= other.last && other.first <= last;
    }
};
struct Turn : Range {
    float sign;  // of the lateral acceleration
};
struct Corner : Range {
    std::size_t apex;
};

float frames_per_second(std::span<const TelemetryData> lap) {
    std::vector<double> steps;
    for (std::size_t i = 1; i < lap.size(); ++i)
        if (const double step = lap[i].timestamp - lap[i - 1].timestamp; step > 0) steps.push_back(step);
    if (steps.size() <= 2) return usual_rate;
    const auto middle = steps.begin() + std::ssize(steps) / 2;
    std::ranges::nth_element(steps, middle);
    return static_cast<float>(1 / *middle);
}

// One lap with what is derived from it. The steps stand in the order in which they run.
class Detector {
public:
    explicit Detector(std::span<const TelemetryData> lap) : lap_(lap), rate_(frames_per_second(lap)) {
        smooth_acceleration();
        find_turns();
    }

    std::vector<Corner> run() {
        std::vector<Corner> corners = corners_by_speed();
        add_fast_corners(corners);
        std::ranges::sort(corners, {}, &Corner::first);
        log_info("Corner detection: {} samples at {:.1f} Hz, {} candidate corners", lap_.size(), rate_,
                 corners.size());
        if (corners.size() > 1) corners = split(merge(corners));
        const auto dropped =
            std::erase_if(corners, [&](const Corner& corner) { return !is_plausible(corner); });
        if (dropped != 0)
            log_info("Corner filter: kept {}/{} corners", corners.size(), corners.size() + dropped);
        for (Corner& corner : corners) refine_apex(corner);
        return corners;
    }

private:
    // Over a third of a second, so that a bump is no corner.
    void smooth_acceleration() {
        const auto half = static_cast<std::size_t>(std::lround(rate_ * 0.3F)) / 2;
        for (std::size_t i = 0; i < lap_.size(); ++i) {
            const std::size_t first = i - std::min(i, half), last = std::min(i + half, lap_.size() - 1);
            float sum = 0;
            for (std::size_t k = first; k <= last; ++k) sum += lap_[k].g_lat;
            g_.push_back(sum / static_cast<float>(last - first + 1));
        }
    }

    void find_turns() {
        constexpr float turning = 0.5F, least_heading = 20;
        for (std::size_t i = 0; i < g_.size(); ++i) {
            if (std::fabs(g_[i]) <= turning) continue;
            Turn turn{{i, i}, g_[i] > 0 ? 1.0F : -1.0F};
            while (i + 1 < g_.size() && g_[i + 1] * turn.sign > turning) ++i;
            turn.last = i;
            if (heading(turn) >= least_heading) turns_.push_back(turn);
        }
    }

    // By how many degrees the car changes its direction.
    [[nodiscard]] double heading(const Range& range) const {
        double radians = 0;
        for (std::size_t i = range.first; i <= range.last && i + 1 < lap_.size(); ++i)
            radians += (lap_[i + 1].timestamp - lap_[i].timestamp) * std::fabs(g_[i]) * 9.81
                       / (std::max(lap_[i].speed, 10.0F) / 3.6);
        return radians * 57.2958;
    }

    // ---- where the car slowed down ------------------------------------------------------------------------

    struct Valley {
        std::size_t peak, bottom;
    };
    [[nodiscard]] std::vector<Valley> valleys() const {
        constexpr float depth = 20;  // km/h
        std::vector<Valley> valleys;
        std::size_t peak = 0;
        std::optional<std::size_t> bottom;
        for (std::size_t i = 0; i < lap_.size(); ++i) {
            const float speed = lap_[i].speed;
            if (!bottom) {
                if (speed > lap_[peak].speed) peak = i;
                if (speed < lap_[peak].speed - depth) bottom = i;
            } else if (speed < lap_[*bottom].speed) {
                bottom = i;
            } else if (speed > lap_[*bottom].speed + depth) {
                valleys.push_back({peak, *bottom});
                bottom.reset();
                peak = i;
            }
        }
        if (bottom) valleys.push_back({peak, *bottom});
        return valleys;
    }

    [[nodiscard]] std::vector<Corner> corners_by_speed() const {
        std::vector<Corner> corners;
        const std::vector<Valley> slow = valleys();
        for (std::size_t i = 0; i < slow.size(); ++i) {
            const auto [peak, bottom] = slow[i];
            const std::size_t end = i + 1 < slow.size() ? slow[i + 1].peak : lap_.size() - 1;
            Corner corner = corner_of(peak, bottom, end);
            trim_to_its_turn(corner);
            if (corner.last < bottom) corner.apex = slowest(corner);
            corners.push_back(corner);
        }
        return corners;
    }

    // From where half of the speed is lost to where half of it is won back.
    [[nodiscard]] Corner corner_of(std::size_t peak, std::size_t bottom, std::size_t end) const {
        const float low = lap_[bottom].speed;
        float high = low;
        for (std::size_t i = bottom; i <= end; ++i) high = std::max(high, lap_[i].speed);
        const float entry_speed = (low + lap_[peak].speed) / 2, exit_speed = (low + high) / 2;
        Corner corner{{bottom, bottom}, bottom};
        while (corner.first > 0 && lap_[corner.first - 1].speed < entry_speed) --corner.first;
        while (corner.last + 1 < lap_.size() && lap_[corner.last + 1].speed < exit_speed) ++corner.last;
        return corner;
    }

    // The beginning of the next turn, the other way round, is no part of the corner.
    void trim_to_its_turn(Corner& corner) const {
        constexpr double own_turn = 16;  // degrees
        for (;;) {
            const std::vector<Turn> turns = turns_of(corner);
            if (turns.size() < 2) return;
            const Turn &before = turns[turns.size() - 2], &last = turns.back();
            const Range inside{std::max(corner.first, last.first), std::min(corner.last, last.last)};
            if (before.sign == last.sign || heading(inside) >= own_turn) return;
            const std::size_t change = change_of_side(before, last);
            if (change <= corner.first || change > corner.last) return;
            corner.last = change - 1;
        }
    }

    [[nodiscard]] std::vector<Turn> turns_of(const Range& range) const {
        std::vector<Turn> turns;
        std::ranges::copy_if(turns_, std::back_inserter(turns),
                             [&](const Turn& turn) { return turn.overlaps(range); });
        return turns;
    }

    [[nodiscard]] std::size_t change_of_side(const Turn& before, const Turn& next) const {
        std::size_t i = before.last + 1;
        while (i < next.first && g_[i] * next.sign <= 0) ++i;
        return std::max(i, before.last + 1);
    }

    [[nodiscard]] std::size_t slowest(const Range& range) const {
        std::size_t slowest = range.first;
        for (std::size_t i = range.first; i <= range.last; ++i)
            if (lap_[i].speed < lap_[slowest].speed) slowest = i;
        return slowest;
    }

    // ---- ... and where it did not -------------------------------------------------------------------------

    void add_fast_corners(std::vector<Corner>& corners) const {
        constexpr float hard = 1.0F, very_hard = 1.5F;
        const std::vector<Corner> slow = corners;
        for (std::size_t i = 0; i < g_.size(); ++i) {
            if (std::fabs(g_[i]) < hard) continue;
            Range run{i, i};
            while (i + 1 < g_.size() && std::fabs(g_[i + 1]) >= hard) ++i;
            run.last = i;
            std::size_t strong = 0;
            for (std::size_t k = run.first; k <= run.last; ++k) strong += std::fabs(g_[k]) >= very_hard;
            const bool is_known =
                std::ranges::any_of(slow, [&](const Corner& corner) { return corner.overlaps(run); });
            if (static_cast<float>(strong) >= std::floor(rate_) && !is_known)
                corners.push_back({run, slowest(run)});
        }
    }

    // ---- tidying up ---------------------------------------------------------------------------------------

    [[nodiscard]] std::vector<Corner> merge(const std::vector<Corner>& corners) const {
        constexpr double apart = 0.5;  // s
        std::vector<Corner> merged;
        for (const Corner& corner : corners) {
            if (merged.empty()
                || lap_[corner.first].timestamp - lap_[merged.back().last].timestamp >= apart) {
                merged.push_back(corner);
                continue;
            }
            Corner& last = merged.back();
            last.last = std::max(last.last, corner.last);
            if (lap_[corner.apex].speed < lap_[last.apex].speed) last.apex = corner.apex;
        }
        return merged;
    }

    // A corner that turns both ways is as many corners.
    [[nodiscard]] std::vector<Corner> split(const std::vector<Corner>& corners) const {
        std::vector<Corner> pieces;
        for (const Corner& corner : corners) {
            const std::vector<Turn> turns = turns_of(corner);
            Range piece = corner;
            for (std::size_t i = 1; i < turns.size(); ++i) {
                if (turns[i - 1].sign == turns[i].sign) continue;
                const std::size_t change = change_of_side(turns[i - 1], turns[i]);
                if (change <= piece.first || change > corner.last) continue;
                pieces.push_back({{piece.first, change - 1}, slowest({piece.first, change - 1})});
                piece.first = change;
            }
            const bool is_whole = piece.first == corner.first;
            pieces.push_back({piece, is_whole ? corner.apex : slowest(piece)});
        }
        return pieces;
    }

    // Some games give the angle of the wheels in radians, others that of the steering wheel in degrees.
    [[nodiscard]] bool is_plausible(const Corner& corner) const {
        const double duration = lap_[corner.last].timestamp - lap_[corner.first].timestamp;
        float steering = 0;
        for (std::size_t i = corner.first; i <= corner.last; ++i)
            steering = std::max(steering, std::fabs(lap_[i].steer_angle));
        const bool short_enough = duration <= 30,
                   steered = (steering > 0.05F && steering <= 2) || steering > 5;
        if (!short_enough || !steered)
            log_info("Filtering corner {}: duration={:.1f}s (ok={}), steering={:.3f} (ok={})", corner.first,
                     duration, short_enough, steering, steered);
        return short_enough && steered;
    }

    // The middle of where the car both turns hard and is slow.
    void refine_apex(Corner& corner) const {
        float hardest = 0;
        for (std::size_t i = corner.first; i <= corner.last; ++i)
            hardest = std::max(hardest, std::fabs(g_[i]));
        std::vector<std::size_t> turning;
        for (std::size_t i = corner.first; i <= corner.last; ++i)
            if (std::fabs(g_[i]) >= hardest / 2) turning.push_back(i);
        const auto speed = [&](std::size_t i) { return lap_[i].speed; };
        const float limit = speed(std::ranges::min(turning, {}, speed)) + 4;
        std::erase_if(turning, [&](std::size_t i) { return speed(i) > limit; });
        const std::size_t sum = std::accumulate(turning.begin(), turning.end(), std::size_t{0});
        corner.apex = (2 * sum + turning.size()) / (2 * turning.size());
    }

    std::span<const TelemetryData> lap_;
    float rate_;
    std::vector<float> g_;  // lateral acceleration, smoothed
    std::vector<Turn> turns_;
};

bool steers_right(std::span<const TelemetryData> frames) {
    double sum = 0;
    for (const TelemetryData& frame : frames) sum += frame.steer_angle;
    return sum >= 0;
}

std::uint32_t metres(const TelemetryData& frame) {
    return saturated<std::uint32_t>(std::round(frame.distance));
}

names::CornerDefinition definition_of(std::span<const TelemetryData> lap, const Corner& corner,
                                      std::size_t previous_end) {
    const TelemetryData &entry = lap[corner.first], &apex = lap[corner.apex];
    float peak_speed = 0;
    for (std::size_t i = previous_end; i <= corner.first; ++i)
        peak_speed = std::max(peak_speed, lap[i].speed);
    return {.distance_entry = metres(entry),
            .distance_apex = metres(apex),
            .distance_exit = metres(lap[corner.last]),
            .typical_entry_speed = entry.speed,
            .typical_apex_speed = apex.speed,
            .corner_type = apex.speed < 80    ? names::CornerType::slow
                           : apex.speed < 130 ? names::CornerType::medium
                                              : names::CornerType::fast,
            .direction = steers_right(lap.subspan(corner.first, corner.last - corner.first + 1))
                             ? names::CornerDirection::right
                             : names::CornerDirection::left,
            .gear_at_apex = saturated<std::uint8_t>(static_cast<float>(apex.gear)),
            .peak_speed = peak_speed};
}

}

std::span<const TelemetryData> in_one_turn(std::span<const TelemetryData> lap) {
    if (lap.empty()) return lap;
    const float length = std::ranges::max(lap, {}, &TelemetryData::distance).distance;
    const auto turn = std::ranges::adjacent_find(lap, [&](const TelemetryData& a, const TelemetryData& b) {
        return a.distance - b.distance > length / 2;
    });
    if (turn == lap.end()) return lap;
    const auto until_turn = static_cast<std::size_t>(turn - lap.begin()) + 1;
    return until_turn < lap.size() / 2 ? lap.subspan(until_turn) : lap.first(until_turn);
}

std::vector<names::CornerDefinition> detect_corners(std::span<const TelemetryData> lap) {
    std::vector<names::CornerDefinition> corners;
    if (lap.empty()) {
        log_info("Corner detection: Empty telemetry data");
        return corners;
    }
    std::size_t previous_end = 0;
    for (const Corner& corner : Detector(lap).run()) {
        corners.push_back(definition_of(lap, corner, previous_end));
        corners.back().corner_number = saturated<std::uint8_t>(static_cast<double>(corners.size()));
        corners.back().corner_name = fmt::format("Turn {}", corners.size());
        previous_end = corner.last;
    }
    return corners;
}

std::optional<names::CornerDirection> steered_direction(std::span<const TelemetryData> lap,
                                                        const names::CornerDefinition& corner) {
    const auto is_before = [&](const TelemetryData& frame) {
        return frame.distance < static_cast<float>(corner.distance_entry);
    };
    const auto is_within = [&](const TelemetryData& frame) {
        return frame.distance <= static_cast<float>(corner.distance_exit);
    };
    const auto first = std::ranges::find_if_not(lap, is_before);
    const auto end = std::find_if_not(first, lap.end(), is_within);
    if (end - first <= 3) return std::nullopt;
    return steers_right({first, end}) ? names::CornerDirection::right : names::CornerDirection::left;
}

}

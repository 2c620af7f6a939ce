/*
 * Compares a finished sector with the driver's best time for it and makes at most one line of
 * that. observe() has to see a tick before judge() does, as it settles whether the sector counts,
 * whether traffic or a hindrance spoiled it and which best stood before it. judge() needs a tick
 * with a sector; it speaks at once, or keeps the last sector's line until lap_done(), which also
 * replaces the measured time by the stored one. publish() shows the latest times beside those they
 * had to beat.
 */
#include "driving/analyses/laps/sector_comparison.h"

#include "base/log.h"
#include "base/numbers.h"
#include "base/texts.h"
#include "driving/analyses/phrases.h"
#include "driving/driving_snapshot.h"
#include "driving/laps/lap_result.h"
#include "driving/laps/sector_clock.h"
#include "driving/reference/references.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace driving {

using coaching::CoachingMessage;
using coaching::Priority;

namespace {

constexpr std::size_t repeated = 3;  // losses in a row that are worth a word of their own

// From which difference on the driver wants to hear of it, in seconds
double threshold_of(coaching::Tier tier) {
    return tier == coaching::Tier::conservative ? 1.0 : tier == coaching::Tier::balanced ? 0.3 : 0.1;
}

std::optional<double> sector_of(const std::optional<database::PersonalBest>& lap, std::size_t sector) {
    if (!lap) return std::nullopt;
    return std::array{lap->best_sector_1, lap->best_sector_2, lap->best_sector_3}[sector];
}

// Times that a mistake or an out lap explains better than the driver's pace
bool is_odd(std::size_t index, double time, double best) {
    // The cap is 8% of the best but at least 5 s: a best of 30 s allows a loss of 5 s, one of 100
    // s allows 8 s. The rule of twice the best decides by itself only for bests under 5 s, where 4
    // s against 8.5 s is still within the cap.
    const double loss = time - best, most = std::max(0.08 * best, 5.0);
    if (time > 2 * best)
        log_info(
            "[SECTOR] Suppressing outlap sector feedback (Sector {} time {:.1f}s vs PB {:.1f}s, more than 2x "
            "slower)",
            index + 1, time, best);
    else if (loss > most)
        log_info(
            "[SECTOR] Suppressing feedback for S{}: {:.1f}s loss exceeds {:.1f}s cap (likely "
            "damage/incident)",
            index, loss, most);
    else if (loss < -5)
        log_info(
            "[SECTOR] Suppressing feedback for S{}: {:.1f}s gain exceeds 5s cap (PB likely from "
            "out-lap/invalid reference)",
            index, -loss);
    else
        return false;
    return true;
}

// The three sizes of loss share one kind and so one fingerprint, while their keys differ.
struct Verdict {
    std::string_view key, reason, kind;
    Priority priority;
};
// The bounds belong to different sides: a loss of exactly 1 s is big, one of exactly 0.3 s is
// still small.
Verdict verdict_on(double loss) {
    if (loss < 0) return {"sector.faster", "reason.sector.faster", "sector.faster", Priority::low};
    if (loss >= 1) return {"sector.slower_big", "reason.sector.large_loss", "sector.slow", Priority::high};
    if (loss > 0.3)
        return {"sector.slower_med", "reason.sector.mid_corner_speed", "sector.slow", Priority::medium};
    return {"sector.slower_small", "reason.sector.small_delta", "sector.slow", Priority::low};
}

}

struct SectorComparison::Sector {
    std::size_t index;
    double time;       // s
    std::string name;  // "sector one"

    // Lines of one kind are the same to the queue, whatever their exact words.
    [[nodiscard]] CoachingMessage line(const std::string& key, Priority priority,
                                       std::string_view kind = {}) const {
        // Without a kind the key takes its place. Index 1 with kind "sector.slow" gives
        // "sector.slow:S2", whichever size of loss it was.
        return {.key = key,
                .values = {{"sector", name}},
                .priority = priority,
                .expiry_s = 4,
                .category = fmt::format("sector_feedback:S{}", index + 1),
                .fingerprint =
                    coaching::fingerprint(fmt::format("{}:S{}", kind.empty() ? key : kind, index + 1))};
    }
};

// Three seconds without a break, because observe() starts anew after any tick that is not held up.
bool SectorComparison::is_held_up(const Tick& tick) const {
    return held_up_since_ && seconds_between(*held_up_since_, tick.at) >= 3;
}

void SectorComparison::observe(const Tick& tick) {
    if (!tick.held_up)
        held_up_since_.reset();
    else if (!held_up_since_)
        held_up_since_ = tick.at;

    // Gathers over the whole sector. The value is copied before the reset, so that the sector that
    // ends now is still judged by it; if the session stays neutralized, the next tick sets it
    // again for the new sector.
    is_neutralized_ |= tick.frame.session.is_neutralized();
    const bool was_neutralized = is_neutralized_;
    if (tick.sector) is_neutralized_ = false;
    is_hindered_ |= tick.hindrance != Hindrance::none;
    if (tick.sector) was_hindered_ = std::exchange(is_hindered_, false);
    // With the last one, the frame is the next lap's already.
    const bool ends_lap = tick.sector && tick.sector->index + 1 == std::ssize(last_);
    // The road does not change as fast as the weather: such a lap is like no other.
    const bool has_weather_turned = lap_began_wet_.value_or(tick.wet) != tick.wet;
    // A streak of losses must not go on from the dry into the wet or back.
    if (has_weather_turned) losses_ = {};
    // Comes after the comparison above, which needs the weather at the start of the lap that is
    // ending, not that of the next.
    if (!lap_began_wet_ || ends_lap) lap_began_wet_ = tick.wet;
    // At the end of a lap the frame's validity is that of the new lap, so the flag gathered on
    // earlier ticks decides. This must run before the next line changes that flag.
    if (tick.sector) counts_ = !has_weather_turned && (ends_lap ? !is_lap_lost_ : tick.frame.is_valid_lap);
    // Once lost, the lap stays lost until a sector ends; then the current frame alone decides.
    is_lap_lost_ = !tick.frame.is_valid_lap || (is_lap_lost_ && !tick.sector);

    // In a race it is driven as fast as any: its times are shown, and compared with none.
    const bool is_out_lap = tick.phase == telemetry::LapPhase::OutLap, is_race = tick.frame.session.is_race();
    if (is_out_lap && !is_race) last_ = {};  // nor are those of the lap before it his now
    // The out lap's last sector may be told when the flying lap has begun.
    is_of_out_lap_ = is_out_lap || (comes_from_out_lap_ && ends_lap);
    // Set after is_of_out_lap_ has read the old value. Otherwise the end of the out lap's last
    // sector would wipe out the trace of where it came from.
    if (is_out_lap || tick.sector) comes_from_out_lap_ = is_out_lap;
    if (!tick.sector || !tick.sector->has_time() || tick.sector->index >= std::ssize(last_)
        || (is_of_out_lap_ && !is_race))
        return;
    const auto index = static_cast<std::size_t>(tick.sector->index);
    const double time = tick.sector->time_ms / 1000.0;
    // The flag for wet is the index: 0 is dry, 1 is wet.
    auto& best = bests_[tick.wet][index];
    last_[index] = time;
    // Taken before this time can become the best, so publish() does not show a sector against
    // itself. The faster of the stored and the session's best wins.
    to_beat_[index] = sector_of(tick.references.best, index);
    if (best && (!to_beat_[index] || *best < *to_beat_[index])) to_beat_[index] = best;
    // In a race an out lap's sector gets this far: its time is shown, but it never becomes a best
    // of the session.
    if (is_of_out_lap_) return;
    in_traffic_[index] = is_held_up(tick);
    told_slow_[index] = false;
    // Has to be copied before the best is overwritten below; reference() would otherwise compare a
    // new best with itself and find no gain.
    best_before_ = best;
    // An equal time does not replace the best. A neutralized sector may not be the first best, but
    // it may beat one that exists.
    if (!counts_ || (best ? *best <= time : was_neutralized)) return;
    best = time;
    log_info("[SECTOR] Session best S{}: {:.3f}s", tick.sector->index + 1, time);
}

// Nothing is counted here: the counting travels with the line as a callback. It holds copies of
// the index, category and key, because the line is moved away and the sector is a local of the
// caller.
Remark SectorComparison::told_slow(CoachingMessage line, const Sector& sector) {
    const auto told = [index = sector.index,
                       said = std::pair(line.category, line.key)](SectorComparison& self) {
        // Stays false for the last sector: index 2 gives 3 < 3.
        self.told_slow_[index] = index + 1 < sectors;
        ++self.times_told_slow_[said];
    };
    return {std::move(line), told};
}

// His best may have been luck: then each lap has the same to say.
bool SectorComparison::is_worn_out(const CoachingMessage& line) const {
    // Counted by sector and key, so three small losses in sector one leave a big one there, or a
    // small one in sector two, still to be told. Gains are not counted and do not wear out.
    constexpr int enough = 3;
    const auto told = times_told_slow_.find({line.category, line.key});
    return told != times_told_slow_.end() && told->second >= enough;
}

std::optional<double> SectorComparison::reference(const Tick& tick, const Sector& sector) const {
    const auto overall = sector_of(tick.references.best, sector.index);
    const auto of_type = sector_of(tick.references.best_of_type, sector.index);
    // With a session type other than 0 the best of that type counts, even if there is none;
    // otherwise the overall best does, and the other stands in for it.
    const bool goes_by_type = tick.frame.session.session_type.value_or(0) != 0;
    auto best = goes_by_type || !overall ? of_type : overall;
    // Beating the best of the type is no feat if the overall best is faster. With 31.0 for the
    // type, 30.0 overall and 30.5 driven, the driver hears of a loss of 0.5 s, not of a gain.
    if (best && sector.time < *best && overall) best = overall;
    // The session's best before this sector takes over if it is faster or if there is no other.
    if (best_before_ && (!best || *best_before_ < *best)) best = best_before_;
    if (!best || (*best > 0 && *best <= 300)) return best;
    log_info("[SECTOR] Invalid PB sector time: {:.1f}s for {}, treating as no PB (must be >0 and <=300s)",
             *best, sector.name);
    return std::nullopt;
}

// Gathers losses that follow each other and differ by less than 1 s; a smaller loss or a gain ends
// the streak, a very different loss starts a new one. 1.2, 1.5 and 1.9 make three, so the third
// returns true. A fourth makes the size 4 and returns false, so a streak is reported once.
bool SectorComparison::repeats_loss(std::size_t sector, double loss, double threshold) {
    std::vector<double>& losses = losses_[sector];
    const auto is_other = [&](double earlier) { return std::fabs(earlier - loss) >= 1; };
    if (!(loss > threshold) || std::ranges::any_of(losses, is_other)) losses.clear();
    if (loss > threshold) losses.push_back(loss);
    return losses.size() == repeated;
}

void SectorComparison::judge(const Tick& tick, Lines& lines) {
    constexpr double just_now = 5;  // s
    const bool ends_lap = tick.sector->index + 1 == std::ssize(last_);
    // The line of the last sector waits for lap_done(), unless that has come within the last 5 s;
    // then there is nothing to wait for.
    const bool waits = ends_lap && !(lap_done_at_ && seconds_between(*lap_done_at_, tick.at) < just_now);
    Line line = judge_sector(tick);
    if (line && is_worn_out(line->line)) line.reset();
    // A line still held from an earlier lap is dropped here, even if this sector has nothing to
    // say.
    until_lap_is_done_.reset();
    if (waits)
        until_lap_is_done_ = std::move(line);
    else if (line)
        lines.add(*std::move(line));
}

void SectorComparison::lap_done(const Tick& tick, Lines& lines) {
    // Lets judge() know, should the sector arrive after the lap, that its line need not wait.
    lap_done_at_ = tick.at;
    take_stored_time(tick);
    auto line = std::exchange(until_lap_is_done_, std::nullopt);
    if (!line) return;
    line->line.priority = Priority::low;
    lines.add(*std::move(line));
}

// The order of the checks matters. Those that return before repeats_loss() leave the streak as it
// was, so a lap in traffic neither lengthens nor ends it. The streak itself comes before the check
// for a wet track: a recurring loss is told in the rain, a plain comparison is not.
SectorComparison::Line SectorComparison::judge_sector(const Tick& tick) {
    if (is_of_out_lap_ || !tick.sector->has_time() || tick.sector->index >= std::ssize(last_) || !counts_)
        return std::nullopt;
    const Sector sector{
        .index = static_cast<std::size_t>(tick.sector->index),
        .time = tick.sector->time_ms / 1000.0,
        .name = tick.texts.translate(fmt::format("consistency.type_s{}", tick.sector->index + 1))};
    const auto best = reference(tick, sector);
    const double threshold = threshold_of(tick.tier);
    // Without a best the loss is 0, which takes the sector past the checks for losses and on to
    // the first baseline.
    const double loss = best ? sector.time - *best : 0;
    if (loss > 0 && tick.takes_it_easy) return std::nullopt;
    if (is_held_up(tick) && best && loss > threshold) {
        // Asked before the cooldown, so that an odd time does not use up the one traffic line in
        // 60 s.
        if (is_odd(sector.index, sector.time, *best)) return std::nullopt;  // they are all on their way home
        if (!traffic_line_.start_if_due(tick.now)) {
            log_info("[TRAFFIC] {} reframe not spoken (ack gate or queue declined)", sector.name);
            return std::nullopt;
        }
        return CoachingMessage{.key = "traffic.reframe",
                               .values = {{"sector", sector.name}},
                               .priority = Priority::low,
                               .expiry_s = 4,
                               .category = "traffic_hold"};
    }
    // A gain despite the hindrance goes on and may be told.
    if (loss > 0 && was_hindered_) return std::nullopt;
    if (best && repeats_loss(sector.index, loss, threshold)) {
        log_info("[SECTOR] Escalating repeated S{} loss (streak {})", sector.index + 1, repeated);
        CoachingMessage line = sector.line("sector.recurring_loss", Priority::high);
        line.values.push_back({"streak", std::to_string(repeated)});
        line.expiry_s = 5;
        return told_slow(std::move(line), sector);
    }
    if (tick.wet) return std::nullopt;
    if (!best) {
        const bool ends_lap = sector.index + 1 == sectors;  // whose time says more
        if (tick.qualifying || ends_lap) return std::nullopt;
        CoachingMessage line = sector.line("sector.first_baseline", Priority::low);
        line.values.push_back({"time", lap_time_phrase(std::llround(sector.time * 1000))});
        return line;
    }
    return compare(tick, sector, *best);
}

SectorComparison::Line SectorComparison::compare(const Tick& tick, const Sector& sector, double best) {
    const double loss = sector.time - best;
    if (is_odd(sector.index, sector.time, best)) return std::nullopt;
    // The smaller of the two limits decides: with 0.3 for the tier and a tolerance of 0.1, a
    // difference of 0.2 is told. Below the limit only a loss that rounds to 0 to 5 ms counts as
    // matching the best, and in qualifying not even that is said.
    if (std::fabs(loss) < std::min(threshold_of(tick.tier), tick.frame.lap_time_tolerance())) {
        const double ms = std::round(loss * 1000);
        if (ms < 0 || ms > 5 || tick.qualifying) return std::nullopt;
        return sector.line("sector.matched_pb", Priority::low);
    }
    if (loss < 0 && tick.qualifying) return std::nullopt;
    const Verdict verdict = verdict_on(loss);
    const NamedValue delta{"delta", delta_phrase(tick.texts, loss)};
    CoachingMessage line = sector.line(std::string(verdict.key), verdict.priority, verdict.kind);
    line.values.push_back(delta);
    line.reason = tick.texts.translate(verdict.reason, {delta});
    // Only a loss carries the callback that counts it.
    return loss > 0 ? told_slow(std::move(line), sector) : Remark(std::move(line));
}

// The store makes the last sector fit the time of the lap. As measured it would differ from itself, once the
// lap is the best one.
void SectorComparison::take_stored_time(const Tick& tick) {
    auto &last = last_.back(), &best = bests_[tick.wet].back();
    if (!last || !tick.lap || !tick.lap->sectors) return;
    const double stored = tick.lap->sectors->back();
    // Exact equality works here, as both were set from the same number if this sector was the new
    // best. It must be tested before the last time changes: measured 28.412 and stored 28.409,
    // both become 28.409.
    if (best == last) best = stored;
    last = stored;
}

void SectorComparison::publish(const Tick& tick, DrivingSnapshot& snapshot) const {
    for (std::size_t index = 0; index < sectors; ++index) {
        // Once the lap is stored as the best one, a sector would be compared with itself.
        const auto best = to_beat_[index] ? to_beat_[index] : sector_of(tick.references.best, index);
        snapshot.sectors[index] = {last_[index], best};
    }
}

}

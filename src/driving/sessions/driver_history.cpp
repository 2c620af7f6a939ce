#include "driving/sessions/driver_history.h"

#include "base/log.h"
#include "base/texts.h"
#include "coaching/trigger.h"
#include "database/coaching/consistency.h"
#include "database/driving/session_history.h"
#include "driving/analyses/laps/consistency.h"
#include "driving/analyses/phrases.h"
#include "names/track_identity.h"

#include <algorithm>
#include <array>

namespace driving {

using coaching::Priority;
using database::Database;

namespace {

IntroType intro_of(bool first_ever, bool first_at_track, std::int64_t days_break,
                   std::optional<std::int64_t> days_since_track_visit) {
    if (first_ever) return IntroType::FirstEver;
    if (first_at_track) return IntroType::NewTrack;
    if (days_break >= 14) return IntroType::LongBreak;
    return days_since_track_visit >= 30 ? IntroType::ReturnToTrack : IntroType::Familiar;
}

int familiarity(std::int32_t laps, std::int32_t sessions, bool is_new_layout) {
    if (laps == 0 || is_new_layout) return sessions > 0 ? 1 : 0;
    return laps <= 25 ? 1 : laps <= 100 ? 2 : laps <= 500 ? 3 : 4;
}

// The newest first, of those that have laps: this one has none yet, and some are left without any.
Result<std::vector<database::ConsistencyTrendPoint>> last_sessions(Database& db,
                                                                   const DriverHistory::Session& session) {
    constexpr int sessions = 5;
    return get_consistency_trend(db, session.track, session.car, sessions, session.game, session.layout);
}

bool drives_evenly(Database& db, const DriverHistory::Session& session) {
    const auto lately = last_sessions(db, session);
    if (lately && lately->empty()) return true;  // he is new to this car, and nothing speaks against him
    return lately && lately->front().lap_time_cv < even_laps_deviate;
}

bool is_out_of_reach(double best, Database& db, const DriverHistory::Session& session) {
    constexpr double near = 1.01;  // times the best
    const auto lately = last_sessions(db, session);
    return lately && !lately->empty()
           && std::ranges::none_of(*lately, [&](const database::ConsistencyTrendPoint& point) {
                  const auto driven = get_consistency_metrics(db, point.session_id);
                  return !driven || !*driven || std::ranges::min((*driven)->lap_times) < near * best;
              });
}

coaching::CoachingMessage celebration(coaching::Trigger trigger, std::string_view what, Priority priority,
                                      std::string text) {
    return {.priority = priority,
            .expiry_s = 20,
            .trigger = trigger,
            .category = std::string(what),
            .text = std::move(text),
            .standalone = true};
}

// A frozen one is never resolved: the driver would overcome it in every session anew.
std::vector<database::StruggleArea> open_struggles(Database& db, const database::StrugglePlace& here) {
    auto struggles = get_active_struggles(db, here).value_or(std::vector<database::StruggleArea>());
    std::erase_if(struggles, [&](const database::StruggleArea& struggle) {
        return struggle_is_frozen(db, struggle, here).value_or(true);
    });
    return struggles;
}

// Whether there was something to say.
bool celebrate_milestone(const database::DriverTrackStats& track, const Texts& texts, Lines& lines) {
    constexpr std::array milestones{100, 250, 500, 1000, 2500, 5000, 10'000};
    constexpr int last_spoken = 1000;
    if (std::ranges::find(milestones, track.lap_count) == milestones.end()) return false;
    log_info("[DRIVER_HISTORY] Lap milestone: {} laps at {}!", track.lap_count, track.track_name);
    if (track.lap_count > last_spoken) return false;
    lines.add(
        celebration(coaching::Trigger::celebration, "milestone", Priority::low,
                    texts.translate(fmt::format("tevintro.milestone_{}", track.lap_count),
                                    {{"track", names::resolve_track_alias(track.track_name).display_name}})));
    return true;
}

bool celebrate_best(double time, double before, const Texts& texts, Lines& lines) {
    const std::int64_t gain = milliseconds(before) - milliseconds(time);
    if (gain == 0) {
        log_info(
            "[PB] Suppressing celebration: new {:.4f}s vs old {:.4f}s (improvement {:.1f}ms) rounds to "
            "identical display",
            time, before, (before - time) * 1000);
        return false;
    }
    const std::string_view key = gain > 1000  ? "tevintro.pb_big"
                                 : gain > 500 ? "tevintro.pb_half"
                                 : gain > 100 ? "tevintro.pb_tenths"
                                              : "tevintro.pb_marginal";
    lines.add(celebration(coaching::Trigger::lap_personal_best, "pb", Priority::high,
                          texts.translate(key, {{"time", exact_lap_time(milliseconds(time))}})));
    return true;
}

}

Result<DriverHistory::Visit> DriverHistory::record_visit(Database& db, const Session& session) {
    const names::TrackName& track = session.track;
    if (session.former_track) TRY(rename_track(db, *session.former_track, track, session.layout));
    Visit visit{.track = track.text,
                .days_break = TRY(days_since_last_session(db)),
                .days_since_track_visit = TRY(days_since_track_visit(db, track))};
    const auto before = TRY(get_track_stats(db, track));
    visit.first_at_track = !before || before->session_count == 0;
    const auto driver = TRY(record_driver_session(db));
    visit.first_ever = driver.total_sessions == 1;
    visit.stats = TRY(record_track_session(db, track));
    log_info(
        "[DRIVER_HISTORY] Session started: track={}, global_sessions={}, track_sessions={}, first_ever={}, "
        "first_at_track={}",
        track.text, driver.total_sessions, visit.stats.session_count, visit.first_ever, visit.first_at_track);
    log_info("[DRIVER_HISTORY] Session recorded: first_ever={}, first_at_track={}, days_break={}",
             visit.first_ever, visit.first_at_track, visit.days_break);
    return visit;
}

DriverSessionContext DriverHistory::begin(Database& db, const Session& session) {
    last_lap_ = 0;
    from_grid_.reset();
    if (!is_counted_) has_been_here_ = visit_.has_value();
    if (!is_counted_ || !visit_ || visit_->track != session.track.text) {
        auto visit = record_visit(db, session);
        if (!visit) log_info("[DRIVER_HISTORY] Failed to record session: {}", visit.error().text);
        visit_ = visit ? std::optional(std::move(*visit)) : std::nullopt;
        is_counted_ = true;
    }
    const Visit visit = visit_.value_or(Visit());
    const bool is_new_layout =
        session.layout && !has_driven_layout(db, session.track, *session.layout).value_or(true);
    DriverSessionContext context{
        .intro =
            intro_of(visit.first_ever, visit.first_at_track, visit.days_break, visit.days_since_track_visit),
        .familiarity = familiarity(visit.stats.lap_count, visit.stats.session_count, is_new_layout),
        .has_been_here = has_been_here_ && visit.days_break == 0,
        .track = session.track.text,
        .track_laps = visit.stats.lap_count,
        .track_sessions = visit.stats.session_count,
        .drives_evenly = drives_evenly(db, session),
        .days_break = visit.days_break,
        .days_since_track_visit = visit.days_since_track_visit,
        .struggles = open_struggles(db, {session.track, session.layout, session.game}),
        .mistakes = get_mistake_patterns(db, session.track, session.car)
                        .value_or(std::vector<database::MistakePattern>()),
        .best = get_personal_best(db, {.track = session.track,
                                       .car = session.car,
                                       .wet = session.wet,
                                       .layout = database::Layout{session.layout}})
                    .value_or(std::nullopt)};
    if (context.best) {
        context.best_age_days = (db.now() - context.best->achieved_at) / 86'400;
        context.is_best_out_of_reach = is_out_of_reach(context.best->best_lap_time, db, session);
    }
    log_info("[SESSION_CONTEXT] Analyzed: intro_type={}, familiarity={}, track_laps={}, struggles={}, pb={}",
             name_of(context.intro), context.familiarity, context.track_laps, context.struggles.size(),
             context.best.has_value());
    return context;
}

void DriverHistory::lap_done(LapResult& lap) {
    if (lap.is_outlier)
        log_info(
            "[DRIVER_HISTORY] Rejected outlier lap time {:.1f}s (> 2x reference {:.1f}s) from PB tracking",
            lap.driven.lap_time, lap.pace);
    lap.is_for_history = lap.driven.lap_number > last_lap_;
    last_lap_ = std::max(last_lap_, lap.driven.lap_number);
}

void DriverHistory::celebrate(LapResult& lap, const Texts& texts, Lines& lines) {
    if (lap.history) {
        if (visit_) visit_->stats = *lap.history;
        lap.celebrated = celebrate_milestone(*lap.history, texts, lines);
    }
    const double time = lap.driven.lap_time;
    const bool is_from_grid = lap.exclusion && lap.exclusion->reason == "first_lap";
    if (is_from_grid && lap.frame->session.is_race() && lap.notes.is_valid) from_grid_ = time;
    if (!lap.may_be_best || !lap.best_before || time >= lap.best_before->best_lap_time) return;
    log_info("[DRIVER_HISTORY] New PB recorded at {}", lap.track.text);
    if (lap.frame->is_wet()) return;  // only the best of the wet laps, and in the dry he may have been faster
    const double best = lap.best_before->best_lap_time, before = std::min(best, from_grid_.value_or(best));
    if (time < before) lap.celebrated |= celebrate_best(time, before, texts, lines);
}

}

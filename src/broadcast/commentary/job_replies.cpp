#include "broadcast/commentary/job_replies.h"

#include "broadcast/commentary/lines/english.h"
#include "broadcast/commentary/replays.h"

#include <algorithm>
#include <array>

namespace commentary {
namespace {

struct Reply {
    std::string_view key;
    std::array<std::string_view, 2> pools;
    bool (*applies)(const Happening&);
    NamedValues (*values)(const Happening&);
};

constexpr auto always = [](const auto&) { return true; };
constexpr auto nothing = [](const auto&) { return NamedValues(); };
constexpr auto driver = [](const auto& event) { return NamedValues{{"driver", event.driver}}; };

// The lines of the pools, in this order. Without pools they are those of the key. Those of a pool "..._race"
// are heard in races alone.
template <class Kind, class Applies = decltype(always), class Values = decltype(nothing)>
constexpr Reply reply(std::string_view key, std::array<std::string_view, 2> pools, Applies, Values) {
    return {key, pools,
            [](const Happening& what) {
                const auto* event = std::get_if<Kind>(&what);
                return event && Applies{}(*event);
            },
            [](const Happening& what) { return Values{}(std::get<Kind>(what)); }};
}
template <class Kind, class Applies = decltype(always), class Values = decltype(nothing)>
constexpr Reply reply(std::string_view key, Applies applies = {}, Values values = {}) {
    return reply<Kind>(key, {key}, applies, values);
}

constexpr auto serves_penalty = [](const auto& stop) {
    return stop.penalty && *stop.penalty <= PenaltyCode::stop_go_30;
};
template <PenaltyCode first, PenaltyCode last = first>
constexpr auto penalty_is =
    [](const Penalty& given) { return given.code && *given.code >= first && *given.code <= last; };

constexpr auto gains = [](const Overtake& pass) {
    return NamedValues{{"driver", pass.driver},
                       {"passed", pass.passed.value_or("")},
                       {"position", english_ordinal_words(pass.to)},
                       {"places", place_count_words(static_cast<std::uint16_t>(pass.from - pass.to))}};
};
constexpr auto drivers = [](const Accident& accident) {
    return NamedValues{{"driver", accident.driver}, {"drivers", replay_driver_names(accident)}};
};

// The first that applies
constexpr Reply replies[] = {
    reply<RaceStart>(
        "race_start_reply_pole", {"race_start_reply", "race_start_reply_pole"},
        [](const RaceStart& start) { return start.pole.has_value(); },
        [](const RaceStart& start) {
            return NamedValues{{"pole", start.pole->driver}};
        }),
    reply<RaceStart>("race_start_reply"),
    reply<SessionStart>("session_start_reply"),
    reply<FormationLap>("formation_lap_reply"),
    reply<StartingGrid>("starting_grid_reply"),
    reply<GridWalk>(
        "grid_walk_reply", {"grid_walk_reply", "grid_walk_reply_behind"},
        [](const GridWalk& walk) { return walk.position > 1; }, nothing),
    reply<GridWalk>("grid_walk_reply"),
    reply<LeaderOnCamera>("leader_on_camera_reply", always, driver),

    reply<Overtake>(
        "overtake_lead_reply", [](const Overtake& pass) { return pass.to == 1 && pass.from > 1; }, driver),
    reply<Overtake>(
        "overtake_loss_reply", [](const Overtake& pass) { return pass.to > pass.from; }, driver),
    reply<Overtake>(
        "overtake_reply_multi", {"overtake_reply", "overtake_reply_multi"},
        [](const Overtake& pass) { return pass.from - pass.to > 1; }, gains),
    reply<Overtake>(
        "overtake_reply_pass", {"overtake_reply", "overtake_reply_pass"},
        [](const Overtake& pass) { return pass.from > pass.to && pass.passed; }, gains),
    reply<Overtake>("overtake_reply", always, gains),
    reply<BatchedOvertakes>(
        "batched_overtakes_reply_first", {"batched_overtakes_reply", "batched_overtakes_reply_first"},
        [](const BatchedOvertakes& batch) {
            return !batch.overtakes.empty() && batch.overtakes.front().to < batch.overtakes.front().from;
        },
        [](const BatchedOvertakes& batch) { return gains(batch.overtakes.front()); }),
    reply<BatchedOvertakes>("batched_overtakes_reply"),

    reply<Accident>(
        "accident_stopped_reply",
        [](const Accident& accident) { return accident.stopped && !accident.drives_again; }, driver),
    reply<Accident>(
        "accident_pair_reply", {"accident_reply_shared", "accident_pair_reply"},
        [](const Accident& accident) { return accident.other.has_value(); }, drivers),
    reply<Accident>("accident_reply", {"accident_reply_shared", "accident_reply"}, always, drivers),
    reply<TrackCut>("track_cut_reply", always, driver),
    reply<Penalty>(
        "penalty_reply", {"penalty_reply", "penalty_reply_race"},
        [](const Penalty& given) { return !given.code; }, driver),
    reply<Penalty>("penalty_dt_reply", penalty_is<PenaltyCode::drive_through>, driver),
    reply<Penalty>("penalty_sg_reply", penalty_is<PenaltyCode::stop_go_10, PenaltyCode::stop_go_30>, driver),
    reply<Penalty>("penalty_time_reply", penalty_is<PenaltyCode::time>, driver),
    reply<Penalty>("penalty_dq_reply", {"penalty_dq_reply", "penalty_dq_reply_race"},
                   penalty_is<PenaltyCode::disqualified>, driver),

    reply<PitEntry>("pit_entry_penalty_reply", serves_penalty, driver),
    reply<PitEntry>("pit_entry_reply", {"pit_stop_reply", "pit_entry_reply"}, always, driver),
    reply<PitExit>("pit_exit_penalty_reply", serves_penalty, driver),
    reply<PitExit>("pit_exit_reply", always, driver),
    reply<FastestLap>("fastest_lap_reply", always, driver),

    reply<SafetyCar>(
        "safety_car_comes_in_reply", [](const SafetyCar& car) { return car.comes_in; }, driver),
    reply<SafetyCar>("safety_car_reply", [](const SafetyCar& car) { return car.is_out; }),
    reply<SafetyCar>("safety_car_over_reply", always, driver),
    reply<LastLap>(
        "last_lap_neutralized_reply", [](const LastLap& lap) { return lap.is_neutralized; }, driver),
    reply<LastLap>("last_lap_reply", always, driver),
    reply<Rain>("rain_ends_reply", [](const Rain& rain) { return rain.change == RainChange::ends; }),
    reply<Rain>("rain_reply"),
    reply<QualifyingResult>("qualifying_result_reply", always,
                            [](const QualifyingResult& result) {
                                return NamedValues{{"pole", result.grid.front().driver}};
                            }),
    reply<Finisher>(
        "finisher_win_reply",
        [](const Finisher& finisher) { return finisher.position == 1 && !finisher.is_provisional; }, driver),
    reply<Finisher>(
        "finisher_podium_reply",
        [](const Finisher& finisher) {
            return (finisher.position == 2 || finisher.position == 3) && !finisher.is_provisional;
        },
        [](const Finisher& finisher) {
            return NamedValues{{"driver", finisher.driver},
                               {"position", english_ordinal_words(finisher.position)}};
        }),
    reply<RaceFinish>(
        "race_finish_reply", [](const RaceFinish& finish) { return finish.winner.has_value(); },
        [](const RaceFinish& finish) {
            return NamedValues{{"winner", finish.winner->driver}};
        }),
    reply<RaceFinish>("race_finish_reply_unknown"),
    reply<FinishingOrder>("finishing_order_reply",
                          [](const FinishingOrder& order) { return !order.at_the_line; }),
};

}

std::optional<Phrase> job_reply_lines(const CommentaryJob& job) {
    const auto reply = std::ranges::find_if(replies, [&](const Reply& row) { return row.applies(job.what); });
    if (reply == std::end(replies)) return {};
    Phrase phrase{.key = reply->key, .pools = {reply->pools.front()}, .values = reply->values(job.what)};
    const std::string_view more = reply->pools.back();
    if (!more.empty() && (job.session == SessionKind::race || !more.ends_with("_race")))
        phrase.pools.push_back(more);
    return phrase;
}

}

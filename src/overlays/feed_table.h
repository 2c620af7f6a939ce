#pragma once
#include "overlays/feeds/battles.h"
#include "overlays/feeds/car.h"
#include "overlays/feeds/coach.h"
#include "overlays/feeds/events.h"
#include "overlays/feeds/lap.h"
#include "overlays/feeds/strategy.h"
#include "overlays/feeds/traces.h"
#include "setups/issues/findings.h"

#include <span>

namespace overlays {

// What the feeds know beyond the moment. The builder keeps it current on every tick, read or not.
struct Memory {
    struct OfSession {
        Traces traces;
        Radar radar;
        LiveDelta delta;
        LastCornerScore corner_score;
        GapTrendWindows trends;
        std::optional<BattleBoxData> battle;
        MainFight fight;
        std::optional<DriverComparisonData> comparison;
        BlueFlags blue_flags;
        FinishTracker finish;
        LapsAfterZero laps_after_zero;
        StoppedCars stopped;
        Retired retired;
        PitStops pit_stops;
        std::set<std::int32_t> disqualified;  // by the stewards
    } session;
    RaceEvents events;
    Subtitle subtitle;

    // From other subsystems
    std::shared_ptr<const std::optional<telemetry::SpectatorState>> spectator;
    std::shared_ptr<const std::optional<setups::Findings>> setup_findings;
    bool virtual_safety_car = false;  // the stewards' own is out
};

// One member of `OverlayBroadcastData`, the record that the pages read. A new feed is a record, a function
// that answers it or none, and a row in feed_table.cpp.
struct Feed {
    std::string_view name;
    const records::Type* type;
    using Json = std::string(const Moment&, const Memory&);  // "null" without data
    Json* json;
    Json* drawn;                      // the same for a window, see feeds/drawn.h
    std::string_view own_event = {};  // a trace comes to the windows by itself, at its own pace
    std::uint32_t pace = 1;           // to the windows, with every so many-th of their updates
};

[[nodiscard]] std::span<const Feed> feed_table();

}

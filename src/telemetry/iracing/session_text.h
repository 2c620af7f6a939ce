/*
 * Holds the simulator's session text as plain records and says how YAML keys map onto them. Next
 * to each record stands a `description`, chosen by its tag type, that pairs members with keys; the
 * reader walks these descriptions, so a member without a field there would keep its default. A
 * required key that is missing fails the whole parse, while an absent optional one leaves its
 * member empty. SessionText gathers the sections, and its methods look entries up by session
 * number or car index.
 */
#pragma once
#include "base/record/describe.h"
#include "base/result.h"
#include "telemetry/frame/session.h"

#include <array>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// The text that the simulator publishes about its session: who drives what where, and the results. Written
// anew whenever any of that changes.
namespace telemetry::iracing {

struct WeekendOptions {
    std::optional<std::int32_t> standing_start;  // 0: a rolling one
    std::optional<std::int32_t> fixed_setup;     // 1: everybody drives the same
};
constexpr auto description(Of<WeekendOptions>) {
    return record("WeekendOptions", field<&WeekendOptions::standing_start>("StandingStart"),
                  field<&WeekendOptions::fixed_setup>("IsFixedSetup"));
}

struct WeekendInfo {
    std::optional<std::string> track_name, track_display_name, track_config_name;
    std::optional<std::string> track_length;  // "7.00 km"
    std::optional<WeekendOptions> options;
};
constexpr auto description(Of<WeekendInfo>) {
    return record("WeekendInfo", field<&WeekendInfo::track_name>("TrackName"),
                  field<&WeekendInfo::track_display_name>("TrackDisplayName"),
                  field<&WeekendInfo::track_config_name>("TrackConfigName"),
                  field<&WeekendInfo::track_length>("TrackLength"),
                  field<&WeekendInfo::options>("WeekendOptions"));
}

struct ResultsEntry {
    // The overall place counts from 1 here, unlike in GridEntry: position 3 with class position 0
    // is third overall and first in class.
    std::int32_t car_index = 0, position = 0, class_position = 0;  // the last one counting from 0
    float fastest_time = 0, last_time = 0;                         // s
    std::optional<std::int32_t> laps_done;
    std::optional<std::int32_t> incidents;
    std::optional<std::int32_t> reason_out;  // other than 0: has retired
};
constexpr auto description(Of<ResultsEntry>) {
    using T = ResultsEntry;
    // Times and places are required. The counts may be absent and then stay null, so that they do
    // not pass for zero laps or incidents.
    return record("ResultsEntry", field<&T::car_index>("CarIdx", required),
                  field<&T::position>("Position", required),
                  field<&T::class_position>("ClassPosition", required),
                  field<&T::fastest_time>("FastestTime", required),
                  field<&T::last_time>("LastTime", required), field<&T::laps_done>("LapsComplete"),
                  field<&T::incidents>("Incidents"), field<&T::reason_out>("ReasonOutId"));
}

struct GridEntry {
    // Position 0 is the front of the grid, so one is added before it is shown as a place.
    std::int32_t car_index = 0, position = 0, class_position = 0;  // both counting from 0
};
constexpr auto description(Of<GridEntry>) {
    using T = GridEntry;
    return record("GridEntry", field<&T::car_index>("CarIdx", required),
                  field<&T::position>("Position", required),
                  field<&T::class_position>("ClassPosition", required));
}

struct SessionEntry {
    // Sessions are found by this number, not by their index in the list.
    std::int32_t number = 0;
    std::optional<std::string> laps;  // a number, or a word such as "unlimited"
    std::optional<std::string> type;
    // Optional, since a key with nothing behind it is null in YAML: here that leaves the member
    // empty, where a required list would fail the parse.
    std::optional<std::vector<ResultsEntry>> results;
    std::optional<std::vector<GridEntry>> grid;  // of a heat
};
constexpr auto description(Of<SessionEntry>) {
    using T = SessionEntry;
    return record("SessionEntry", field<&T::number>("SessionNum", required), field<&T::laps>("SessionLaps"),
                  field<&T::type>("SessionType"), field<&T::results>("ResultsPositions"),
                  field<&T::grid>("QualifyPositions"));
}

struct SessionInfo {
    std::vector<SessionEntry> sessions;
};
constexpr auto description(Of<SessionInfo>) {
    return record("SessionInfo", field<&SessionInfo::sessions>("Sessions", required));
}

struct SectorEntry {
    // Values outside 0 to 1 are read without complaint and dropped by three_sectors.
    float start = 0;  // fraction of the lap
};
constexpr auto description(Of<SectorEntry>) {
    return record("SectorEntry", field<&SectorEntry::start>("SectorStartPct", required));
}

struct SplitTimeInfo {
    std::vector<SectorEntry> sectors;
};
constexpr auto description(Of<SplitTimeInfo>) {
    return record("SplitTimeInfo", field<&SplitTimeInfo::sectors>("Sectors", required));
}

struct DriverEntry {
    std::int32_t car_index = 0;
    // The car number is text, so that "07" does not turn into "7".
    std::string name, team, car_number;
    std::optional<std::string> car_class, car, short_car;
    std::optional<std::int32_t> class_id;
    std::int32_t is_spectator = 0;
    std::optional<std::int32_t> is_pace_car;

    // Neither a spectator nor the pace car; without the pace car key a driver is taken for no pace
    // car. The standings list those who compete and nobody else.
    [[nodiscard]] bool competes() const { return is_spectator == 0 && is_pace_car.value_or(0) == 0; }
};
constexpr auto description(Of<DriverEntry>) {
    using T = DriverEntry;
    return record("DriverEntry", field<&T::car_index>("CarIdx", required),
                  field<&T::name>("UserName", required), field<&T::team>("TeamName", required),
                  field<&T::car_number>("CarNumber", required), field<&T::car_class>("CarClassShortName"),
                  field<&T::class_id>("CarClassID"), field<&T::car>("CarScreenName"),
                  field<&T::short_car>("CarScreenNameShort"),
                  field<&T::is_spectator>("IsSpectator", required), field<&T::is_pace_car>("CarIsPaceCar"));
}

struct TyreEntry {
    std::int32_t index = 0;
    std::optional<std::string> compound;  // "Hard", "Wet"
};
constexpr auto description(Of<TyreEntry>) {
    return record("TyreEntry", field<&TyreEntry::index>("TireIndex", required),
                  field<&TyreEntry::compound>("TireCompoundType"));
}

// Of the player's car, and then everybody
struct DriverInfo {
    std::optional<double> red_line, shift_rpm;
    std::optional<float> tank, tank_allowed;  // l, and the share of it that may be filled
    std::optional<std::vector<TyreEntry>> tyres;
    // Spectators and the pace car may be among them, so callers filter with competes().
    std::vector<DriverEntry> drivers;
};
constexpr auto description(Of<DriverInfo>) {
    using T = DriverInfo;
    return record("DriverInfo", field<&T::red_line>("DriverCarRedLine"),
                  field<&T::shift_rpm>("DriverCarSLShiftRPM"), field<&T::tank>("DriverCarFuelMaxLtr"),
                  field<&T::tank_allowed>("DriverCarMaxFuelPct"), field<&T::tyres>("DriverTires"),
                  field<&T::drivers>("Drivers", required));
}

struct QualifyingResults {
    std::optional<std::vector<GridEntry>> results;
};
constexpr auto description(Of<QualifyingResults>) {
    return record("QualifyingResults", field<&QualifyingResults::results>("Results"));
}

// Sections are optional one by one, so callers get null or a default for what is not published.
// The lookups return pointers into the vectors held here: they dangle once this object is
// destroyed or assigned anew.
struct SessionText {
    std::optional<WeekendInfo> weekend;
    std::optional<SessionInfo> session_info;
    std::optional<DriverInfo> driver_info;
    std::optional<SplitTimeInfo> split_times;
    std::optional<QualifyingResults> qualifying;  // the grid of the race that follows

    [[nodiscard]] std::string track() const;                  // "Unknown" when it is not named
    [[nodiscard]] std::optional<float> track_length() const;  // m
    // Null when the text does not say, which is different from a standing start.
    [[nodiscard]] std::optional<RaceStart> race_start() const;
    [[nodiscard]] bool has_fixed_setup() const;
    [[nodiscard]] const SessionEntry* session(std::int32_t number) const;
    [[nodiscard]] const DriverEntry* driver(std::int32_t car_index) const;
    // Of that session, or of the last one when there is no such.
    [[nodiscard]] const ResultsEntry* results(std::int32_t session_number, std::int32_t car_index) const;
    // The grid of that session if it has one, otherwise the qualifying results. Null for a car
    // that is not listed.
    [[nodiscard]] const GridEntry* on_grid(std::int32_t session_number, std::int32_t car_index) const;
    // The class's own name, else the model if the class drives just one, else "Class" and the id.
    // Null when there is neither name nor id.
    [[nodiscard]] std::optional<std::string> class_of(const DriverEntry& driver) const;
};
constexpr auto description(Of<SessionText>) {
    using T = SessionText;
    return record("SessionText", field<&T::weekend>("WeekendInfo"), field<&T::session_info>("SessionInfo"),
                  field<&T::driver_info>("DriverInfo"), field<&T::split_times>("SplitTimeInfo"),
                  field<&T::qualifying>("QualifyResultsInfo"));
}

// Reads up to the first zero byte, or the whole span without one. The strings are copied, so
// `published` may change afterwards. Malformed YAML, a wrong type or a missing required key gives
// an error instead of a partial result.
[[nodiscard]] Result<SessionText> parse_session_text(std::span<const std::byte> published);

// Where the three sectors begin that everybody speaks of, as fractions of the lap: 0 and the two splits that
// stand nearest to the thirds.
using SectorStarts = std::array<float, 3>;
// Fewer than two usable splits give 0, 1/3 and 2/3.
[[nodiscard]] SectorStarts three_sectors(const SplitTimeInfo& splits);

}

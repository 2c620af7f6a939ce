#pragma once
#include "overlays/feeds/moment.h"
#include "overlays/feeds/race_watch.h"

// The field as lists. Gaps to the driver are positive for a car in front.
namespace overlays {

struct TimingTowerEntry {
    std::int32_t position = 0, id = 0;
    std::string name, last_lap, best_lap;
    std::optional<std::string> car_number, car_model, car_class, tyre;
    std::optional<std::int32_t> class_position, delta_to_leader_ms, laps_behind, gap_ms, pit;
    std::optional<std::int32_t> laps_to_front;  // whole ones, where they say more than `gap_ms`
    float lap_distance = 0;
    bool stopped = false, focused = false, blue_flag = false;
    bool is_out = false;  // he has given up
    bool is_disqualified = false;
};
constexpr auto description(Of<TimingTowerEntry>) {
    using R = TimingTowerEntry;
    return record("TimingTowerEntry", field<&R::position>(), field<&R::id>(), field<&R::name>(),
                  field<&R::last_lap>(), field<&R::best_lap>(), field<&R::car_number>(),
                  field<&R::car_model>(), field<&R::car_class>(), field<&R::tyre>(),
                  field<&R::class_position>(), field<&R::delta_to_leader_ms>(), field<&R::laps_behind>(),
                  field<&R::gap_ms>(), field<&R::pit>(), field<&R::laps_to_front>(),
                  field<&R::lap_distance>(), field<&R::stopped>(), field<&R::focused>(),
                  field<&R::blue_flag>(), field<&R::is_out>(), field<&R::is_disqualified>());
}

struct TimingTowerData {
    std::string track_name;
    std::optional<float> lap_length;  // m, of the layout that is driven
    std::vector<TimingTowerEntry> entries;
    std::optional<std::vector<TimingTowerEntry>> roster;  // all cars, when there are more than entries
    std::optional<std::uint8_t> session_type, session_phase;
    std::uint32_t session = 0;  // counted on, also when the same one begins anew
};
constexpr auto description(Of<TimingTowerData>) {
    using R = TimingTowerData;
    return record("TimingTowerData", field<&R::track_name>(), field<&R::lap_length>(), field<&R::entries>(),
                  field<&R::roster>(), field<&R::session_type>(), field<&R::session_phase>(),
                  field<&R::session>());
}

struct StandingsRow {
    std::int32_t position = 0, id = 0;
    std::string name;
    std::optional<std::string> car_number, car_model;
    std::optional<float> gap_to_player;
    bool focused = false;
};
constexpr auto description(Of<StandingsRow>) {
    using R = StandingsRow;
    return record("StandingsRow", field<&R::position>(), field<&R::id>(), field<&R::name>(),
                  field<&R::car_number>(), field<&R::car_model>(), field<&R::gap_to_player>(),
                  field<&R::focused>());
}

struct StandingsData {
    std::vector<StandingsRow> rows;  // in a window those around the driver, see drawn.h
    bool on_best_laps = false;       // the gaps are, and not those on the road
};
constexpr auto description(Of<StandingsData>) {
    using R = StandingsData;
    return record("StandingsData", field<&R::rows>(), field<&R::on_best_laps>());
}

struct MarqueeEntry {
    std::int32_t position = 0;
    std::string name;
    std::optional<std::string> car_number, manufacturer, best_lap, gap;
    bool in_pit = false, is_disqualified = false;
};
constexpr auto description(Of<MarqueeEntry>) {
    using R = MarqueeEntry;
    return record("MarqueeEntry", field<&R::position>(), field<&R::name>(), field<&R::car_number>(),
                  field<&R::manufacturer>(), field<&R::best_lap>(), field<&R::gap>(), field<&R::in_pit>(),
                  field<&R::is_disqualified>());
}

struct MarqueeData {
    std::vector<MarqueeEntry> entries;
    std::optional<std::uint8_t> session_type;
    std::string ad_text, scroll_speed;
    bool show_ad = false;
};
constexpr auto description(Of<MarqueeData>) {
    using R = MarqueeData;
    return record("MarqueeData", field<&R::entries>(), field<&R::session_type>(), field<&R::ad_text>(),
                  field<&R::scroll_speed>(), field<&R::show_ad>());
}

struct TrackMapCar {
    std::int32_t id = 0;
    float x = 0, z = 0;  // m; z is turned so that it points down the map in every game
    float lap_distance = 0;
    bool stopped = false;
};
constexpr auto description(Of<TrackMapCar>) {
    using R = TrackMapCar;
    return record("TrackMapCar", field<&R::id>(), field<&R::x>(), field<&R::z>(), field<&R::lap_distance>(),
                  field<&R::stopped>());
}

struct TrackMapData {
    std::vector<TrackMapCar> cars;
};
constexpr auto description(Of<TrackMapData>) {
    using R = TrackMapData;
    return record("TrackMapData", field<&R::cars>());
}

[[nodiscard]] std::optional<TimingTowerData> timing_tower(const Moment& now, const BlueFlags& blue_flags,
                                                          const StoppedCars& stopped,
                                                          const std::vector<Car>& retired);
[[nodiscard]] std::optional<StandingsData> standings(const Moment& now);
[[nodiscard]] std::optional<MarqueeData> broadcast_marquee(const Moment& now);
[[nodiscard]] std::optional<TrackMapData> track_map(const Moment& now, const StoppedCars& stopped);

}

#pragma once
#include "database/database.h"

namespace database {

// The recorded samples of a lap as lines on a map, for the pages. Places are the simulator's, in metres, y is
// the height; distances are metres along the lap, speeds km/h, pedals 0 to 1.

struct MapPoint {
    float x = 0;
    float z = 0;
    float speed = 0;
    float distance = 0;
};
constexpr auto description(Of<MapPoint>) {
    using P = MapPoint;
    return record("MapPoint", field<&P::x>(), field<&P::z>(), field<&P::speed>(), field<&P::distance>());
}
Result<std::vector<MapPoint>> get_lap_map_points(Database& db, std::int64_t lap_id);

struct LapTraceSample {
    double t = 0;  // seconds, on the game's clock
    float d = 0;
    float x = 0, y = 0, z = 0;
    float speed = 0;
    float throttle = 0;
    float brake = 0;
    float tc = 0;
    float abs = 0;
    std::int32_t gear = 0;
};
constexpr auto description(Of<LapTraceSample>) {
    using S = LapTraceSample;
    return record("LapTraceSample", field<&S::t>(), field<&S::d>(), field<&S::x>(), field<&S::y>(),
                  field<&S::z>(), field<&S::speed>(), field<&S::throttle>(), field<&S::brake>(),
                  field<&S::tc>(), field<&S::abs>(), field<&S::gear>());
}
Result<std::vector<LapTraceSample>> get_lap_trace_3d(Database& db, std::int64_t lap_id);

// The same for a game that tells no positions: every sample, with 0 for the place.
Result<std::vector<LapTraceSample>> get_lap_inputs(Database& db, std::int64_t lap_id);

struct OpponentPoint3d {
    double t = 0;
    float x = 0, y = 0, z = 0;
    std::optional<float> heading;
};
constexpr auto description(Of<OpponentPoint3d>) {
    using P = OpponentPoint3d;
    return record("OpponentPoint3d", field<&P::t>(), field<&P::x>(), field<&P::y>(), field<&P::z>(),
                  field<&P::heading>());
}
struct OpponentTrace3d {
    std::int32_t opponent_id = 0;
    std::optional<std::string> car_number;
    std::optional<std::string> name;
    std::vector<OpponentPoint3d> points;
};
constexpr auto description(Of<OpponentTrace3d>) {
    using T = OpponentTrace3d;
    return record("OpponentTrace3d", field<&T::opponent_id>(), field<&T::car_number>(), field<&T::name>(),
                  field<&T::points>());
}
Result<std::vector<OpponentTrace3d>> get_lap_opponents_3d(Database& db, std::int64_t lap_id);

struct DistanceSpeed {
    float distance = 0;
    float speed = 0;
    double timestamp = 0;
};
constexpr auto description(Of<DistanceSpeed>) {
    using S = DistanceSpeed;
    return record("DistanceSpeed", field<&S::distance>(), field<&S::speed>(), field<&S::timestamp>());
}
Result<std::vector<DistanceSpeed>> get_lap_speed_by_distance(Database& db, std::int64_t lap_id);

// ---- what there is to look at -----------------------------------------------------------------------------

struct LapOption {
    std::int64_t lap_id = 0;
    std::int32_t lap_number = 0;
    float lap_time = 0;  // seconds
    bool is_valid = false;
    bool is_pit_lap = false;
};
constexpr auto description(Of<LapOption>) {
    using L = LapOption;
    return record("LapOption", field<&L::lap_id>(), field<&L::lap_number>(), field<&L::lap_time>(),
                  field<&L::is_valid>(), field<&L::is_pit_lap>());
}
// The laps of a session that have a trace.
Result<std::vector<LapOption>> get_session_lap_options(Database& db, std::int64_t session_id);

struct ViewerTarget {
    std::int64_t session_id = 0;
    std::string track;
    std::string game;
    std::int64_t started_at = 0;
    std::int64_t sample_laps = 0;  // good ones
    std::optional<std::uint8_t> session_type;
};
constexpr auto description(Of<ViewerTarget>) {
    using T = ViewerTarget;
    return record("ViewerTarget", field<&T::session_id>(), field<&T::track>(), field<&T::game>(),
                  field<&T::started_at>(), field<&T::sample_laps>(), field<&T::session_type>());
}
// Sessions with samples, on tracks that so many laps show well. Newest first.
Result<std::vector<ViewerTarget>> list_viewer_targets(Database& db, std::int64_t least_laps);

// ---- for the pedal drills ---------------------------------------------------------------------------------

struct DrillPoint {
    double t = 0;
    float d = 0;
    float x = 0, y = 0, z = 0;
    float speed = 0;
    float brake = 0;
    float throttle = 0;
    std::optional<float> tc;
};
constexpr auto description(Of<DrillPoint>) {
    using P = DrillPoint;
    return record("DrillPoint", field<&P::t>(), field<&P::d>(), field<&P::x>(), field<&P::y>(),
                  field<&P::z>(), field<&P::speed>(), field<&P::brake>(), field<&P::throttle>(),
                  field<&P::tc>());
}
struct DrillLap {
    std::int64_t lap_id = 0;
    double lap_time = 0;  // seconds
    std::vector<DrillPoint> points;
};
constexpr auto description(Of<DrillLap>) {
    return record("DrillLap", field<&DrillLap::lap_id>(), field<&DrillLap::lap_time>(),
                  field<&DrillLap::points>());
}
struct DrillSession {
    std::int64_t session_id = 0;
    std::string track;
    std::string car;
    std::optional<std::string> game;
    std::vector<DrillLap> laps;
};
constexpr auto description(Of<DrillSession>) {
    using S = DrillSession;
    return record("DrillSession", field<&S::session_id>(), field<&S::track>(), field<&S::car>(),
                  field<&S::game>(), field<&S::laps>());
}
// The clean laps of a session, the fastest first, at most 20.
Result<DrillSession> get_session_lap_traces(Database& db, std::int64_t session_id);

}

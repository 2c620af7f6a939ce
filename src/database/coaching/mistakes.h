#pragma once
#include "database/database.h"

namespace database {

extern const Sql mistakes_tables;

// A moment in which the driver lost the car, the road or the lap.
struct Mistake {
    std::int64_t session_id = 0;
    std::optional<std::int64_t> lap_id;
    std::int32_t lap_number = 0;
    std::optional<std::int32_t> corner_number;  // none between corners
    std::string mistake_type;                   // "Spin"
    double severity = 0;
    double distance = 0;   // m along the lap
    double speed = 0;      // km/h
    double timestamp = 0;  // s of the session
    std::optional<double> impact_magnitude;
    std::string description;
    bool is_corner_removed = false;  // the track has got another list since
};
Result<> insert_mistake(Database& db, const Mistake& mistake);

// As it is read: old rows know less.
struct MistakeRecord {
    std::optional<std::int64_t> id;
    std::int64_t session_id = 0;
    std::optional<std::int64_t> lap_id;
    std::optional<std::int32_t> lap_number;
    std::optional<std::int32_t> corner_number;  // none also when the corner has been removed since
    std::string mistake_type;
    double severity = 0;
    std::optional<double> distance, speed;
    double timestamp = 0;
    std::optional<double> impact_magnitude;
    std::optional<std::string> description;
    std::optional<std::int64_t> created_at;
};
constexpr auto description(Of<MistakeRecord>) {
    using R = MistakeRecord;
    return record("MistakeRecord", field<&R::id>(), field<&R::session_id>(), field<&R::lap_id>(),
                  field<&R::lap_number>(), field<&R::corner_number>(), field<&R::mistake_type>(),
                  field<&R::severity>(), field<&R::distance>(), field<&R::speed>(), field<&R::timestamp>(),
                  field<&R::impact_magnitude>(), field<&R::description>(), field<&R::created_at>());
}
// In the order in which they happened.
Result<std::vector<MistakeRecord>> get_session_mistakes(Database& db, std::int64_t session_id);

struct MistakePattern {
    std::string mistake_type;
    std::optional<std::int32_t> corner_number;
    std::int32_t count = 0;
    double mean_severity = 0, total_severity = 0;
};
constexpr auto description(Of<MistakePattern>) {
    using P = MistakePattern;
    return record("MistakePattern", field<&P::mistake_type>(), field<&P::corner_number>(), field<&P::count>(),
                  field<&P::mean_severity>(), field<&P::total_severity>());
}
// Of the last ten sessions with this car on this track, the most frequent first.
Result<std::vector<MistakePattern>> get_mistake_patterns(Database& db, const TrackName& track,
                                                         const CarName& car, std::uint32_t limit = 20);

}

#pragma once
#include "database/coaching/driver_history.h"
#include "database/coaching/mistakes.h"
#include "database/coaching/struggles.h"
#include "database/driving/personal_bests.h"
#include "driving/laps/lap_result.h"
#include "driving/tick/lines.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

class Texts;

namespace driving {

// How the driver comes to this session: the coach's greeting goes by it.
enum class IntroType : std::uint8_t { FirstEver, NewTrack, LongBreak, ReturnToTrack, Familiar };
constexpr auto description(Of<IntroType>) {
    return enumeration("IntroType", "FirstEver", "NewTrack", "LongBreak", "ReturnToTrack", "Familiar");
}

struct DriverSessionContext {
    IntroType intro = IntroType::FirstEver;
    int familiarity = 0;         // with the track: 0 never driven, to 4
    bool has_been_here = false;  // a session ago: nobody is welcomed twice in an evening
    std::string track;           // key
    std::int32_t track_laps = 0, track_sessions = 0;
    bool drives_evenly = false;   // as his last laps here show
    std::int64_t days_break = 0;  // since the last session anywhere
    std::optional<std::int64_t> days_since_track_visit;
    std::vector<database::StruggleArea> struggles;   // still open here, at corners as they are now
    std::vector<database::MistakePattern> mistakes;  // lately here, with this car
    std::optional<database::PersonalBest> best;
    std::int64_t best_age_days = 0;
    bool is_best_out_of_reach = false;  // for his last sessions here: the game may have changed the car since
};

// How much has been driven, counted lap by lap, and what is worth celebrating of it.
class DriverHistory {
public:
    struct Session {
        names::TrackName track;                        // key
        std::optional<names::TrackName> former_track;  // key, while the game had not told which one it is
        names::CarName car;
        std::optional<std::string> layout;
        std::string game;
        bool wet = false;
    };
    // The session has begun. When the game only changed its mind about the last one, the driver has not come
    // anew.
    DriverSessionContext begin(database::Database& db, const Session& session);
    void lap_done(LapResult& lap);                                     // before it is written
    void celebrate(LapResult& lap, const Texts& texts, Lines& lines);  // after that, whether or not it worked
    void session_over() { is_counted_ = false; }

private:
    struct Visit {
        std::string track;
        bool first_ever = false, first_at_track = false;
        std::int64_t days_break = 0;
        std::optional<std::int64_t> days_since_track_visit;
        database::DriverTrackStats stats;
    };
    static Result<Visit> record_visit(database::Database& db, const Session& session);

    std::optional<Visit> visit_;
    bool is_counted_ = false;  // the visit stands for the session that runs
    bool has_been_here_ = false;
    std::int32_t last_lap_ = 0;
    std::optional<double> from_grid_;  // s: a race's first lap is no best, but the game shows its time as one
};

}

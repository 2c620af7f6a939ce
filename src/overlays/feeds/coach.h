/*
 * Declares what the coach's overlays get: records with their descriptions, two functions that
 * build a record from the moment alone, and two classes that watch a value from tick to tick. The
 * classes need their step before their getter, because only the step notices a new line or a new
 * score. Times are handed in by the caller; no clock is read here.
 */
#pragma once
#include "coaching/line.h"
#include "overlays/feeds/moment.h"

#include <memory>

namespace driving {
// The name is enough here, as the score is only held through a pointer; coach.cpp includes the
// full type to read it.
struct CornerScore;
}

// What the coach says and thinks.
namespace overlays {

// The weakness and the recommendation are set together or not at all.
struct SessionCoachData {
    std::int32_t lap_number = 0;
    std::optional<std::int32_t> last_lap_ms, best_lap_ms;
    coaching::MentalState focus_state = coaching::MentalState::calm;
    std::optional<std::string> weakness, recommendation;
};
constexpr auto description(Of<SessionCoachData>) {
    using R = SessionCoachData;
    return record("SessionCoachData", field<&R::lap_number>(), field<&R::last_lap_ms>(),
                  field<&R::best_lap_ms>(), field<&R::focus_state>(), field<&R::weakness>(),
                  field<&R::recommendation>());
}

// A new id means a new line on the screen; a line that goes on being said keeps the one it has.
struct CoachingMessageData {
    std::uint64_t id = 0;
    std::string text;
    std::uint8_t priority = 0;  // 0 critical to 3 low
    std::optional<std::string> category, corner_label, reason;
};
constexpr auto description(Of<CoachingMessageData>) {
    using R = CoachingMessageData;
    return record("CoachingMessageData", field<&R::id>(), field<&R::text>(), field<&R::priority>(),
                  field<&R::category>(), field<&R::corner_label>(), field<&R::reason>());
}

// Stays available after the corner: active turns false after four seconds, but the score remains
// the last one.
struct CornerScoreData {
    std::uint8_t corner_number = 0;
    std::string corner_name;
    float score = 0, delta = 0;
    bool active = false;  // the corner has just been left
    std::array<std::uint8_t, 3> tc_bands{};
};
constexpr auto description(Of<CornerScoreData>) {
    using R = CornerScoreData;
    return record("CornerScoreData", field<&R::corner_number>(), field<&R::corner_name>(), field<&R::score>(),
                  field<&R::delta>(), field<&R::active>(), field<&R::tc_bands>());
}

// The rate or the median can be missing while the threshold is known.
struct SteeringData {
    std::optional<float> rate, median;  // corrections a second
    float threshold = 0;
};
constexpr auto description(Of<SteeringData>) {
    using R = SteeringData;
    return record("SteeringData", field<&R::rate>(), field<&R::median>(), field<&R::threshold>());
}

[[nodiscard]] std::optional<SessionCoachData> session_coach(const Moment& now);
[[nodiscard]] std::optional<SteeringData> steering_smoothness(const Moment& now);

// The line that is being said; it stays a little longer, to be read.
class Subtitle {
public:
    // Needed while nobody speaks, too: only a step without a message takes an old line away.
    void step(const std::optional<coaching::CoachingMessage>& current, Instant now);
    // Refers to the member itself, so the next step can change or clear what it points to. Copy it
    // to keep it.
    [[nodiscard]] const std::optional<CoachingMessageData>& shown() const { return shown_; }

private:
    std::optional<CoachingMessageData> shown_;
    Instant last_said_;
    // Not reset when a line goes, so no id comes twice from one object. The first line gets 1.
    std::uint64_t count_ = 0;
};

// Notices when another score is published, and remembers when that was.
class LastCornerScore {
public:
    using Published = std::shared_ptr<const std::optional<driving::CornerScore>>;
    // Call it before corner_score with times from the same clock, as the age of the score is the
    // difference of the two.
    void step(Published score, Instant now);
    [[nodiscard]] std::optional<CornerScoreData> corner_score(const Moment& now) const;

private:
    // Holding the old score keeps it alive, so a new one cannot lie at the same address and be
    // taken for it.
    Published score_;
    std::optional<Instant> since_;  // none: it was there before we looked
};

}

#pragma once
#include "base/guarded.h"
#include "broadcast/camera/replay_tracker.h"
#include "broadcast/commentary/field_looks.h"
#include "broadcast/commentary/race_facts.h"
#include "broadcast/race_control/room.h"

namespace commentary {

struct BoothState {
    bool live = false;
    bool may_start = false;      // a model is loaded, and nobody uses it
    bool interruptible = false;  // what is on air, or being thought of, gives way to something more important
};

struct CallsStep {
    // What is on air ends first, and its turn is over.
    enum class Cut : std::uint8_t {
        none,
        new_session,  // the sound stops, and all that the booth remembers is of another session
        replay,       // one has begun or ended; the sound plays on
        major_event   // the sound stops. Only where it was interruptible
    };
    Cut cut = Cut::none;
    std::optional<BoothItem> item;  // a new turn
    std::uint64_t turn = 0;
};

// Finds what is worth a call, and decides what the booth says next, and when. The loop's tick only tries its
// lock, and nobody holds that while waiting; what a missed tick would have found, the next one finds.
class RaceCalls {
public:
    // With the director's requests for replays
    RaceCalls(std::uint64_t seed, TryOnly<broadcast::ReplayTracker> requests);
    ~RaceCalls();

    [[nodiscard]] CallsStep step(const RaceFacts& facts, const BoothState& booth);

    // From the booth. They do nothing for a turn that was cut.
    void turn_done(std::uint64_t turn, std::chrono::milliseconds lasted, bool was_silent = false);
    void finisher_called(std::uint64_t turn, std::uint16_t car, std::uint16_t position);
    [[nodiscard]] bool queue_is_empty();
    [[nodiscard]] FieldLooks looks();
    void reset();  // going live, or off air

    // From the stewards' room
    void penalty_published(const broadcast::PenaltyEvent& penalty);
    void penalties_polled(const broadcast::PollResponse& answer, Instant now);
    // For the leaderboard. From the loop: none while somebody else has the lock.
    [[nodiscard]] std::optional<std::set<std::int32_t>> disqualified();

private:
    struct State;
    TryOnly<broadcast::ReplayTracker> replay_requests_;
    Guarded<std::unique_ptr<State>> state_;
};

}

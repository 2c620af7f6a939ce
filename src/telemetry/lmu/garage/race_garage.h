#pragma once
#include "base/clock.h"
#include "base/guarded.h"

#include <cstdint>
#include <map>
#include <optional>
#include <string>

namespace telemetry::lmu {

// A race that the game has loaded, before anybody drives in it.
struct RaceGarage {
    std::string livery, track, session;  // the session may be empty
    std::uint8_t ambient_temp = 20;      // °C
    std::optional<std::uint8_t> track_temp;
    bool is_wet = false;
    std::uint64_t generation = 0;  // of the desk below: another one means that the game went on

    [[nodiscard]] std::string text() const;  // "Blue 7 at Spa (RACE1)"
};
// What decides about the setup: "Blue 7|RACE1|22|Some(31.0)|false"
[[nodiscard]] std::string race_garage_signature(const RaceGarage& garage);

// Where the poll leaves a garage for the loop, which hands it to the export of setups.
class RaceGarageDesk {
public:
    // The loop found the game's blocks standing still. True: nobody polls yet.
    bool see_frozen(Instant now);
    void see_live();
    [[nodiscard]] std::optional<RaceGarage> take();
    // The setup could not be written: the same garage is offered again, twice at most.
    void export_failed(const RaceGarage& garage);

    [[nodiscard]] bool is_armed(Instant now) const;
    [[nodiscard]] bool was_offered(const RaceGarage& garage) const;
    [[nodiscard]] std::uint64_t generation() const;  // counts how often the blocks came alive
    [[nodiscard]] bool take_retry();
    // False: the game went on meanwhile.
    bool offer(const RaceGarage& garage, Instant now);
    void end_poll(bool for_this_run);

private:
    struct Shared {
        std::optional<Instant> frozen_at;
        std::uint64_t generation = 0;
        std::optional<RaceGarage> offered;
        std::map<std::string, std::string> signatures;  // by track
        std::map<std::string, int> failures;            // by track and signature
        bool is_polling = false, is_stopped = false, retry = false;

        [[nodiscard]] bool is_armed(Instant now) const;
    };
    mutable Guarded<Shared> shared_;
};

}

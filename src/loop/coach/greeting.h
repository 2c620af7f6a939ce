#pragma once
#include "coaching/session_intro.h"
#include "loop/coach/intro_timer.h"
#include "telemetry/frame_tick.h"
#include "telemetry/step.h"

#include <memory>
#include <optional>
#include <string>
#include <utility>

namespace driving {
struct DriverSessionContext;
}

namespace loop {

// How a session is opened: the race engineer greets the driver, then the coach says what help there will be.
// That comes when he sets off, stands on the grid or there is something else to say, and he is known; late in
// any case.
class Greeting {
public:
    using Driver = std::shared_ptr<const std::optional<driving::DriverSessionContext>>;
    struct Moment {
        const telemetry::FrameTick& tick;
        const Driver& driver;
        bool sets_off = false;      // out of the pits, with this frame
        bool can_be_heard = false;  // the voice is loaded, or he reads
    };
    enum class Due : std::uint8_t { not_yet, before_other_lines, now };
    [[nodiscard]] Due step(const Moment& moment, double now);

    // Says it. `has_an_aim`: for this practice he has been given one.
    coaching::SessionIntro::Outcome say(coaching::MessageQueue& queue, const Moment& moment, bool has_an_aim,
                                        double now);
    [[nodiscard]] bool is_said() const { return intro_.done_at.has_value(); }
    // It opens the session; but nothing is held back for long when the store does not tell who drives.
    [[nodiscard]] bool holds_others_back(const telemetry::FrameTick& tick);

    void reset(telemetry::SessionBreak why);
    // A game may change its mind about the session right after the start.
    void begin_anew(double now);

private:
    [[nodiscard]] bool knows(const Driver& driver) const;
    void greet(coaching::MessageQueue& queue, const Moment& moment, bool has_an_aim, double now);

    IntroTimer timer_;
    coaching::SessionIntro intro_;
    std::optional<double> session_since_;
    bool is_due_ = false;  // as soon as he is known
    Driver greeted_;
    std::string words_;  // the last ones
    // ... and in what session on which track
    std::optional<std::pair<std::optional<telemetry::SessionKind>, std::string>> said_in_, introduced_in_;
    double introduced_at_ = 0;
};

}

#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace driving {

struct DrivingSnapshot;

// Something that costs the driver time lap after lap.
struct Weakness {
    std::string_view kind;  // "corner_exit", the end of its text keys
    std::size_t faults = 0;
    float severity = 0;               // of a fault in the middle, up to 1
    double loss = 0;                  // s a lap
    bool is_at_least = false;         // ... or more
    std::vector<std::string> places;  // where it costs most, three at most
    bool is_minor = false;            // another corner costs more than the first of them

    [[nodiscard]] bool is_worth_a_word() const { return loss >= 0.05; }
    [[nodiscard]] double impact() const { return static_cast<double>(faults) * severity * loss; }
    // The one kind whose stored name and advice are not spelt as its spoken name
    [[nodiscard]] std::string_view stored_kind() const {
        return kind == "steering_smoothness" ? "steering_smooth" : kind;
    }
    [[nodiscard]] std::string advice_key() const { return std::string("weakness.").append(stored_kind()); }
};
[[nodiscard]] std::optional<coaching::CoachingMessage> weakness_line(const std::vector<Weakness>& worst,
                                                                     const Texts& texts);

// Sums up the faults that other analyses see in a session, and names the worst every fifth lap.
//
//     all.get<Weaknesses>().note(tick.track.key, {.kind = "corner_exit", .severity = 0.7F, .loss = 0.25F});
class Weaknesses {
public:
    struct Fault {
        std::string_view kind;
        float severity = 0;       // up to 1
        float loss = 0;           // s
        std::uint8_t corner = 0;  // its number; 0: the whole lap
        std::string place{};      // ... and its name
    };
    void note(const std::string& track, const Fault& fault);
    // He has put it right.
    void forget(const std::string& track, std::string_view kind, std::uint8_t corner);

    void judge(const Tick& tick, Lines& lines, Analyses& all);
    void lap_done(const Tick& tick);
    void publish(const Tick& tick, DrivingSnapshot& snapshot) const;

    // The three that cost most. Together they promise no more than the driver has shown can be gained.
    [[nodiscard]] std::vector<Weakness> worst(const std::string& track,
                                              std::optional<double> shown_gain) const;
    // The driver has heard of the same weakness, at the same place, or what to work on from the corner coach.
    [[nodiscard]] bool was_told(const coaching::CoachingMessage& line) const;
    void tell(NamedValues values) { told_ = std::move(values); }  // of such a line

private:
    struct Sum {
        std::size_t faults = 0;
        float severity = 0;
        double loss = 0;
    };
    using Places = std::map<std::uint8_t, Sum>;  // by corner
    struct Seen {
        std::map<std::string_view, Places> kinds;
        std::size_t laps = 1;              // with the one that is being driven
        std::optional<double> shown_gain;  // s a lap
        std::shared_ptr<const Weakness> top;
        std::uint8_t costliest_corner = 0;            // whatever goes wrong there
        std::map<std::uint8_t, std::string> names{};  // of the corners, in the language that he hears now
    };
    [[nodiscard]] static Weakness per_lap(std::string_view kind, const Places& places, const Seen& seen);
    void follow_corners(const Tick& tick);
    void rank(const std::string& track);

    std::map<std::string, Seen> tracks_;
    Cooldown rest_{300};
    NamedValues told_;         // in this session
    bool is_coached_ = false;  // the corner coach has found something to work on
};

}

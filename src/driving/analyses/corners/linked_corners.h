#pragma once
#include "driving/analyses/corners/corner_links.h"
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <utility>

namespace driving {

// Corners that are driven as one: says on the way to them how to take them, and behind them which of the two
// to favour.
class LinkedCorners {
public:
    void observe(const Tick& tick);
    void judge(const Tick& tick, Lines& lines);
    void lap_done(const Tick&) { first_.reset(); }
    void new_session();  // the best passes stay

    // Through both corners
    struct Pass {
        float first_s = 0, second_s = 0;
        float exit_speed = 0, entry_speed = 0;  // km/h, out of the first and into the second

        [[nodiscard]] float seconds() const { return first_s + second_s; }
    };
    enum class Advice : std::uint8_t { sacrifice_first, push_first, smooth_transition, none };

private:
    struct First {
        std::uint8_t corner;
        float seconds, exit_speed;
        bool is_clean;
    };
    struct Told {
        Cooldown line{180};
        Advice advice = Advice::none;
    };
    void announce(const Tick& tick, Lines& lines);
    void judge_pass(const Tick& tick, Lines& lines);
    void tell(const CornerLink& link, Advice advice, std::optional<float> lost, const Tick& tick,
              Lines& lines);

    std::shared_ptr<const CornerList> corners_;
    std::vector<CornerLink> links_;
    std::string car_;
    // By where the pair begins and ends: another list may have other numbers.
    std::map<std::pair<std::uint32_t, std::uint32_t>, Pass> best_;

    std::optional<First> first_;         // the corner that was left last
    std::map<std::uint8_t, Told> told_;  // by the first corner
    std::optional<std::uint8_t> approached_;
    std::map<std::uint8_t, int> approaches_;
};

}

#include "driving/analyses/rivals/defending.h"

#include "driving/analyses/phrases.h"
#include "driving/analyses/radio/radio.h"
#include "driving/tick/analyses.h"
#include "driving/tick/race_moment.h"

#include <fmt/core.h>

#include <array>
#include <utility>

namespace driving {

using coaching::Priority;

namespace {

using Mode = Defending::Mode;

Mode mode_at(float gap) {
    return gap < 0.8F   ? Mode::critical_defense
           : gap < 1.5F ? Mode::defensive_line
           : gap < 3    ? Mode::awareness
                        : Mode::optimal_line;
}

struct Call {
    std::string_view key;
    Priority priority;
};

// By the new mode, from the farthest to the nearest
std::optional<Call> call_for_change(std::optional<Mode> before, Mode now) {
    constexpr std::array<std::string_view, 4> first{"", "def.mode_awareness", "def.mode_defensive",
                                                    "def.mode_critical"},
        nearer{"", "def.trans_awareness", "def.trans_defensive", "def.trans_critical"},
        farther{"def.trans_clear", "def.trans_ease", "def.trans_deescalate", ""};
    constexpr std::array priorities{Priority::low, Priority::low, Priority::medium, Priority::high};
    const auto at = static_cast<std::size_t>(now);
    if (before == now || (!before && now == Mode::optimal_line)) return std::nullopt;
    if (!before) return Call{first[at], priorities[at]};
    return Call{(now > *before ? nearer : farther)[at], priorities[at]};
}

}

bool Defending::matters(const Tick& tick) {
    return tick.analysis_enabled && may_fight(tick) && tick.frame.lap_number >= 3;
}

void Defending::judge(const Tick& tick, Lines& lines, Analyses& all) {
    constexpr int long_enough = 6;
    if (all.get<Radio>().place().is_about_to_hear(tick)) return;
    const auto& behind = tick.place.behind;
    if (!behind) {
        mode_.reset();
        critical_ = 0;
        return;
    }
    // What was said of another car is no measure, and one that is there in its place is no threat yet.
    if (const auto before = std::exchange(car_, behind->id); before && before != behind->id) {
        mode_ = std::min(mode_at(behind->gap), Mode::awareness);
        critical_ = 0;
        told_gap_ = 0;
    }
    const Mode now = mode_at(behind->gap);
    const auto before = std::exchange(mode_, now);
    critical_ = now == Mode::critical_defense ? critical_ + 1 : 0;
    const auto words = gap_phrase(behind->gap);
    if (!words || !pause_.is_due(tick.now)) return;

    constexpr float worth_a_word_s = 0.3F;
    auto call = call_for_change(before, now);
    const bool has_dropped_back = told_gap_ > 0 && behind->gap - told_gap_ >= worth_a_word_s;
    if (call && now < before && !has_dropped_back) return;  // from what the driver was told
    if (!call && now == Mode::defensive_line && pause_.started && told_gap_ - behind->gap > worth_a_word_s)
        call = Call{"def.closing", Priority::high};
    if (!call && critical_ >= long_enough && !std::exchange(has_reminded_, true))
        call = Call{told_gap_ > 0 ? "def.critical_reminder" : "def.mode_critical", Priority::high};
    if (!call) return;
    pause_.start(tick.now);
    lines.add({.key = std::string(call->key),
               .values = {{"p", std::to_string(tick.place.position + 1)},
                          {"gap", *words},
                          {"geo", ""},
                          {"cost", ""}},
               .priority = call->priority},
              [gap = behind->gap](Defending& self) { self.told_gap_ = gap; });
}

}

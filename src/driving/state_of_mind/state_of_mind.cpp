/*
 * Turns the signs into one mental state in two stages. `step` smooths three of the signs, lets the
 * chosen mood take effect once it has held for its patience, and then asks `choose` for the next.
 * A changed choice restarts the clock with a new `patience`.
 */
#include "driving/state_of_mind/state_of_mind.h"

#include <algorithm>

namespace driving {
namespace {

// How long a mood has to hold, in seconds. Who has just made a mistake is upset sooner.
double patience(MentalState before, MentalState next, bool is_shaken) {
    using enum MentalState;
    const double hurry = is_shaken ? 0.5 : 1;
    switch (next) {
        case flow: return 12;
        case tilt: return 6 * hurry;
        case pressing: return (before == calm ? 12 : before == flow ? 2.5 : 6) * hurry;
        case calm:
            if (before == pressing) return 16;
            [[fallthrough]];
        case hesitant: break;
    }
    return before == flow ? 2.5 : 6;
}

}

MentalState StateOfMind::step(const Signs& signs, double seconds) {
    constexpr double least_choice_s = 4;
    // A step of 0.2 s closes 5% of the gap; the cap at 1 keeps one of more than 4 s from
    // overshooting.
    const float share = static_cast<float>(std::min(seconds * 0.25, 1.0));
    const auto follow = [&](float Signs::*sign) { smooth_.*sign += share * (signs.*sign - smooth_.*sign); };
    follow(&Signs::calm);
    follow(&Signs::overdriving);
    follow(&Signs::holding_back);

    chosen_s_ += seconds;
    if (chosen_s_ >= patience_s_) now_ = next_;
    // A choice stands for at least 4 s, even where its patience is 2.5 s.
    if (chosen_s_ < least_choice_s) return now_;
    if (const MentalState choice = choose(signs); choice != next_) {
        next_ = choice;
        chosen_s_ = 0;
        patience_s_ = patience(now_, choice, signs.is_shaken);
    }
    return now_;
}

MentalState StateOfMind::choose(const Signs& signs) const {
    // While `may_tilt` holds, tilt begins below 0.5 calm and above 0.7 overdriving, but lasts
    // below 0.7 and above 0.5.
    const float ease = now_ == MentalState::tilt ? 0.2F : 0;  // who is upset stays so for longer
    if (signs.may_tilt && smooth_.calm < 0.5F + ease && smooth_.overdriving > 0.7F - ease)
        return MentalState::tilt;
    if (signs.calm_laps >= 3 && !signs.is_coached && smooth_.calm > 0.8F) return MentalState::flow;
    constexpr float plainly = 0.1F;
    if (smooth_.overdriving > std::max(0.5F, signs.usual_overdriving + plainly)) return MentalState::pressing;
    if (smooth_.holding_back > 0.5F) return MentalState::hesitant;
    return MentalState::calm;
}

}

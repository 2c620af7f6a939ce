/*
 * Turns a change of mental state into the key of a line and mutes repeats and reversals. A
 * proposed key counts as spoken only after the queue has accepted it and the voice has received
 * it, so a line dropped on the way mutes nothing.
 */
#include "loop/coach/mental_lines.h"

#include "base/log.h"

#include <algorithm>
#include <string_view>
#include <utility>

namespace loop {
namespace {

std::string key_for(MentalState before, MentalState now) {
    if (before == MentalState::flow) return {};  // whoever leaves the flow is not told so
    switch (now) {
        case MentalState::flow: return "mental.flow";
        case MentalState::pressing: return "mental.pressing";
        case MentalState::hesitant: return "mental.hesitant";
        case MentalState::tilt: return "mental.tilt";
        case MentalState::calm: break;
    }
    // Back to calm, the key comes from the state that was left: tilt gives "mental.tilt_recovery".
    return before == MentalState::calm ? "" : key_for(MentalState::calm, before) + "_recovery";
}

std::string_view base_key(std::string_view key) {
    constexpr std::string_view suffix = "_recovery";
    if (key.ends_with(suffix)) key.remove_suffix(suffix.size());
    return key;
}

}

std::string MentalLines::step(MentalState state, double now) {
    constexpr double mute_s = 90;
    if (state == last_) return {};
    std::string key = key_for(std::exchange(last_, state), state);
    if (key.empty()) return {};
    const auto same =
        std::ranges::find(spoken_, base_key(key), [](const Spoken& s) { return base_key(s.key); });
    const bool is_promise = key == "mental.flow";  // to keep quiet
    // Tilt spoken at 100 mutes its recovery until 190. A clock that has gone back lifts the mute,
    // except for the flow line.
    if (same == spoken_.end() || (!is_promise && (now < same->at || now - same->at >= mute_s))) return key;
    log_info("[FOCUS] CVX-5274 muted {}: {} {} spoken {:.0f}s ago", key,
             same->key == key ? "repeats" : "reverses", same->key, now - same->at);
    return {};
}

void MentalLines::accepted(const std::string& key) {
    // A recovery replaces the line it answers if that one still waits.
    std::erase(pending_, std::string(base_key(key)));
    pending_.push_back(key);
}

void MentalLines::handed_over(const std::string& key, double now) {
    if (std::erase(pending_, key) == 0) return;
    std::erase_if(spoken_, [&](const Spoken& s) { return base_key(s.key) == base_key(key); });
    spoken_.push_back({key, now});
}

}

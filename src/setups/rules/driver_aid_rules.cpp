#include "setups/rules/rules.h"

namespace setups::rules {
namespace {

struct Verdict {
    Kind kind;
    std::uint8_t confidence;
    std::string_view description, recommendation;
};
struct Aid {
    std::string_view area, value_name, rate_key, level_key;
    SetupParameter lever;
    float leaned_on_above;  // activations a lap
    Verdict opportunity, refinement, can_lower;
};
constexpr Aid traction_control{
    "TC",
    "tc",
    "tc_activations_per_lap",
    "tc_level",
    TcLevel,
    15,
    {Kind::tc_technique_opportunity, 70, "tc_high_technique", "throttle_gradual_exit"},
    {Kind::tc_technique_refinement, 65, "tc_refine", "tc_delay_throttle"},
    {Kind::tc_can_lower, 65, "tc_can_lower", "tc_lower_levels"}};
constexpr Aid anti_lock{"ABS",
                        "abs",
                        "abs_activations_per_lap",
                        "abs_level",
                        AbsLevel,
                        12,
                        {Kind::abs_technique_opportunity, 70, "abs_high_technique", "brake_progressive"},
                        {Kind::abs_technique_refinement, 60, "abs_refine", "abs_trail_earlier"},
                        {Kind::abs_can_lower, 65, "abs_can_lower", "abs_lower_levels"}};

struct Use {
    const AidLaps& laps;
    std::int32_t level;
    const std::array<std::uint32_t, 3>& faults;  // of the foot
    bool is_a_matter_of_balance = false;

    [[nodiscard]] float on_last_lap() const { return *(laps.activations().end() - 1); }
};

const Verdict* verdict_on(const Aid& aid, const Use& use) {
    if (use.on_last_lap() > aid.leaned_on_above) {
        if (use.faults[0] + use.faults[1] + use.faults[2] >= 3) return &aid.opportunity;
        return use.is_a_matter_of_balance ? nullptr : &aid.refinement;
    }
    const LastFew<4>& calls = use.laps.calls_for_it();
    const bool is_idle = calls.size() >= 2 && std::ranges::all_of(calls, [](float each) { return each < 3; });
    return use.level >= 3 && is_idle ? &aid.can_lower : nullptr;
}

IssueList judge(const Window& window, const Aid& aid, const Use& use) {
    const Verdict* verdict = use.laps.activations().size() > 0 ? verdict_on(aid, use) : nullptr;
    if (!verdict) return {};
    return {
        {.kind = verdict->kind,
         .category = Category::electronics,
         .severity = Severity::low,
         .confidence = verdict->confidence,
         .affected_area = std::string(aid.area),
         .description = window.describe(verdict->description,
                                        {{std::string(aid.value_name), decimals(use.on_last_lap(), 0)},
                                         {"level", std::to_string(use.level)}}),
         .recommendation = window.advise(verdict->recommendation),
         .action = verdict == &aid.can_lower ? std::optional(decrease(aid.lever)) : std::nullopt,
         .evidence = {{aid.rate_key, use.on_last_lap()}, {aid.level_key, static_cast<float>(use.level)}}}};
}

}

IssueList driver_aids(const Window& window) {
    if (window.sample_count <= 4) return {};
    const std::uint64_t front = window.events[Event::front_lockup], rear = window.events[Event::rear_lockup];
    IssueList issues =
        judge(window, traction_control, {window.laps.tc, window.tc_level, window.tc_technique_events});
    issues += judge(window, anti_lock,
                    {window.laps.abs, window.abs_level, window.abs_technique_events,
                     front > 2 * rear || rear > 2 * front});
    return issues;
}

}

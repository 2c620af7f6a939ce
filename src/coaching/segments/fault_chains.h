#pragma once
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

// One fault sets off others: who brakes too late misses the apex. Only the first is worth practising.
namespace coaching {

enum class FaultKind : std::uint8_t {
    braked_late,
    braked_early,
    corrections,
    early_throttle,
    oversteer,
    understeer,
    missed_apex,
    slow_exit,
    cold_tyres,
    lifted
};

struct FaultEvent {
    FaultKind kind = FaultKind::braked_late;
    double time = 0;  // s
    float severity = 0;
    std::string location;  // may be empty
};

// Events by their place in the list that was explained
struct FaultChain {
    std::size_t trigger = 0;
    std::vector<std::size_t> follow_ups;
    std::string
        sentence;  // in English, for logs: "Braked too late at Turn 4. That's why you missed the apex."
};

// `events` are in the order of their time. One chain for each that may set off others, whether it did or not.
[[nodiscard]] std::vector<FaultChain> explain_fault_chains(std::span<const FaultEvent> events);

}

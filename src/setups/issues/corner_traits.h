#pragma once
#include "database/corners/corner_performance.h"
#include "setups/issues/setup_issue.h"

#include <span>

class Texts;

// Corners in which the car slides the same way lap after lap, and loses time by it.
namespace setups {

struct CornerTrait {
    std::uint8_t corner = 0;
    float slip_balance = 0;  // below 0: understeer
    float time_loss = 0;     // s
    float sign_share = 0;    // of its laps
    std::uint8_t confidence = 0;
};
// Also logs the corners whose loss goes with a driver aid.
[[nodiscard]] std::vector<CornerTrait> corner_traits(std::span<const database::CornerTechnique> passes);

// When they agree, a bar is too stiff. When they do not, the worst of those that go against the rest is the
// driver's to cure.
[[nodiscard]] std::optional<SetupIssue> issue_from_traits(std::span<const CornerTrait> traits,
                                                          const Texts& texts);

}

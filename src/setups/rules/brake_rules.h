#pragma once
#include "base/clock.h"
#include "setups/rules/window.h"

namespace setups::rules {

// Who has moved the brake bias one way does not move it back for ten minutes.
class BiasCooldown {
public:
    static constexpr int seconds = 600;
    // How long ago the opposite was advised, while that still counts.
    [[nodiscard]] std::optional<int> blocks(SetupDirection direction, Instant now) const;
    void stamp(SetupDirection direction, Instant now) { last_ = {direction, now}; }

private:
    std::optional<std::pair<SetupDirection, Instant>> last_;
};

// Moves the bias away from the axle that does most of the locking.
class LockupRule {
public:
    [[nodiscard]] IssueList judge(const Window& window, Instant now);

private:
    BiasCooldown bias_;
};

// Hot brakes want more air, else less work; cool ones less drag, and cold tyres their heat.
class BrakeHeatRule {
public:
    [[nodiscard]] IssueList judge(const Window& window, Instant now);
    void new_session() { ducts_ = {}; }

private:
    struct Axle;
    struct DuctAdvice {
        SetupDirection direction;
        std::int32_t lap;
    };
    [[nodiscard]] IssueList overheating(const Axle& axle, Instant now);
    [[nodiscard]] IssueList warming_the_tyres(const Axle& rear);
    [[nodiscard]] IssueList too_open(const Axle& axle);
    [[nodiscard]] bool move_duct(const Axle& axle, SetupDirection direction);

    BiasCooldown bias_;
    PerAxle<std::optional<DuctAdvice>> ducts_;
};

}

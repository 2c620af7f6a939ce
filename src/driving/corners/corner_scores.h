#pragma once
#include "database/corners/corner_performance.h"
#include "driving/corners/corner_sampler.h"
#include "driving/session_figures.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace driving {

// A corner that has just been driven through.
struct CornerPass {
    names::CornerDefinition corner;
    database::CornerPerformance row;
    database::CornerMeasures measures;
    bool lap_valid = false;
    // s, against his best pass in such weather; absent for the first one, and on a lap on which it turns
    std::optional<float> loss;
    std::optional<float> loss_behind_apex;  // the same, from there to the exit
};

// The latest verdict, for the overlays.
struct CornerScore {
    std::uint8_t corner_number = 0;
    std::string corner_name;
    float score = 0;  // 0 to 10
    float delta = 0;  // s
    // Whether traction control was at work for less than 20, 10 and 30 % of the corner: 0 no, 1 yes, 2
    // unknown
    std::array<std::uint8_t, 3> tc_bands{2, 2, 2};
};

// Judges how each corner was driven against the driver's own best.
class CornerScores {
public:
    struct Driven {
        std::string track, car;  // as they are stored
        bool is_wet = false;
        bool weather_turned = false;  // on this lap, which is like no other then
    };
    CornerPass judge(const CornerSampler& corner, const Driven& driven);

    // By mean loss, the worst first.
    [[nodiscard]] std::vector<std::uint8_t> worst_corners(std::size_t most, float least_loss) const;
    [[nodiscard]] const std::array<std::optional<CornerLoss>, 3>& worst_three() const { return worst_three_; }

private:
    struct Losses {
        std::uint32_t passes = 0;
        float sum = 0;

        [[nodiscard]] float mean() const { return sum / static_cast<float>(passes); }
    };
    void rank();
    // None while there is nothing to compare with. What is better becomes the best.
    static std::optional<float> loss_against(std::map<std::uint8_t, double>& best, double time,
                                             const CornerPass& pass);

    struct Bests {
        std::map<std::uint8_t, double> whole, behind_apex;  // s, of valid passes
    };
    std::array<Bests, 2> bests_;  // in the dry, in the wet
    std::map<std::uint8_t, Losses> losses_;
    std::array<std::optional<CornerLoss>, 3> worst_three_;
};

// None while there is nothing to compare the pass with.
[[nodiscard]] std::optional<CornerScore> score_of(const CornerPass& pass);

}

#pragma once
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace driving {

// Whether the driver is slowest where the best lap was. A corner without one clear slowest point is judged by
// its inside kerb, once the driver has shown that it is taken.
class ApexHits {
public:
    void judge(const Tick& tick, Analyses& all);
    void lap_done(const Tick& tick, Lines& lines);

private:
    struct Sample {
        double at;
        float distance, speed;
        std::optional<float> inside;  // m, of the best lap's line
    };
    struct Pass {
        names::CornerDefinition corner;
        std::vector<Sample> samples = {};
        bool knows_kerbs = true, touched_kerb = false, was_held_up = false;
    };
    struct Verdict {
        std::uint8_t corner;
        bool is_hit, by_kerb, touched_kerb;
    };
    struct Corner {
        std::string label;
        std::uint32_t passes = 0, hits = 0;
        std::uint32_t kerb_passes = 0, kerb_touches = 0;  // also before it was known as kerbed
        bool is_known_as_kerbed = false;

        [[nodiscard]] double hit_rate() const { return 100.0 * hits / passes; }
    };
    [[nodiscard]] static const Sample& slowest_near(float distance, const std::vector<Sample>& samples,
                                                    float lowest);
    static void add_sample(Pass& pass, const Tick& tick, Analyses& all);
    void finish(const Pass& pass, const Tick& tick);
    void judge_by_speed(const Pass& pass, const Sample& apex, float later);
    void judge_by_kerb(const Pass& pass);
    void count(const Verdict& verdict);
    [[nodiscard]] const Corner* worst_of_lap() const;
    void log_lap(double rate) const;

    std::vector<Pass> under_way_;  // corners may overlap
    struct Place {
        double at;
        float distance;
    };
    std::optional<Place> before_;
    std::map<std::uint8_t, Corner> corners_;
    std::vector<Verdict> lap_;
    bool is_praised_ = false;
};

}

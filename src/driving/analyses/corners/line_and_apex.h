#pragma once
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <map>
#include <optional>
#include <string_view>

namespace driving {

// A pass beside the best lap: too slow at the apex, or off its line, whichever is worse.
class LineAndApex {
public:
    void observe(const Tick& tick);
    void judge(const Tick& tick, Lines& lines) const;

private:
    // Of metres beside the line
    struct Offsets {
        float sum = 0, sizes = 0;
        int count = 0;

        void add(float offset);
        [[nodiscard]] bool keep_to_one_side() const;
    };
    struct Pass {
        double seen_at = 0;
        Offsets all, inside, on_straight;
        float right_is_positive = 0;  // by its sign: the games do not agree on the axes of their worlds
        int kerb_frames = 0, on_kerb = 0;

        [[nodiscard]] std::string_view off_line_key() const;
        [[nodiscard]] std::string_view kerb_note(const names::CornerDefinition& corner,
                                                 const Tick& tick) const;
    };
    std::map<std::uint8_t, Pass> passes_;  // the latest of each corner
};

}

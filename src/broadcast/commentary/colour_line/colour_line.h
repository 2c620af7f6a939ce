#pragma once
#include "ai_coach/language_model/engine.h"
#include "broadcast/commentary/colour_line/checks.h"
#include "broadcast/commentary/turn.h"
#include "tracks/track_briefings.h"

#include <functional>

class BlockingPool;

namespace commentary {

// A sentence about a race in which nothing happens, by the language model.
struct ColourWriter {
    using Generate = std::function<Result<std::string>(const ai_coach::Generation&)>;

    const ColourLineChecks& checks;
    const tracks::TrackBriefings& briefings;
    Generate generate;  // the loaded model
    BlockingPool& pool;
    const Clock& clock;

    // An error says why nothing is said. It waits for the model, which a cut of the turn stops.
    [[nodiscard]] Result<std::string> colour_line(const Discussion& talk, const Turn& turn) const;

private:
    [[nodiscard]] Result<std::string> commentary_generate(ai_coach::Generation asked, const Turn& turn) const;
};

}

#pragma once
#include "base/pattern.h"
#include "broadcast/commentary/items.h"

#include <set>

namespace tracks {
struct TrackBriefing;
}

namespace commentary {

// Whom and what the booth knows, besides the facts that a prompt named.
struct KnownToTheBooth {
    CarList cars;
    const tracks::TrackBriefing* track = nullptr;
};

// Nothing that a language model wrote goes on air unchecked: one short sentence, whose names and numbers are
// those of its facts.
class ColourLineChecks {
public:
    [[nodiscard]] static Result<ColourLineChecks> read();

    // The reply as a line to speak, or why it is refused.
    [[nodiscard]] Result<std::string> check_colour_line(std::string_view reply, std::string_view facts,
                                                        const KnownToTheBooth& known) const;
    // Refuses names, car numbers and standings that nobody vouches for.
    [[nodiscard]] Result<> hallucination_guard(std::string_view text, const KnownToTheBooth& known) const;

private:
    using Words = std::set<std::string, std::less<>>;

    ColourLineChecks(Words common_words, std::string_view famous_names);

    Words common_words_;  // that may stand where a name could
    Pattern famous_name_;
};

}

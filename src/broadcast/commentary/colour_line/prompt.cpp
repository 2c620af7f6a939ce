/*
 * Writes the facts that the model may use, a heading and then one line per car. The check of
 * spelled numbers counts these line ends to learn how many cars there are, so a change of the
 * layout changes that check.
 */
#include "broadcast/commentary/colour_line/prompt.h"

#include "base/record/json.h"
#include "base/text.h"
#include "broadcast/commentary/lines/english.h"
#include "broadcast/commentary/names.h"

#include <fmt/format.h>

namespace commentary {

std::string colour_line_facts(std::span<const StandingsEntry> cars) {
    std::string facts = "FACTS:\n";
    for (const StandingsEntry& car : cars) {
        const std::string quoted = json_quoted(spoken_driver_name(car.name));
        // JSON quoting keeps a name inside its quotes and on its line. Angle brackets are escaped
        // as well, so a name cannot form a tag.
        const std::string name = replace_all(replace_all(quoted, "<", "\\u003c"), ">", "\\u003e");
        facts += fmt::format("- {} runs {}", name, english_ordinal_words(car.race_position));
        // The leader has nobody ahead, and for others an unknown gap is left out.
        if (car.race_position > 1 && car.gap_ms)
            facts += fmt::format(", {} seconds behind the car ahead",
                                 gap_seconds_text(static_cast<std::int32_t>(*car.gap_ms)));
        facts += ".\n";
    }
    return facts;
}

}

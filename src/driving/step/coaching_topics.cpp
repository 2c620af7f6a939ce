/*
 * Gathers the distinct topics from the analysis table, the corner coach and the session review
 * into one list, in that order, keeping the first of any duplicates.
 */
#include "driving/step/coaching_topics.h"

#include "driving/sessions/session_review.h"
#include "driving/tick/analyses.h"
#include "driving/tick/analysis.h"

#include <algorithm>
#include <array>

namespace driving {

std::vector<Topic> coaching_topics() {
    // What no analysis has found for him
    constexpr std::array corner_coach{Topic{3, "level3_corner_entry"}, Topic{3, "level3_racing_line"}};
    std::vector<Topic> topics;
    const auto add = [&](const Topic& topic) {
        // Rows without a category, such as PedalLog, add nothing here. The level counts too:
        // TyrePressure's {1, "tire_management"} merges with TyreHeat's, but its level 4 ask stays
        // separate.
        if (!topic.category.empty() && std::ranges::find(topics, topic) == topics.end())
            topics.push_back(topic);
    };
    for (const Analysis& row : analysis_table()) add({row.gate.level, row.gate.category});
    // A second pass, so that the rows' own topics all come before those they merely watch for or
    // ask about.
    for (const Analysis& row : analysis_table()) {
        add({1, row.gate.watches_for});
        std::ranges::for_each(row.gate.asks, add);
    }
    std::ranges::for_each(corner_coach, add);
    std::ranges::for_each(review_topics, add);
    return topics;
}

}

#pragma once
#include "base/texts.h"
#include "coaching/segments/action_table.h"
#include "coaching/segments/loop_action.h"
#include "coaching/segments/segment.h"
#include "database/coaching/focus_outcomes.h"

namespace coaching {

// What the store says that a corner lacks, as the driver is told of it.
struct StoredLesson {
    Advice advice;
    NamedValues values;
    std::string text;  // "Les Combes: throttle 46 meters earlier."
};
// None: the row is damaged, or about a matter that is gone.
[[nodiscard]] std::optional<StoredLesson> stored_lesson(const database::CauseLossRow& row,
                                                        const Texts& texts);

// Of a pass. What costs less is nothing to begin another session with: most of it was chance.
inline constexpr double worth_keeping_s = 0.1;
[[nodiscard]] double loss_of_pass(const database::CauseLossRow& row);

// What the row's corner is called by now: the driver may have chosen another language, or numbers for names.
// None: it is gone, or has another number.
[[nodiscard]] std::optional<std::string> name_today(const database::CauseLossRow& row,
                                                    std::span<const Segment> segments);

}

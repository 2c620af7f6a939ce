#pragma once
#include "coaching/line.h"
#include "coaching/practice/judgement.h"
#include "names/games.h"

// The lines that the corner coach offers to the queue, which chooses their words.
namespace coaching {

// Whose gears are meant: some trucks count half ones.
struct Gearbox {
    names::GameKind game = names::GameKind::ACC;
    std::string_view car;

    [[nodiscard]] int as_shown(int gear) const;
};

// `category`: "loop_action"
[[nodiscard]] CoachingMessage new_loop_line(std::string key, NamedValues values, std::string_view category,
                                            int level, const std::string& corner);
// False: the advice is void, as the driver knows both gears by one number.
[[nodiscard]] bool normalize_line_gears(NamedValues& values, const Gearbox& gearbox);

// `category`: "loop_feedback", "loop_summary"
[[nodiscard]] std::optional<CoachingMessage> build_loop_feedback_line(const Feedback& feedback,
                                                                      const JudgedPass& pass,
                                                                      std::string_view category,
                                                                      const Texts& texts,
                                                                      const Gearbox& gearbox);
// The sentence that explains it. Praise is explained only where the driver has really done what was asked.
[[nodiscard]] std::string why_key_of(const Feedback& feedback, const JudgedPass& pass,
                                     const TechniqueLog& technique);
// It rests on the pedals of a dry lap.
[[nodiscard]] bool is_lift_feedback_line(const CoachingMessage& line);

}

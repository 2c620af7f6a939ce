#pragma once
#include "ai_coach/answers/session_summary.h"
#include "base/result.h"

#include <span>
#include <string_view>

// What the language model is told before a free question: assets/prompts/. Always in English, with a
// paragraph that names the language of the answer.
namespace ai_coach {

[[nodiscard]] Result<std::string> build_session_summary_prompt(const SessionSummary& session,
                                                               std::string_view language);
// As far as it is the same for each question
[[nodiscard]] Result<std::string> beginning_of_session_prompt(std::string_view language);
[[nodiscard]] Result<std::string> build_education_prompt(std::string_view language);  // without a session

[[nodiscard]] std::string language_instruction(std::string_view code);  // empty for English
[[nodiscard]] std::string_view language_name_for_code(std::string_view code);
[[nodiscard]] std::string lap_seconds_or_dash(float seconds);
// As the driver reads them on his pages
[[nodiscard]] float his_fuel(const SessionSummary& session, float litres);
[[nodiscard]] float his_degrees(const SessionSummary& session, float celsius);
// Without the flat tyres
[[nodiscard]] std::optional<float> average_of_valid_readings(
    const std::optional<std::array<float, 4>>& pressures);

}

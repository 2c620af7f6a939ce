#pragma once
#include "base/record/describe.h"

#include <array>
#include <optional>
#include <string>
#include <string_view>

// Every voice is a person, with a first name that fits the language: M1 is James in English, Marco in
// Italian.
namespace voice {

struct PersonaNames {
    std::array<std::string, 15> male, female;  // of the five voices, then of their ten blends
};
constexpr auto description(Of<PersonaNames>) {
    return record("PersonaNames", field<&PersonaNames::male>(required),
                  field<&PersonaNames::female>(required));
}

// `language`: "en". Null for one without names.
[[nodiscard]] const PersonaNames* persona_names_for_language(std::string_view language);
// `voice_id`: "F2", or "M13" for a blend of M1 and M3.
[[nodiscard]] std::optional<std::string> voice_persona_name(std::string_view voice_id,
                                                            std::string_view language);

}

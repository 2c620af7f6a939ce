#pragma once
#include <string>

class Texts;

namespace database {

// The description and the recommendation of a finding are stored in the language of that day. This is the
// same in today's. A sentence whose words have changed since stays as it is.
[[nodiscard]] std::string advice_in_todays_language(const Texts& texts, const std::string& stored);
// Its figures are stored in metric units, too. `advice` is in today's language.
[[nodiscard]] std::string advice_in_imperial_units(const Texts& texts, const std::string& advice);

}

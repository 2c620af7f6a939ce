#pragma once
#include "base/record/describe.h"

namespace setups {

// Records, lists, numbers and texts as ACC's setup files have them: a line for each value, two blanks for
// each level, and no line end after the last brace.
[[nodiscard]] std::string indented_json(const records::Type& type, const void* value);

}

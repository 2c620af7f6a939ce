#pragma once
#include <string>

class Texts;

namespace coaching {

// A difference in time: "a few tenths"
[[nodiscard]] std::string delta_phrase(const Texts& texts, double seconds);

}

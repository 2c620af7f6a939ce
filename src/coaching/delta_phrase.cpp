/*
 * Puts a time difference into rough words and drops its sign, so callers have to say which way it
 * goes: -0.3 becomes qual.delta.few_tenths, 1.5 becomes qual.delta.n_seconds with 2.
 */
#include "coaching/delta_phrase.h"

#include "base/texts.h"

#include <fmt/core.h>

#include <cmath>

namespace coaching {

std::string delta_phrase(const Texts& texts, double seconds) {
    const double size = std::fabs(seconds);
    if (size < 0.15) return texts.translate("qual.delta.tenth");
    if (size < 0.25) return texts.translate("qual.delta.two_tenths");
    if (size < 0.45) return texts.translate("qual.delta.few_tenths");
    if (size < 0.75) return texts.translate("qual.delta.half_second");
    if (size < 1.5) return texts.translate("qual.delta.about_second");
    return texts.translate("qual.delta.n_seconds", {{"n", fmt::format("{:.0f}", size)}});
}

}

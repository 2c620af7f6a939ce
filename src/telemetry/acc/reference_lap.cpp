#include "telemetry/acc/reference_lap.h"

#include "base/text.h"
#include "telemetry/acc/log_target.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace telemetry::acc {
namespace {

// The first row that the track's name contains one of, so longer names come before their parts.
struct Row {
    std::array<std::string_view, 3> names;
    std::int32_t milliseconds;
};
constexpr std::array<Row, 25> good_laps{{
    {{"barcelona"}, 110'000},
    {{"brands_hatch", "brands hatch"}, 88'000},
    {{"cota"}, 133'000},
    {{"donington"}, 91'000},
    {{"hungaroring"}, 109'000},
    {{"imola"}, 106'000},
    {{"indianapolis"}, 101'000},
    {{"kyalami"}, 106'000},
    {{"laguna_seca", "laguna seca"}, 87'000},
    {{"misano"}, 99'000},
    {{"monza"}, 113'000},
    {{"mount_panorama", "mount panorama", "bathurst"}, 127'000},
    {{"nordschleife", "nurburgring_24h"}, 518'000},
    {{"nurburgring"}, 120'000},
    {{"oulton_park", "oulton park"}, 98'000},
    {{"paul_ricard", "paul ricard"}, 120'000},
    {{"red_bull_ring", "red bull ring", "spielberg"}, 93'000},
    {{"silverstone"}, 125'000},
    {{"snetterton"}, 112'000},
    {{"spa"}, 145'000},
    {{"suzuka"}, 126'000},
    {{"valencia"}, 96'000},
    {{"watkins_glen", "watkins glen"}, 109'000},
    {{"zandvoort"}, 101'000},
    {{"zolder"}, 93'000},
}};

std::int32_t good_lap(std::string_view track) {
    constexpr std::int32_t usual = 120'000;
    const std::string name = lower(track);
    const auto row = std::ranges::find_if(good_laps, [&](const Row& each) {
        return std::ranges::any_of(each.names, [&](std::string_view part) {
            return !part.empty() && name.find(part) != std::string::npos;
        });
    });
    return row == good_laps.end() ? usual : row->milliseconds;
}

}

std::int32_t ReferenceLap::milliseconds(std::string_view track, std::optional<std::int32_t> best,
                                        std::optional<std::int32_t> field_best) {
    const std::int32_t reference = good_lap(track);
    if (best && *best > 0 && *best < 2 * reference) return *best;
    const bool field_is_usable = field_best && *field_best > reference / 2 && *field_best < reference * 4 / 3;
    const std::int32_t chosen = field_is_usable ? *field_best : reference;
    const std::string_view choice = field_is_usable ? "field best" : "reference";
    if (logged_.insert(fmt::format("{} {}", track, choice)).second) {
        if (best && *best > 0)
            target.info("[GAP] Rejecting best_session_lap {}ms (> 2x reference {}ms for {}), using {} {}ms",
                        *best, reference, track, choice, chosen);
        else
            target.info("[GAP] No valid best_session_lap for {}, using {} {}ms", track, choice, chosen);
    }
    return chosen;
}

float spline_delta_laps(LapPosition a, LapPosition b, bool circular) {
    constexpr float behind = 0.25F;
    const float ahead = b.spline_position - a.spline_position;
    if (!circular) return static_cast<float>(b.laps - a.laps) + ahead;
    return ahead + behind - std::floor(ahead + behind) - behind;
}

}

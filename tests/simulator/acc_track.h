#pragma once
#include "drive.h"

#include <cmath>
#include <cstdint>
#include <string_view>

namespace simulator {

// Assetto Corsa Competizione measures the lap from a point of its own, which at most tracks is the line. At
// these two the clock and the lap counter turn some metres before it.
struct AccTrack {
    std::u16string_view name;    // on the page
    std::string_view full_name;  // in the broadcast
    std::int32_t id = 0;
    double line = 0;  // its place on the lap

    [[nodiscard]] double place(double lap_fraction) const { return std::fmod(lap_fraction + line, 1); }
};
inline constexpr AccTrack acc_spa{u"Spa", "Spa-Francorchamps", 16, 0.9965};
inline constexpr AccTrack acc_silverstone{u"Silverstone", "Silverstone", 7, 0.979};
inline constexpr AccTrack acc_imola{u"Imola", "Imola", 0, 0};
inline constexpr AccTrack acc_nordschleife{u"nurburgring_24h", "24H Nürburgring", 24, 0};

// As online; offline the cars count from 0.
constexpr std::int32_t acc_car_id(std::size_t car) { return static_cast<std::int32_t>(1000 + car); }

}

#pragma once
#include "broadcast/commentary/items.h"
#include "broadcast/commentary/lines/picker.h"

#include <map>

namespace commentary {

// What the two voices keep in mind from one exchange to the next. The booth's thread alone touches it.
struct BoothMemory {
    struct Prediction {  // "he will get past soon"
        std::string driver;
        std::uint16_t car = 0, position = 0;
        EventTime at = 0;
    };

    LinePicker picker;
    std::optional<Prediction> prediction = {};
    std::optional<EventTime> last_analyst_turn = {}, agreed_at = {};
    std::map<std::uint16_t, EventTime> climbs = {};  // when told last, by car
    std::uint8_t turns_without_follow_up = 0;
};

}

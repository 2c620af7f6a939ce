/*
 * Holds one weakness as plain values, with the description that names its fields for the record
 * format.
 */
#pragma once
#include "base/record/describe.h"

class Texts;

namespace driving {

struct Weakness;

// A weakness as the pages and the driver's questions get it.
struct WeaknessRecord {
    std::string weakness_type;  // "CornerExit"
    std::uint64_t frequency = 0;
    // Mean over the faults, not their sum.
    float avg_severity = 0;
    float total_time_loss = 0;  // s a lap
    float impact_score = 0;
    std::vector<std::string> locations;
    std::string recommendation;
    // If set, the time loss is a floor: the real one was higher than what is believed.
    bool time_loss_capped = false;
};
// A new member has to be listed here too, or the description does not know of it.
constexpr auto description(Of<WeaknessRecord>) {
    using R = WeaknessRecord;
    return record("Weakness", field<&R::weakness_type>(), field<&R::frequency>(), field<&R::avg_severity>(),
                  field<&R::total_time_loss>(), field<&R::impact_score>(), field<&R::locations>(),
                  field<&R::recommendation>(), field<&R::time_loss_capped>());
}
[[nodiscard]] WeaknessRecord record_of(const Weakness& weakness, const Texts& texts);

}

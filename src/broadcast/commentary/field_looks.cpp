/*
 * Turns the live field into unchanging snapshots and keeps a short history of them. look_at()
 * builds one, leaving out cars that cannot be placed or named clearly. record_field_look() spaces
 * them out, look_again() forces a current one, and readers share them by pointer.
 */
#include "broadcast/commentary/field_looks.h"

#include "broadcast/commentary/race_facts.h"

#include <cstdlib>

namespace commentary {
namespace {

// A look exactly 90 seconds old is still kept, so a clock running forward leaves at most 19.
constexpr std::int64_t every = 5000, kept = 90'000, still_true = 10'000;  // ms

// Two cars both listed seventh are both left out. The range check makes the later cast to 16 bits
// lossless.
bool is_alone_in_its_place(const overlays::Car& car, const overlays::Field& field) {
    return std::in_range<std::uint16_t>(*car.race_position)
           && std::ranges::count(field.cars, car.race_position, &overlays::Car::race_position) == 1;
}

// The count includes the car itself, hence more than one.
bool shares_name(const overlays::Car& car, const overlays::Field& field) {
    return std::ranges::count(field.cars, car.name, &overlays::Car::name) > 1;
}

// An empty gap compares as less than zero and gives none, as does 60,001 ms. A gap of 40 ms
// becomes 100.
std::optional<std::uint32_t> gap_of(const overlays::Car& car, const overlays::Field& field) {
    const auto gap = field.interval(car);
    if (!(gap > 0 && gap <= 60'000)) return std::nullopt;
    constexpr std::uint32_t least_said = 100;  // "0.1 seconds"
    return std::max(static_cast<std::uint32_t>(*gap), least_said);
}

}

FieldLook look_at(const overlays::Field& field, EventTime now, bool is_neutralized) {
    FieldLook look{.at = now, .cars = {}, .is_neutralized = is_neutralized};
    for (const overlays::Car& car : field.cars) {
        const auto index = car_index(car);
        if (!index || car.name.empty() || !is_alone_in_its_place(car, field)) continue;
        look.cars.push_back({.name = car.name,
                             .car_number = car.car_number.value_or(""),
                             .car_class = car.car_class,
                             .gap_ms = gap_of(car, field),
                             .car_id = *index,
                             .race_position = static_cast<std::uint16_t>(*car.race_position),
                             .on_track = car.is_on_track(),
                             .stands = car.stands(),
                             .shares_name = shares_name(car, field)});
    }
    return look;
}

void FieldLooks::record_field_look(EventTime now, const overlays::Field& field, bool is_neutralized) {
    if (!latest() || std::int64_t{now} - latest()->at >= every) look_again(now, field, is_neutralized);
}

// Replaces a last look younger than five seconds, which keeps the spacing: after one at 20,000, a
// look at 23,000 replaces it and one at 25,000 is added.
void FieldLooks::look_again(EventTime now, const overlays::Field& field, bool is_neutralized) {
    if (latest() && std::int64_t{now} - latest()->at < every) looks_.pop_back();
    std::erase_if(looks_, [&](const Look& old) { return std::int64_t{now} - old->at > kept; });
    looks_.push_back(std::make_shared<const FieldLook>(look_at(field, now, is_neutralized)));
}

const FieldLooks::Look& FieldLooks::latest() const {
    // Static, because a reference to it is returned.
    static const Look none;
    return looks_.empty() ? none : looks_.back();
}

// Tests the newest look only: with that at 50,000, a time of 39,000 gives null even if an older
// look is nearer.
const FieldLook* FieldLooks::near(EventTime time) const {
    const FieldLook* look = latest().get();
    return look && std::abs(std::int64_t{time} - look->at) <= still_true ? look : nullptr;
}

}

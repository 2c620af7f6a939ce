/*
 * Works out how a driver gets round the circuit, metre by metre, and what he did in each corner.
 * Linked bends are grouped into corners, and for each the usual braking is found by trying it out
 * on the car's own physics. A lap then takes the corners in order, fits each to the speed at which
 * he arrives, adds scatter and planted mistakes, and drives on from the end of the lap so far. The
 * speed at the line and the random draws carry over, so laps have to be driven in their order.
 */
#include "player.h"

#include "base/numbers.h"
#include "base/text.h"
#include "circuit.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

namespace simulator {
namespace {

// `kmh` is one km/h in m/s: sizes given in km/h are multiplied by it.
constexpr double usual_pedal = 0.8, lightest_pedal = 0.2, steady_throttle = 0.15, kmh = 1 / 3.6;
constexpr double usual_hold = 0.5;  // of the braking zone, before the pedal begins to come up
constexpr double shortest_release_s = 0.4;
constexpr double crawl = 8;  // m/s; no mistake makes the car slower

// What the driver means to do in a corner. Places are metres into the lap.
struct Intent {
    double brake = 0, release = 0, throttle = 0;
    double turned = 0;  // from here the wheel is turned in earnest
    double pedal = usual_pedal, hold = usual_hold;
    double lowest = 0;  // m/s
    int gear = 1;
    double upshift_rpm = shift_rpm;
    bool automatic = false;  // the game shifts, on the brake or not
    bool has_lever = false;
    double early_downshift = 0;  // the share of the speed by which it comes early
    // The first is to the right of the line, or to the left if negative; the second is towards the
    // outside of the bend, whichever way it turns.
    double entry_right = 0, apex_wide = 0;

    bool softer = false;        // the pedal gives way to the brake point, not the easing off
    double lift_before = 0;     // m of rolling up to the brake point
    double held_on = 0;         // m of brake behind the point at which the speed was right
    double hard_turning_m = 0;  // on the brake, from `turned`
    double rolling_s = 0;       // behind the release
};

// One or more linked bends that are braked for once. `usual` is how they are taken without scatter
// or mistakes.
struct Place : BrakingCorner {
    Bend first, last;
    Intent usual;
};

// ---- feet -------------------------------------------------------------------------------------------------

double trail(const Intent& intent, double metres) {
    // The pedal bites, holds and eases off. Braking from 100 to 180 with a pedal of 0.8 and a hold
    // of 0.5, it is 0.3 at 100, 0.7 at 102 and 0.8 from 103 to 140; at 160 it is halfway to 0.1,
    // at 0.45, and from 180 on 0.
    constexpr double last_of_it = 0.1, bite = 0.3, bite_m = 5;
    if (metres < intent.brake || metres >= intent.release + intent.held_on) return 0;
    if (metres >= intent.release) return 2 * last_of_it;
    const double through = (metres - intent.brake) / (intent.release - intent.brake);
    const double eased = std::max(0.0, (through - intent.hold) / (1 - intent.hold));
    // Who holds the brake eases off to the level at which he then stays, so that the pedal does
    // not jump at the release.
    const double end = intent.held_on > 0 ? 2 * last_of_it : last_of_it;
    return std::min(std::lerp(intent.pedal, end, eased), bite + (metres - intent.brake) / bite_m);
}

double brake_at(const Intent& intent, double metres) {
    if (intent.hard_turning_m == 0 || metres < intent.brake) return trail(intent, metres);
    // The second press rises and falls over 0.28 s at the lowest speed, which is 8.4 m at 30 m/s.
    // The stronger of the two presses counts.
    const double slope_m = 0.7 * shortest_release_s * intent.lowest;
    const double outside =
        std::max({intent.turned - metres, metres - intent.turned - intent.hard_turning_m, 0.0});
    return std::max(trail(intent, metres), usual_pedal * (1 - outside / slope_m));
}

// `road`: m driven for one of the lap; off the line a bend is longer or shorter.
double after_a_metre(double speed, const Controls& controls, double road = 1) {
    // From v² + 2as over one metre: braking at 10 m/s² takes 50 m/s to about 49.8. The pull falls
    // with the square of the revs, to a quarter at 3500. As the speed never drops below `crawl`,
    // it can be divided by.
    constexpr double engine_brake = 1, best_rpm = 7000, strength = 1.25;
    const double pull = strength * std::pow(std::min(1.0, rpm_in(controls.gear, speed) / best_rpm), 2);
    const double forward = controls.throttle * pull * best_acceleration(speed) - drag(speed)
                           - controls.brake * best_braking(speed)
                           - (controls.throttle == 0 ? engine_brake : 0);
    return std::clamp(std::sqrt(std::max(0.0, speed * speed + 2 * forward * road)), crawl, top_speed);
}

// With which the car would come off the brake, arriving at the brake point at `speed`
double speed_at_release(const Intent& intent, double speed) {
    // `held_on` is left out on purpose of the search: it would otherwise brake less before the
    // release, and the mistake would not make the car slower.
    const double end =
        std::max(intent.release, intent.hard_turning_m > 0 ? intent.turned + intent.hard_turning_m : 0);
    for (double metres = std::ceil(intent.brake); metres < end; ++metres)
        speed = after_a_metre(speed, {.brake = brake_at(intent, metres)});
    return speed;
}

// Sets `value` to the least between the two that slows the car down enough.
void find_by_halving(Intent& intent, double Intent::*value, double too_little, double enough, double speed) {
    // Sixteen halvings leave 1/65536 of the range. It works as long as going from `too_little` to
    // `enough` brakes more.
    for (int i = 0; i < 16; ++i) {
        intent.*value = (too_little + enough) / 2;
        (speed_at_release(intent, speed) > intent.lowest ? too_little : enough) = intent.*value;
    }
}

// The driver feels how long the pedal has to stay down; who brakes too late has to brake on.
void judge_braking(Intent& intent, double speed) {
    // `after_a_metre` never goes below `crawl`, so with a lower aim the loop below might not end.
    intent.lowest = std::max(intent.lowest, crawl);
    // Softer only as long as he gets round the corner
    if (intent.softer) return find_by_halving(intent, &Intent::pedal, lightest_pedal, 1, speed);
    // Leaves at least 0.4 s for easing off. At 30 m/s that is 12 m, so a zone of 40 m can be held
    // for 0.7 of its length.
    const auto longest_hold = [&] {
        return std::clamp(1 - shortest_release_s * intent.lowest / (intent.release - intent.brake), 0.0, 0.8);
    };
    // Moves the release on until the longest hold brings him within 1 km/h of the aim. The longer
    // zone allows a longer hold, so that is worked out anew each time. Afterwards the shortest
    // hold that does it is taken.
    for (intent.hold = longest_hold(); speed_at_release(intent, speed) > intent.lowest + kmh;
         intent.hold = longest_hold())
        ++intent.release;
    find_by_halving(intent, &Intent::hold, 0, longest_hold(), speed);
}

// ---- hands ------------------------------------------------------------------------------------------------

// 1 between `from` and `to`, and 0 farther than `fade` from there
double plateau(double metres, double from, double to, double fade) {
    // With 100, 110 and a fade of 20, it is 1 at 105, 0.5 at 90 and 0 at 80.
    const double outside = std::clamp(std::max(from - metres, metres - to) / fade, 0.0, 1.0);
    return (1 + std::cos(std::numbers::pi * outside)) / 2;
}

double right_of_line(const Place& place, const Intent& intent, double metres) {
    const Bend& bend = place.first;
    // The two offsets blend into each other. For a bend of 80 m around 500, the way in counts
    // fully up to 470 and is gone at 490, where the apex counts fully, up to 510. The usual brake
    // point is taken, so braking late does not move the line.
    const double quarter = bend.length / 4, outside = bend.turn > 0 ? -1 : 1;
    const double way_in = plateau(metres, std::min(place.usual.brake, bend.middle - 2 * quarter),
                                  bend.middle - 1.5 * quarter, quarter);
    const double apex = plateau(metres, bend.middle - quarter / 2, bend.middle + quarter / 2, quarter);
    return intent.entry_right * way_in + outside * intent.apex_wide * apex;
}

// ---- shifts -----------------------------------------------------------------------------------------------

constexpr double lever_s = 0.4;  // off the throttle for a gear up

// s since the gear last went up, or down; long ago: more than a shift takes
double since_shift(const SpeedProfile& lap, std::size_t metre, bool up) {
    // Looks back from the metre for the nearest change of gear in that direction; one at the metre
    // itself gives 0.
    const std::vector<Controls>& controls = lap.controls;
    for (std::size_t i = metre; i > 0 && lap.time[metre] - lap.time[i] < lever_s; --i)
        if (up ? controls[i].gear > controls[i - 1].gear : controls[i].gear < controls[i - 1].gear)
            return lap.time[metre] - lap.time[i];
    return lever_s;
}

// What throttle and gear show of the shifts
std::vector<Controls> with_shifts(const SpeedProfile& lap, bool has_lever) {
    // A shift by lever shows the old gear for 0.1 s, then neutral until 0.3 s, then the new one.
    // The changes go into a copy, as `since_shift` still needs the true gears of the lap.
    constexpr double blip_s = 0.1, out_of_gear_s = 0.1, in_gear_s = 0.3;
    std::vector<Controls> shown = lap.controls;
    for (std::size_t metre = 0; metre < shown.size(); ++metre) {
        Controls& now = shown[metre];
        if (now.brake > 0) {
            if (since_shift(lap, metre, false) < blip_s) now.blip = 0.8;
        } else if (const double since = since_shift(lap, metre, true); has_lever && since < lever_s) {
            now.in_neutral = since >= out_of_gear_s && since < in_gear_s;
            if (since < out_of_gear_s) --now.gear;
        }
    }
    return shown;
}

// ---- a lap ------------------------------------------------------------------------------------------------

// Drives on from the end of `lap` to the end of the corner's stretch.
Pass drive_through(const Place& place, Intent intent, SpeedProfile& lap) {
    constexpr double throttle_opens_per_s = 1.8, first_push = 0.25;
    Pass pass{
        .lowest_speed = top_speed, .entry_right_m = intent.entry_right, .apex_wide_m = intent.apex_wide};
    const double began = lap.time.back();
    std::optional<double> released_at;
    // Throttle and gear carry on from the corner before. The lap must already hold one speed and
    // one time, those at the line; from there each metre adds one entry to all three lists, so the
    // size of `controls` is the next metre.
    Controls now = lap.controls.empty() ? Controls{.throttle = 1, .gear = gear_for(lap.speed.back())}
                                        : lap.controls.back();
    for (auto metres = static_cast<double>(lap.controls.size()); metres < place.to_m; ++metres) {
        const double speed = lap.speed.back(), time = lap.time.back();
        // Done once, at the first whole metre behind the brake point, since only there the real
        // speed of arrival is known. A `brake_m` of 0 means that he has not braked yet.
        if (pass.brake_m == 0 && metres >= intent.brake) {
            pass.brake_m = intent.brake = metres;
            judge_braking(intent, speed);
        }
        now.brake = pass.brake_m == 0 ? 0 : brake_at(intent, metres);
        // A pedal that stays below this counts as released at the brake point itself: he only
        // lifts.
        if (now.brake < 0.1) now.brake = 0;
        if (pass.brake_m != 0 && now.brake == 0 && !released_at) {
            pass.release_m = metres;
            released_at = time;
        }
        // Before the release he is off the throttle from the lift on, and so all through the
        // braking; after it, for as long as he coasts. Then a steady throttle holds the car until
        // the place where it opens.
        const bool rolls = released_at ? time < *released_at + intent.rolling_s
                                       : metres >= intent.brake - intent.lift_before;
        const bool opens = !released_at || metres >= intent.throttle;
        now.throttle = rolls   ? 0
                       : opens ? std::clamp(now.throttle + throttle_opens_per_s / speed, first_push, 1.0)
                               : steady_throttle;
        if (released_at && !rolls && opens && pass.throttle_m == 0) pass.throttle_m = metres;

        // The early upshift concerns the first one out of the corner; later ones come at the usual
        // revs.
        const bool first_shift = pass.throttle_m != 0 && pass.upshift_rpm == 0;
        const bool brakes_soon = pass.brake_m == 0 && intent.brake - metres < 2 * lever_s * speed;
        constexpr double goes_down_at = 0.9 * shift_rpm;  // in the lower gear
        // The margin below the shift point keeps the gearbox from going down again right after a
        // shift up.
        if (intent.automatic && now.gear > 1 && rpm_in(now.gear - 1, speed) < goes_down_at) {
            --now.gear;
        } else if (now.brake > 0 && !intent.automatic) {
            now.gear =
                std::max(intent.gear, std::min(now.gear, gear_for(speed * (1 - intent.early_downshift))));
        } else if (now.throttle > steady_throttle && now.gear < gears && !(intent.has_lever && brakes_soon)
                   && rpm_in(now.gear, speed) >= (first_shift ? intent.upshift_rpm : shift_rpm)) {
            if (first_shift) pass.upshift_rpm = rpm_in(now.gear, speed);
            ++now.gear;
        }
        now.to_right = right_of_line(place, intent, metres);
        if (metres == place.first_apex_m) pass.gear = now.gear;
        pass.pedal = std::max(pass.pedal, now.brake);
        if (pass.brake_m != 0) pass.lowest_speed = std::min(pass.lowest_speed, speed);

        // Two metres inside the line of a bend of 50 m radius, a metre of the lap is 0.96 m of
        // road.
        const double road = 1 - circuit().at(metres).curvature * now.to_right;
        lap.controls.push_back(now);
        // `since_shift` has to see this metre, so it is added first. The throttle is cleared in
        // the list and not in `now`, which lets it come back where it was after the shift.
        if (intent.has_lever && now.brake == 0 && since_shift(lap, lap.controls.size() - 1, true) < lever_s)
            lap.controls.back().throttle = 0;
        lap.speed.push_back(after_a_metre(speed, lap.controls.back(), road));
        lap.time.push_back(time + 2 * road / (speed + lap.speed.back()));
    }
    pass.seconds = lap.time.back() - began;
    return pass;
}

// Without a draw of its own: the rest of the drive stays as it was.
double early_downshift(int lap, std::size_t corner) {
    // Multiples of the golden ratio spread evenly and yet look random: lap 1, corner 0 gives 0.12
    // * 0.326 = 0.039.
    constexpr double most = 0.12, golden = 0.618034;
    return most * std::fmod(golden * (7.0 * lap + 3.0 * static_cast<double>(corner)), 1.0);
}

// ---- the corners, and how they are usually taken ---------------------------------------------------------

std::vector<Place> group_bends() {
    constexpr double linked_m = 130, turned_degrees = 26;
    std::vector<Place> places;
    for (const Bend& bend : bends()) {
        const double speed = corner_speed(circuit().at(bend.middle).curvature);
        // Bends that are flat out need no braking and belong to no corner. At least one other must
        // exist, as `Track` takes the last place.
        if (speed >= top_speed) continue;
        // Measured from the last bend of the group: middles at 400, 500 and 650 make two corners,
        // 400 with 500, and 650. The slowest bend sets the speed for the whole group.
        if (places.empty() || bend.middle - places.back().last.middle >= linked_m)
            places.push_back({.first = bend, .usual = {.lowest = speed}});
        places.back().last = bend;
        places.back().usual.lowest = std::min(places.back().usual.lowest, speed);
    }
    for (Place& place : places) {
        place.first_apex_m = place.first.middle;
        place.last_apex_m = place.last.middle;
        place.usual.turned = place.first.middle - place.first.length / 2;
        while (place.usual.turned < place.first.middle
               && std::fabs(wheel_angle(circuit().at(place.usual.turned).curvature)) < turned_degrees)
            ++place.usual.turned;
        Intent& usual = place.usual;
        // Rounded, because the brake point is counted back from here and serves as an index. For a
        // bend of 100 m around 500 the release is at 482, and at 20 m/s the throttle opens at 517.
        usual.release = std::round(place.first.middle - 0.18 * place.first.length);
        // Only once the wheel opens
        usual.throttle = std::round(place.last.middle + 0.35 * usual.lowest + 0.1 * place.last.length);
    }
    return places;
}

// Of a car that comes flat out from the end of `lap`, up to where it has to be off the brake
std::vector<double> unbraked_speeds(Place place, const SpeedProfile& lap) {
    // The brake point is put at the end of the lap, out of reach, and the driving stops at the
    // release. The result counts from the line, so its index is the metre and its last value the
    // speed at the release.
    place.to_m = place.usual.release;
    SpeedProfile approach = lap;
    drive_through(place, {.brake = circuit().length()}, approach);
    return std::move(approach.speed);
}

// What a corner takes at least
struct Dab {
    double zone_m = 40, loss = 7;  // ..., m/s
};

// The latest at which the usual braking still does it
void find_brake_point(Place& place, const std::vector<double>& unbraked, double strongest_pedal, Dab least) {
    Intent& usual = place.usual;
    const auto speed = [&] { return unbraked[static_cast<std::size_t>(usual.brake)]; };
    // Goes back metre by metre, each time with the speed that he would have there. The pedal is
    // then fitted to the point found, as the last step may have been more than needed.
    for (usual.brake = usual.release - least.zone_m; speed_at_release(usual, speed()) > usual.lowest;)
        --usual.brake;
    // A dab is enough between two corners.
    usual.lowest = std::min(usual.lowest, speed() - least.loss);
    find_by_halving(usual, &Intent::pedal, lightest_pedal, strongest_pedal, speed());
    usual.gear = gear_for(usual.lowest + 3);
}

// Who comes slower than usual brakes later, and who is no faster than the corner allows only lifts.
void adapt_to_speed(Place& place, const SpeedProfile& lap, double strongest_pedal) {
    constexpr Dab light{20, 2};
    Intent& usual = place.usual;
    const std::vector<double> unbraked = unbraked_speeds(place, lap);
    // With the release reached at 32 m/s unbraked and a corner of 31, braking is not worth it: he
    // lifts 20 m before, and his lowest speed is no higher than the one he has there.
    if (unbraked.back() > usual.lowest + light.loss)
        return find_brake_point(place, unbraked, strongest_pedal, light);
    usual.brake = usual.release - light.zone_m;
    usual.pedal = 0;
    usual.lowest = std::min(usual.lowest, unbraked[static_cast<std::size_t>(usual.brake)]);
    usual.gear = gear_for(usual.lowest + 3);
}

struct Track {
    std::vector<Place> places = group_bends();
    std::vector<BrakingCorner> corners;
    double speed_at_line = 50;
    SpeedProfile usual_lap;

    Track() {
        constexpr double run_up_m = 230, clear_of_throttle_m = 45;
        // A stretch ends 230 m before the next release, but not until 45 m after the throttle
        // opens. Throttle at 517 and release at 900 give the larger of 562 and 670.
        for (std::size_t i = 1; i < places.size(); ++i)
            places[i - 1].to_m = places[i].from_m = std::max(
                places[i - 1].usual.throttle + clear_of_throttle_m, places[i].usual.release - run_up_m);
        places.back().to_m = circuit().length();
        // The second round starts with the speed at which the first one ended, and finds the brake
        // points again. Each must be found just before its corner is driven, since it depends on
        // the lap up to there.
        for (int round = 0; round < 2; ++round) {  // the first one shows the speed at the line
            SpeedProfile lap{.speed = {speed_at_line}, .time = {0}};
            for (Place& place : places) {
                find_brake_point(place, unbraked_speeds(place, lap), usual_pedal, {});
                drive_through(place, place.usual, lap);
            }
            speed_at_line = lap.speed.back();
            usual_lap = std::move(lap);
        }
        // Copies just the `BrakingCorner` part of each place, so it has to wait until the ends of
        // the stretches are set.
        corners.assign(places.begin(), places.end());
    }
};
const Track& track() {
    static const Track track;
    return track;
}

void make(const Mistake& mistake, double speed_before, Intent& intent) {
    // The unit of the size depends on the kind: metres, seconds, km/h, gears or revs.
    constexpr double slower_per_metre = 0.02;  // off the line the corner is tighter
    const double size = mistake.size;
    switch (mistake.kind) {
        case MistakeKind::brakes_early:
            intent.brake -= size;
            intent.softer = true;
            return;
        case MistakeKind::brakes_late:
            // With a size of 15 he brakes 15 m later, though at least 10 m before the release,
            // runs 1 m wide, opens the throttle 22.5 m later and is 2 % slower.
            intent.brake = std::min(intent.brake + size, intent.release - 10);
            intent.pedal = std::min(intent.pedal + 0.2, 1.0);  // or the car would not get round at all
            intent.apex_wide += size / 15;
            intent.throttle += 1.5 * size;
            intent.lowest *= 1 - slower_per_metre * size / 15;
            return;
        case MistakeKind::holds_brake: intent.held_on = size; return;
        case MistakeKind::too_slow:
            intent.pedal = std::min(intent.pedal + 0.2, 1.0);
            intent.lowest -= size * kmh;
            return;
        case MistakeKind::brakes_turning:
            // The lower speed comes first, as the length is taken from it: 0.5 s at 30 m/s gives
            // 27.6 m/s and about 16.6 m.
            intent.lowest *= 0.92;
            intent.hard_turning_m = size * intent.lowest * 1.2;
            intent.softer = true;
            return;
        case MistakeKind::lifts_early: intent.lift_before = size * speed_before; return;
        case MistakeKind::coasts: intent.rolling_s = size; return;
        case MistakeKind::late_throttle: intent.throttle += size; return;
        case MistakeKind::wrong_gear:
            intent.gear = std::min(intent.gear + saturated<int>(size), gears);
            return;
        case MistakeKind::early_upshift: intent.upshift_rpm -= size; return;
        case MistakeKind::wide_apex:
        case MistakeKind::off_line:
            (mistake.kind == MistakeKind::wide_apex ? intent.apex_wide : intent.entry_right) += size;
            // The size may be negative, to the other side, and costs speed there too: 4 % for 2 m.
            intent.lowest *= 1 - slower_per_metre * std::fabs(size);
            return;
    }
}

// A corner of that lap for a car that comes from the end of `lap`
Place as_he_finds_it(Place place, double grip, const SpeedProfile& lap) {
    Intent& usual = place.usual;
    const double strongest_pedal = usual_pedal * grip;  // more would lock the wheels
    // Cornering speed goes with the root of the grip, braking with the grip itself: 0.81 leaves
    // 0.9 of the speed and a pedal of at most 0.648. The place is a copy, so the usual one stays.
    usual.lowest *= std::sqrt(grip);
    usual.pedal = std::min(usual.pedal, strongest_pedal);
    adapt_to_speed(place, lap, strongest_pedal);
    return place;
}

struct Laps {
    int first = 0;
    std::optional<int> last;
};
// "4-7" or "4"
std::optional<Laps> laps_from(std::string_view text) {
    // Without a second number `last` stays empty, and the caller decides: a mistake goes on to its
    // default last lap, while the grip is lost on that one lap. "4-" is refused.
    const auto ends = split(text, '-');
    const auto first = number_from<int>(ends[0]);
    const auto last = ends.size() == 2 ? number_from<int>(ends[1]) : std::nullopt;
    if (!first || ends.size() > 2 || (ends.size() == 2 && !last)) return std::nullopt;
    return Laps{*first, last};
}

}

std::optional<Mistake> mistake_from(std::string_view text) {
    const auto words = split(text, ',');
    if (words.size() != 4) return std::nullopt;
    const auto kind = named<MistakeKind>(words[0]);
    const auto metres = number_from<double>(words[1]), size = number_from<double>(words[2]);
    const auto laps = laps_from(words[3]);
    if (!kind || !metres || !size || !laps) return std::nullopt;
    return Mistake{*kind, *metres, *size, laps->first, laps->last.value_or(Mistake().last_lap)};
}

std::optional<Grip> grip_from(std::string_view text) {
    const auto words = split(text, ',');
    if (words.size() != 2) return std::nullopt;
    const auto left = number_from<double>(words[0]);
    const auto laps = laps_from(words[1]);
    if (!left || *left <= 0 || !laps) return std::nullopt;
    return Grip{*left, laps->first, laps->last.value_or(laps->first)};
}

// With 0.7 left and laps 3 to 5: 1 on lap 2, then 0.9, 0.8 and 0.7, which stays to the end.
double Grip::on(int lap) const {
    if (lap < first_lap) return 1;
    if (lap >= last_lap) return left;
    return std::lerp(1, left, double{lap - first_lap + 1.0} / (last_lap - first_lap + 1));
}

const SpeedProfiles& usual_laps() {
    static const SpeedProfiles laps = [] {
        const SpeedProfile& own = track().usual_lap;
        const SpeedProfiles& pits = speed_profiles();
        return SpeedProfiles{own, held_to(own, pits.into_pit), held_to(own, pits.out),
                             held_to(own, pits.into_lane), held_to(own, pits.through_garage)};
    }();
    return laps;
}

const std::vector<BrakingCorner>& braking_corners() { return track().corners; }

std::size_t braking_corner_near(double metres) {
    const auto& corners = braking_corners();
    const auto nearest = std::ranges::min_element(corners, {}, [&](const BrakingCorner& corner) {
        // Negative between the two apexes, so a place inside a group belongs to it. The distance
        // does not reach across the line.
        return std::max(corner.first_apex_m - metres, metres - corner.last_apex_m);
    });
    return static_cast<std::size_t>(nearest - corners.begin());
}

Player::Player(Habits habits, std::uint32_t seed)
    : habits_(std::move(habits)), chance_(seed), speed_at_line_(track().speed_at_line) {}

SpeedProfile Player::drive(int number, std::vector<Pass>& passes) {
    SpeedProfile lap{.speed = {speed_at_line_}, .time = {0}};
    std::normal_distribution<double> normal;
    // Draws even without scatter. The order of the calls below decides which draw goes where, so
    // one more in between would change the rest of the drive.
    const auto off = [&](double deviation) { return habits_.scatter * deviation * normal(chance_); };
    for (std::size_t corner = 0; corner < track().places.size(); ++corner) {
        const Place place = as_he_finds_it(track().places[corner], habits_.grip.on(number), lap);
        Intent intent = place.usual;
        intent.brake += off(3);
        intent.release += off(2);
        intent.throttle += off(2);
        intent.pedal = std::min(intent.pedal + off(0.03), 1.0);
        intent.lowest += off(kmh);
        intent.automatic = habits_.automatic_gears;
        intent.has_lever = habits_.has_lever;
        if (habits_.scatter > 0 && !habits_.automatic_gears)
            intent.early_downshift = early_downshift(number, corner);
        intent.entry_right = off(0.3);
        intent.apex_wide = off(0.3);
        // Mistakes come on top of the scatter, in the order of the list, and several on one corner
        // add up.
        for (const Mistake& mistake : habits_.mistakes)
            if (braking_corner_near(mistake.metres) == corner && number >= mistake.first_lap
                && number <= mistake.last_lap)
                make(mistake, lap.speed.back(), intent);
        Pass& pass = passes.emplace_back(drive_through(place, intent, lap));
        pass.lap = number;
        pass.corner = corner;
        // Taken from the place and not from the intent: it allows for grip and speed of arrival,
        // but not for scatter or mistakes.
        pass.due = {place.usual.brake, place.usual.lowest, place.usual.gear};
    }
    speed_at_line_ = lap.speed.back();
    // Not before the whole lap is driven, since each corner goes on from the true gear and
    // throttle of the one before.
    lap.controls = with_shifts(lap, habits_.has_lever);
    const auto clock = std::make_shared<const std::vector<double>>(lap.time);
    // The list may hold earlier laps, so just the last ones, one for each corner, get this clock.
    // They share one copy of the times.
    for (auto pass = passes.end() - std::ssize(track().places); pass != passes.end(); ++pass)
        pass->clock = clock;
    return lap;
}

}

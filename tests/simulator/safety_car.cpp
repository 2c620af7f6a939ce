#include "safety_car.h"

#include "drive.h"

#include <algorithm>

namespace simulator {

double SafetyCar::planned(double time) const {
    return std::min(time, from) + pace() * (std::clamp(time, from, until) - from)
           + std::max(time - until, 0.0);
}

double SafetyCar::seen(double planned) const {
    const double last = this->planned(until);
    return std::min(planned, from) + (std::clamp(planned, from, last) - from) / pace()
           + std::max(planned - last, 0.0);
}

Caution SafetyCar::caution_at(double time) const {
    constexpr double last_lap = 100;  // s
    if (time < from || time >= until) return Caution::none;
    if (is_virtual) return Caution::virtual_car;
    if (until - time <= last_lap) return Caution::last_lap;
    return time - from < pits_closed_for ? Caution::pits_closed : Caution::pits_open;
}

void SafetyCar::hold_up(Moment& moment) const {
    const double now = moment.time;
    moment.time = seen(now);
    moment.time_left = seen(now + moment.time_left) - moment.time;
    moment.until_start = seen(now + moment.until_start) - moment.time;
    moment.started_at = seen(moment.started_at);
    moment.caution = caution_at(moment.time);
    const double slower = moment.caution == Caution::none ? 1 : pace();
    for (CarState& car : moment.cars) {
        const double lap_began = now - car.lap_time;
        double sector_began = lap_began;
        // What took so long until then, in the plan
        const auto stretch = [&](double& seconds, double end) { seconds = seen(end) - seen(end - seconds); };
        for (double& seconds : car.lap_sectors) stretch(seconds, sector_began += seconds);
        double sector_ended = lap_began;
        for (std::size_t sector = car.last_lap_sectors.size(); sector-- > 0;) {
            double& seconds = car.last_lap_sectors[sector];
            const double end = sector_ended;
            sector_ended -= seconds;
            stretch(seconds, end);
        }
        const double driven = car.lap_time;
        stretch(car.lap_time, now);
        if (car.to_best) *car.to_best += car.lap_time - driven;
        for (auto* seconds : {&car.last_lap, &car.last_round})
            if (*seconds) stretch(**seconds, lap_began);
        for (auto* seconds : {&car.last_sector, &car.last_split})
            if (*seconds) stretch(**seconds, sector_began);
        if (car.first_lap_end) car.first_lap_end = seen(*car.first_lap_end);
        car.finish_time = seen(car.finish_time);

        car.speed *= slower;
        for (double& part : car.velocity) part *= slower;
        car.forward *= slower * slower;
        car.to_right *= slower * slower;
        car.throttle *= slower;
        car.brake *= slower;
        car.rpm *= slower;
    }
}

}

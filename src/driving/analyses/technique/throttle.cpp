#include "driving/analyses/technique/throttle.h"

#include "driving/driving_snapshot.h"

#include <algorithm>
#include <string>

namespace driving {

void Throttle::watch(const Tick& tick, Lines& lines) {
    has_watched_ = true;
    wheelspin_.watch(tick, history_, lines);
    hesitation_.watch(tick, lines);
    motion_.watch(tick, history_, lines);
    turbo_lag_.watch(tick, history_, lines);
}

// One word for the lap, about what happened more often.
void Throttle::lap_done(const Tick&, Lines& lines) {
    motion_.pumps = 0;
    const std::uint32_t spikes = wheelspin_.spike_line.lap_done(), hesitations = hesitation_.line.lap_done();
    if (std::max(spikes, hesitations) < 2) return;
    const bool is_spikes = spikes >= hesitations;
    lines.add({.key = is_spikes ? "throttle.lap_summary_spikes" : "throttle.lap_summary_hesitations",
               .values = {{"count", std::to_string(is_spikes ? spikes : hesitations)}},
               .expiry_s = 10,
               .category = "throttle_summary"});
}

void Throttle::publish(const Tick&, DrivingSnapshot& snapshot) const {
    if (has_watched_)
        snapshot.figures.throttle = {wheelspin_.spike_line.count, hesitation_.line.count, motion_.pumps};
}

}

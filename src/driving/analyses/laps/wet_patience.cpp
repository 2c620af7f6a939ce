#include "driving/analyses/laps/wet_patience.h"

#include "base/log.h"
#include "driving/analyses/car/tyre_compound.h"
#include "driving/laps/lap_result.h"

namespace driving {

using coaching::TrackSurface;

void WetPatience::judge(const Tick& tick, Lines& lines) {
    const bool is_no_feat = tick.surface == TrackSurface::dry || has_wrong_tyres(tick.frame);
    if (is_no_feat || session_ != tick.lap->session) *this = {};
    session_ = tick.lap->session;
    if (is_no_feat) return;

    clean_in_a_row_ = tick.lap->is_clean ? clean_in_a_row_ + 1 : 0;
    const bool is_a_feat =
        clean_in_a_row_ == 3 || clean_in_a_row_ == 5 || (clean_in_a_row_ > 0 && clean_in_a_row_ % 10 == 0);
    if (is_a_feat) {
        log_info("[WET_SESSION] Clean wet lap streak {}", clean_in_a_row_);
        lines.add({.key = "wetpace.clean_streak",
                   .values = {{"count", std::to_string(clean_in_a_row_)}},
                   .expiry_s = 8});
    }

    if (!tick.race || tick.surface < TrackSurface::wet) return;
    const std::int32_t position = tick.standings.spoken_position_and_field().position;
    if (++race_laps_ % 5 != 0 || position < 1) return;
    log_info("[WET_SESSION] Wet race patience line at P{} after {} wet laps", position, race_laps_);
    lines.add({.key = "wetrace.patience", .values = {{"position", std::to_string(position)}}, .expiry_s = 8});
}

}

#include "telemetry/lmu/garage/race_garage.h"

#include "base/numbers.h"
#include "telemetry/lmu/rest/log_target.h"

#include <fmt/core.h>

#include <utility>

namespace telemetry::lmu {
namespace {

std::string key_of(const RaceGarage& garage) { return garage.track + "|" + race_garage_signature(garage); }

}

std::string RaceGarage::text() const { return fmt::format("{} at {} ({})", livery, track, session); }

std::string race_garage_signature(const RaceGarage& garage) {
    const std::string track =
        garage.track_temp ? fmt::format("Some({})", number_text(static_cast<float>(*garage.track_temp)))
                          : "None";
    return fmt::format("{}|{}|{}|{}|{}", garage.livery, garage.session, garage.ambient_temp, track,
                       garage.is_wet);
}

bool RaceGarageDesk::Shared::is_armed(Instant now) const {
    constexpr std::chrono::seconds patience{20};  // the loop looks for the game more often than that
    return !is_stopped && frozen_at && now - *frozen_at <= patience;
}

bool RaceGarageDesk::see_frozen(Instant now) {
    return shared_.with([&](Shared& shared) {
        shared.frozen_at = now;
        return !shared.is_stopped && !std::exchange(shared.is_polling, true);
    });
}

void RaceGarageDesk::see_live() {
    shared_.with([](Shared& shared) {
        shared.frozen_at.reset();
        shared.offered.reset();
        ++shared.generation;
    });
}

std::optional<RaceGarage> RaceGarageDesk::take() {
    return std::exchange(shared_.lock()->offered, std::nullopt);
}

void RaceGarageDesk::export_failed(const RaceGarage& garage) {
    constexpr int most_retries = 2;
    shared_.with([&](Shared& shared) {
        if (++shared.failures[key_of(garage)] > most_retries) return;
        const auto last = shared.signatures.find(garage.track);
        if (last != shared.signatures.end() && last->second == race_garage_signature(garage))
            shared.signatures.erase(last);
        shared.retry = true;
        rest_target.info(
            "[SETUP] CVX-5829: pre-race garage export for {} at {} not written, the poll will retry",
            garage.livery, garage.track);
    });
}

bool RaceGarageDesk::is_armed(Instant now) const { return shared_.lock()->is_armed(now); }
std::uint64_t RaceGarageDesk::generation() const { return shared_.lock()->generation; }
bool RaceGarageDesk::take_retry() { return std::exchange(shared_.lock()->retry, false); }

bool RaceGarageDesk::was_offered(const RaceGarage& garage) const {
    const auto shared = shared_.lock();
    const auto last = shared->signatures.find(garage.track);
    return last != shared->signatures.end() && last->second == race_garage_signature(garage);
}

bool RaceGarageDesk::offer(const RaceGarage& garage, Instant now) {
    return shared_.with([&](Shared& shared) {
        if (shared.generation != garage.generation || !shared.is_armed(now)) return false;
        shared.signatures[garage.track] = race_garage_signature(garage);
        shared.offered = garage;
        return true;
    });
}

void RaceGarageDesk::end_poll(bool for_this_run) {
    shared_.with([&](Shared& shared) {
        shared.is_polling = false;
        shared.is_stopped |= for_this_run;
    });
}

}

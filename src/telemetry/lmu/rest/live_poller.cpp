#include "telemetry/lmu/rest/live_poller.h"

#include "base/log.h"
#include "base/text.h"
#include "base/threads.h"
#include "telemetry/lmu/buffers.h"
#include "telemetry/lmu/rest/answers.h"

#include <algorithm>

namespace telemetry::lmu {

using namespace std::chrono_literals;

namespace {

constexpr LogTarget target{"corvex_lumora_lib::telemetry::lmu::live_poller"};

std::string per_lap(std::optional<float> energy) { return energy ? fmt::format("{}", *energy) : "none"; }

std::string list_text(const Wheels& wheels, int decimals) {
    return fmt::format("[{:.{}f}, {:.{}f}, {:.{}f}, {:.{}f}]", wheels[0], decimals, wheels[1], decimals,
                       wheels[2], decimals, wheels[3], decimals);
}

}

// The first that is due is asked, so that none of the later ones keeps the standings waiting.
const std::array<LivePoller::Page, 7> LivePoller::pages{{
    {"watch/standings", Page::When::again, 5s, &LivePoller::take_standings},
    {"garage/getVehicleCondition", Page::When::again, 5s, &LivePoller::take_condition},
    {"garage/brakeinfo", Page::When::again, 30s, &LivePoller::take_discs},
    {"garage/PitMenu/receivePitMenu", Page::When::again, 30s, &LivePoller::take_pit_menu},
    {"strategy/usage", Page::When::each_lap, 0s, &LivePoller::take_usage},
    {"sessions/weather", Page::When::once, 0s, &LivePoller::take_weather},
    {"garage/UIScreen/CarSetupOverview", Page::When::again, 30s, &LivePoller::take_garage},
}};

void LivePoller::run(const std::stop_token& stop) {
    target.info("[LMU_API] live poller started for {} (generation {}, spectator {})", visit_.car,
                visit_.generation, is_spectator_);
    while (cycle() && sleep_unless_stopped(stop, 250ms)) {}
}

std::string LivePoller::why_closed(const std::optional<Heartbeat>& heartbeat, Instant now) const {
    if (!heartbeat) return "NoHeartbeat";
    if (heartbeat->is_spectator != is_spectator_) return "WrongMode";
    if (now - heartbeat->at > 500ms) return "Stale";
    if (heartbeat->phase < reconnaissance || heartbeat->phase > session_stopped)
        return fmt::format("GamePhase({})", heartbeat->phase);
    if (!heartbeat->in_real_time) return "NotRealtime";
    if (heartbeat->in_garage) return "InGarage";
    return heartbeat->in_pits ? "InPits" : "";
}

bool LivePoller::is_due(std::size_t page, Instant now) const {
    if (!asked_[page]) return true;
    switch (pages[page].when) {
        case Page::When::again: return now - *asked_[page] >= pages[page].interval;
        case Page::When::each_lap: return heartbeat_.lap != asked_in_lap_;
        case Page::When::once: return false;
    }
    return false;
}

bool LivePoller::cycle() {
    if (!garage_.is_current(visit_.generation)) {
        target.info("[LMU_API] live poller stopped: session {} ended", visit_.generation);
        return false;
    }
    const Instant now = clock_.now();
    const auto heartbeat = *exchange_.heartbeat.lock();
    if (std::string gate = why_closed(heartbeat, now); gate != gate_) {
        target.info("[LMU_API] live poller gate: {}", gate.empty() ? "open" : gate);
        gate_ = std::move(gate);
    }
    if (!gate_.empty()) return true;
    heartbeat_ = *heartbeat;
    if (silent_until_ && now < *silent_until_) return true;

    const std::size_t watched = is_spectator_ ? 1 : pages.size();
    std::size_t page = 0;
    while (page < watched && !is_due(page, now)) ++page;
    if (page == watched) return true;
    asked_[page] = now;
    if (pages[page].when == Page::When::each_lap) asked_in_lap_ = heartbeat_.lap;

    const auto answer = client_.get(pages[page].path);
    if (!answer) return failed(pages[page].path, answer.error());
    back_off_ = 0s;
    silent_until_.reset();
    time_outs_ = 0;
    (this->*pages[page].take)(*answer);
    return true;
}

bool LivePoller::failed(std::string_view path, const Error& error) {
    constexpr int most_time_outs = 3;
    back_off_ = back_off_ == 0s ? 2s : std::min<std::chrono::seconds>(2 * back_off_, 60s);
    silent_until_ = clock_.now() + back_off_;
    time_outs_ = error.code == rest_timed_out ? time_outs_ + 1 : 0;
    target.info("[LMU_API] {} failed: {}", path, error.text);
    if (time_outs_ < most_time_outs) return true;
    target.info("[LMU_API] live poller stopped for this session after {} timeouts in a row", time_outs_);
    return false;
}

template <class Change>
void LivePoller::publish(Change change) {
    exchange_.state.with([&](LiveState& state) {
        if (state.generation == visit_.generation) change(state, clock_.now());
    });
}

void LivePoller::take_standings(const Json& answer) {
    const auto rows = std::make_shared<const StandingRows>(standing_rows(answer));
    const auto flagged = std::ranges::find_if(*rows, &StandingRow::is_player);
    const StandingRow* player =
        flagged != rows->end() ? &*flagged : find_standings_row(*rows, heartbeat_.slot, heartbeat_.driver);
    driver_ = player ? player->driver : std::nullopt;
    publish([&](LiveState& state, Instant now) {
        state.values.standings = rows;
        state.values.energy = player ? player->energy : std::nullopt;
        state.standings_at = now;
    });
    if (!driver_ && !rows->empty() && !is_spectator_ && misses_player_.is_due(clock_.now()))
        target.info("[LMU_API] standings: no row for the player (slot {}) among {} rows", heartbeat_.slot,
                    rows->size());
}

void LivePoller::take_condition(const Json& answer) {
    constexpr std::size_t longest = 400;
    VehicleCondition condition = vehicle_condition(answer);
    publish([&](LiveState& state, Instant now) {
        state.values.tyres = condition.tyres;
        state.values.brakes = condition.brakes;
        state.values.suspension_damage = condition.suspension_damage;
        state.condition_at = now;
    });
    if (condition.text == logged_condition_) return;
    target.info("[LMU_API] vehicle condition: {}", first_characters(condition.text, longest));
    logged_condition_ = std::move(condition.text);
}

void LivePoller::take_discs(const Json& answer) {
    const auto discs = disc_thickness(answer);
    if (!discs) {
        if (misses_discs_.is_due(clock_.now())) target.info("[LMU_API] brakeinfo carried no disc thickness");
        return;
    }
    if (!first_discs_) first_discs_ = discs;
    const auto settings = garage_.values_of(visit_.car);
    const auto new_discs =
        settings ? each_wheel(*settings, "WM_BRAKEDISC", parse_disc_thickness) : std::nullopt;
    const Wheels baseline = new_discs.value_or(*first_discs_);
    Wheels left{};
    std::ranges::transform(*discs, baseline, left.begin(),
                           [](float now, float once) { return std::clamp(now / once, 0.0F, 1.0F); });
    publish([&](LiveState& state, Instant now) {
        state.values.discs = left;
        state.discs_at = now;
    });
    std::string text =
        fmt::format("[LMU_API] brake discs {} m of {} m ({}), left {}", list_text(*discs, 5),
                    list_text(baseline, 5), new_discs ? "garage" : "first reading", list_text(left, 4));
    if (text == logged_discs_) return;
    target.info("{}", text);
    logged_discs_ = std::move(text);
}

void LivePoller::publish_energy_per_lap() {
    publish([&](LiveState& state, Instant) {
        state.values.energy_per_lap = energy_used_ ? energy_used_ : energy_in_menu_;
    });
}

void LivePoller::take_pit_menu(const Json& answer) {
    const auto before = std::exchange(energy_in_menu_, energy_in_pit_menu(answer));
    publish_energy_per_lap();
    if (energy_in_menu_ != before) target.info("[LMU_API] pit menu VE per lap {}", per_lap(energy_in_menu_));
}

void LivePoller::take_usage(const Json& answer) {
    const auto before = std::exchange(energy_used_, energy_used(answer, driver_.value_or(heartbeat_.driver)));
    publish_energy_per_lap();
    if (energy_used_ != before)
        target.info("[LMU_API] strategy/usage VE per lap {} at lap {}", per_lap(energy_used_),
                    heartbeat_.lap);
}

void LivePoller::take_weather(const Json& answer) {
    const WeatherReport report = weather_report(answer);
    publish([&](LiveState& state, Instant) {
        state.values.weather = std::make_shared<const WeatherTable>(report.table);
    });
    target.info("[LMU_API] weather: {}", report.text);
}

void LivePoller::take_garage(const Json& answer) {
    const GarageValues values = garage_values(answer);
    garage_.store(visit_,
                  [&](LoadedCar& car) { car.settings = std::make_shared<const GarageValues>(values); });
    const auto balance = value_of(values, brake_balance);
    if (!balance) {
        if (misses_balance_.is_due(clock_.now()))
            target.info("[LMU_API] CarSetupOverview carried no brake balance");
        return;
    }
    const auto before = garage_.loaded(visit_.car);
    if (!garage_.store_setup_pair(visit_, balance, value_of(values, fuel_level))) return;
    const auto old = before ? before->brake_balance : std::nullopt;
    if (!old || old->current != balance->current || old->text != balance->text)
        target.info("[LMU_API] garage brake balance {} -> {}", setting_text(old), setting_text(balance));
}

}

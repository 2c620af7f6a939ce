#include "broadcast/commentary/items.h"

#include <array>

namespace commentary {
namespace {

constexpr std::array<std::string_view, std::variant_size_v<Happening>> kind_names = {
    "race_start",        "race_finish",      "finishing_order", "overtake",   "batched_overtakes",
    "accident",          "fastest_lap",      "pit_entry",       "pit_exit",   "starting_grid",
    "formation_lap",     "leader_on_camera", "track_cut",       "penalty",    "last_lap",
    "finisher",          "session_start",    "grid_walk",       "safety_car", "rain",
    "qualifying_result", "penalty_withdrawn"};

}

std::string_view commentary_job_kind_name(const Happening& what) { return kind_names.at(what.index()); }

std::string_view item_name(const BoothItem& item) {
    if (const auto* job = std::get_if<CommentaryJob>(&item)) return commentary_job_kind_name(job->what);
    return std::holds_alternative<Replay>(item) ? "replay" : "discussion";
}

EventTime item_event_time(const BoothItem& item) {
    if (const auto* job = std::get_if<CommentaryJob>(&item)) return job->event_time;
    if (const auto* replay = std::get_if<Replay>(&item)) return replay->at;
    return std::get<Discussion>(item).at;
}

std::optional<CarRef> race_event_driver_ref(const Happening& what) {
    return std::visit(
        [](const auto& event) -> std::optional<CarRef> {
            if constexpr (requires {
                              event.driver;
                              event.car;
                          })
                return CarRef{event.car, event.driver};
            if constexpr (requires { event.winner; }) {
                if (event.winner) return CarRef{event.winner->car, event.winner->driver};
            }
            return {};
        },
        what);
}

}

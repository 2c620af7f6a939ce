#pragma once
#include "driving/next_stop.h"
#include "driving/standings/race_place.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace ai_coach {

// All that an answer may say of a session: what the quick answers read, what the language model is told, and
// so all the figures that it may name. Times are in seconds, 0 where there is none; an empty text leaves its
// section out.
struct SessionSummary {
    struct Sector {
        float time = 0;
        std::optional<float> delta;  // to the personal best
    };
    struct Weakness {
        std::string kind, areas, details;  // the kind in the driver's language
        float severity = 0;                // 0 to 1
        float time_cost = 0;               // a lap
        bool cost_is_clamped = false;
        std::string advice;  // in the driver's language
    };
    struct Speeds {
        float entry = 0, apex = 0, exit = 0;  // km/h
    };
    struct Corner {
        Speeds usual, best;
        float lost = 0;               // in the corner alone
        float best_braked_later = 0;  // m
    };
    struct Fuel {
        std::optional<float> litres, laps, burn_per_lap, last_lap_burn;
        bool burn_is_of_other_tracks = false;
        bool has_energy = false;         // that the rules ration, too
        bool energy_ends_first = false;  // `laps` are the energy's
        bool needs_a_lap = false;        // to say how far the share of the tank goes that the game tells
        std::string strategy;

        enum class ToTheEnd : std::uint8_t { unknown, lasts, is_tight, needs_stop };
        ToTheEnd to_the_end = ToTheEnd::unknown;  // of the race
        float save_per_lap = 0;                   // l; 0: the game tells no litres, or it is the last lap
        bool is_saving = false;                   // which he does already
        std::optional<float> to_add;              // l, at a stop
        bool takes_full_tank = false;             // ... and more would not go in
        std::optional<float> to_start_with;       // l, for the whole race; it has not begun, and he has less
        std::optional<float> energy_to_set;       // per cent; in place of the liters, which follow it
        std::optional<float> energy_this_lap;     // ... when he comes in now, and it takes more
    };
    struct Tyres {
        // FL, FR, RL, RR; core °C and psi
        std::optional<std::array<float, 4>> temperatures, pressures, wear;
        std::string temperature_word, pressure_word, wear_note;
        std::optional<std::array<float, 4>> cold_pressures;  // of our setup, for the air of today
        std::optional<std::array<float, 2>> hot_target;      // psi, front and rear
    };
    struct Place {
        std::int32_t position = 0;
        std::optional<float> ahead, behind;              // to the cars around him, in a race
        std::optional<float> leader;                     // on his lap
        bool has_no_gaps = false;                        // the game tells none of anybody
        std::int32_t leader_laps = 0;                    // by which he leads the driver
        std::optional<driving::LappingCar> lapped_by{};  // now: a blue flag is out for him
    };
    // What the setup engineer knows, in the driver's language
    struct Setup {
        enum class Balance : std::uint8_t { neither, understeer, oversteer };
        struct Finding {
            std::string text;
            Balance balance = Balance::neither;
            bool is_advice = true;  // else he only hears of it when he asks about this balance
        };
        struct Change {
            std::string lever, text, why;  // "rear wing", "rear wing plus 1"
            bool is_of_newest_file = false;
            bool is_undone = false;  // it cost him time
        };
        std::vector<Finding> findings;  // of this session, the worst first
        std::vector<Change> changes;    // that files have made, the newest first
        std::string next_file;          // what it will change: "front anti-roll bar minus 1"
        bool lies_in_garage = false;    // a file that he has not loaded yet
        bool sees_slides = true;        // the game tells them
    };
    // To the end of the session
    struct ToGo {
        std::optional<std::int32_t> laps, minutes;
        bool is_untold = false;  // by this game
        bool is_over = false;    // for him
    };

    bool is_in_imperial_units = false;  // as the language model tells it; all figures here are metric
    std::string time_of_day;            // "03:05 PM"
    float minutes = 0;
    std::string track, session;
    int laps = 0;
    float last_lap = 0, personal_best = 0;
    float beaten_best = 0;  // whose place the last lap has taken
    bool last_lap_is_invalid = false;
    bool this_lap_is_lost = false;                 // by which no race is lost
    bool last_lap_is_slow = false;                 // for a reason: it is no measure of his pace
    std::optional<std::array<Sector, 3>> sectors;  // none in a game that has none
    std::optional<Weakness> top_weakness;
    bool has_weakness_that_is_off = false;  // the driver does not want to hear of it
    std::optional<float> optimal_lap;
    std::optional<Corner> corner;  // that was asked about
    std::string corner_lesson;     // what the corner coach works on there, in its words
    std::optional<Fuel> fuel;
    std::optional<Tyres> tyres;
    std::optional<Place> place;
    std::optional<driving::NextStop> stop;  // none: not known
    // Where no stop lies ahead that would tell: in the pits, and outside of a race
    telemetry::Tyre tyres_to_fit = telemetry::Tyre::unknown;
    Setup setup;
    ToGo to_go;
    // What the game itself tells, in the driver's language; empty while it tells nothing at all
    std::string penalty, damage, rain, temperatures;
    std::string technique, top_corners, vehicle_dynamics, consistency, trend, training, race_strategy;
    std::vector<std::string> recent_coaching;
    std::vector<float> live_values;  // speed, pedals, gear and the like, at the moment of the question
};

}

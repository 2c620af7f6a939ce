#pragma once
#include "drive.h"

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>

namespace simulator {

// What the player of the game is looking at.
enum class Screen : std::uint8_t { menu, driving, pause, replay };

// Where the blocks stand and the sockets listen, so that several may run side by side, and what they say that
// a test wants otherwise.
struct Outlets {
    std::string folder = {};
    std::uint16_t port = 0;  // 0: the game's usual one
    std::string password;
    std::string track = "spa";  // its name in AC, where anybody may add a track; in ACC also "silverstone"
    std::string car = {};       // of ACC, AC and RaceRoom. Empty: the usual one
    // Of ACC's broadcasting server: see acc_broadcast.h
    bool is_read_only = false;
    std::string first_driver;
    std::function<void(std::span<const std::byte>)> on_command;
};

// One simulator, as its readers see it. Ends as a game does that is closed: blocks removed, sockets closed.
class Game {
public:
    virtual ~Game() = default;
    virtual void publish(const Moment& moment, Screen screen) = 0;  // 60 times a second
    virtual void announce(const Happening& happening) = 0;          // when it happens
    virtual void begin_session() = 0;  // the next moment is the first of another one
    virtual void restart() {}          // ... of the same one, driven anew
};

[[nodiscard]] std::unique_ptr<Game> acc(const Outlets& outlets);
[[nodiscard]] std::unique_ptr<Game> ac(const Outlets& outlets);
[[nodiscard]] std::unique_ptr<Game> ac_evo(const Outlets& outlets);
[[nodiscard]] std::unique_ptr<Game> raceroom(const Outlets& outlets);
[[nodiscard]] std::unique_ptr<Game> lmu(const Outlets& outlets);
[[nodiscard]] std::unique_ptr<Game> iracing(const Outlets& outlets);
[[nodiscard]] std::unique_ptr<Game> f1(const Outlets& outlets);
[[nodiscard]] std::unique_ptr<Game> ams2(const Outlets& outlets);
[[nodiscard]] std::unique_ptr<Game> forza(const Outlets& outlets);

struct GameOf {
    std::string_view id;
    std::unique_ptr<Game> (*make)(const Outlets& outlets);
    // How all its races are
    bool by_time = false, standing_start = false, has_formation_lap = true;
    double green_from = Plan().green_from;
    bool first_lap_from_green = false;  // is timed so, though the cars come to the line on the move
    bool has_rain = true;               // and tyres for it
    bool ends_by_clock = false;         // a race by time without a further lap

    [[nodiscard]] Plan plan(Plan wanted) const {
        wanted.by_time |= by_time;
        wanted.standing_start |= standing_start;
        wanted.formation_lap &= has_formation_lap;
        wanted.green_from = green_from;
        wanted.ends_by_clock = ends_by_clock && wanted.by_time && wanted.laps_after_zero == 0;
        return wanted;
    }
};
inline constexpr std::array games{
    GameOf{.id = "acc", .make = acc, .by_time = true, .green_from = 0.93},
    GameOf{.id = "ac",
           .make = ac,
           .standing_start = true,
           .has_formation_lap = false,
           .has_rain = false,
           .ends_by_clock = true},
    GameOf{.id = "ac_evo", .make = ac_evo, .standing_start = true, .has_formation_lap = false},
    GameOf{.id = "raceroom", .make = raceroom, .has_rain = false},
    GameOf{.id = "lmu", .make = lmu, .first_lap_from_green = true},
    GameOf{.id = "iracing", .make = iracing, .first_lap_from_green = true},
    GameOf{.id = "f1", .make = f1, .standing_start = true},
    GameOf{.id = "ams2", .make = ams2, .standing_start = true},
    GameOf{.id = "forza", .make = forza, .standing_start = true, .has_formation_lap = false},
};
[[nodiscard]] constexpr const GameOf& game_of(std::string_view id) {
    for (const GameOf& game : games)
        if (game.id == id) return game;
    throw std::invalid_argument(std::string(id));
}

}

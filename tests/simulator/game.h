#pragma once
#include "drive.h"

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>

namespace simulator {

// What the player of the game is looking at.
enum class Screen : std::uint8_t { menu, driving, pause, replay };

// Where the blocks stand and the sockets listen, so that several may run side by side, and what they say that
// a test wants otherwise.
struct Outlets {
    std::string folder = "/dev/shm";
    std::uint16_t port = 0;  // 0: the game's usual one
    std::string password;
    std::string track = "spa";  // its name in Assetto Corsa, where anybody may add a track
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
};
inline constexpr std::array games{
    GameOf{"acc", acc},       GameOf{"ac", ac},
    GameOf{"ac_evo", ac_evo}, GameOf{"raceroom", raceroom},
    GameOf{"lmu", lmu},       GameOf{"iracing", iracing},
    GameOf{"f1", f1},         GameOf{"ams2", ams2},
    GameOf{"forza", forza},
};

}

/*
 * Plays the server side of a broadcast protocol over UDP. answer empties the queue of requests,
 * and obey lets a client enrol, ask for lists or change what is shown. send then passes the
 * session and the cars on to the enrolled clients, and send_event does so for single happenings.
 * Requests are answered from what the last send stored, namely the number of cars and the time.
 * Focus, camera, HUD page and replay are shared, so a change by one client reaches the others with
 * the next session update.
 */
#include "acc_broadcast.h"

#include "circuit.h"

#include <fmt/core.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <limits>

namespace simulator {
namespace {

// These numbers go over the wire, so the order matters: entry_list is 10, track_data 11,
// focus_change 50 and instant_replay 51. obey also relies on the commands that change the view
// starting at hud_page_change.
enum Request {
    enrolment = 1,
    leaving = 9,
    entry_list,
    track_data,
    hud_page_change = 49,
    focus_change,
    instant_replay
};
// The first byte of each datagram sent, from 1 for enrolled to 7 for event.
enum Answer { enrolled = 1, session_state, car_state, entries, track_info, entry, event };

// Reads what a client sends; well-formed, since only ours do.
class Letter {
public:
    explicit Letter(std::span<const std::byte> bytes) : bytes_(bytes) {}
    // Each read uses up its bytes, so calls must follow the order of the fields. The copy is
    // needed because a number may start at an unaligned address; its bytes are taken in the
    // machine's own order.
    template <class T>
    T number() {
        T value{};
        std::memcpy(&value, take(sizeof(T)).data(), sizeof(T));
        return value;
    }
    // A text is a length of two bytes followed by that many bytes, with no zero at the end.
    std::string text() {
        const auto bytes = take(number<std::uint16_t>());
        return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
    }

private:
    // count must not exceed what is left, as subspan requires.
    std::span<const std::byte> take(std::size_t count) {
        const auto taken = bytes_.subspan(0, count);
        bytes_ = bytes_.subspan(count);
        return taken;
    }
    std::span<const std::byte> bytes_;
};

// Stands for a missing time, since 0 would read as a real one.
constexpr std::int32_t no_time = std::numeric_limits<std::int32_t>::max();
std::int32_t milliseconds(std::optional<double> seconds) {
    return seconds ? static_cast<std::int32_t>(std::lround(*seconds * 1000)) : no_time;
}

std::uint16_t id_of(std::size_t car) { return static_cast<std::uint16_t>(acc_car_id(car)); }

// Without sectors the count is 0 and the flags follow directly; with them, three times come in
// between.
void write_lap(ByteWriter& out, std::optional<double> time, std::size_t car,
               const std::array<double, 3>* sectors = nullptr) {
    out.number(milliseconds(time)).number(id_of(car)).number(std::uint16_t{0});
    out.byte(sectors ? 3 : 0);
    if (sectors)
        for (const double sector : *sectors) out.number(milliseconds(sector));
    const bool invalid = false, may_be_best = true, out_lap = false, in_lap = false;
    out.byte(invalid).byte(may_be_best).byte(out_lap).byte(in_lap);
}

// 83456 becomes 01:23.456. Hours aren't split off, so one hour reads 60:00.000.
std::string as_text(int time) {
    return fmt::format("{:02}:{:02}.{:03}", time / 60'000, time / 1000 % 60, time % 1000);
}

// Indexed by Place, so the order must follow that enum; the third and fourth places share a code.
int location_code(Place place) {
    constexpr std::array codes{1, 3, 2, 2, 4};
    return codes[static_cast<std::size_t>(place)];
}

// The clock ends the session, wherever the cars are.
int phase_code(const Moment& moment) {
    enum { pre_formation = 2, formation_lap, pre_session, session, session_over, post_session };
    const bool race = moment.kind == Kind::race;
    // Once time is up, the phase stays at session_over until each car has finished or left, then
    // becomes post_session.
    if (moment.has_started && (moment.time_left <= 0 || moment.is_over)) {
        const bool all_home = std::ranges::all_of(
            moment.cars, [](const CarState& car) { return car.has_finished || car.has_left; });
        return all_home ? post_session : session_over;
    }
    if (moment.has_started) return session;
    if (!race || moment.until_start < 3) return pre_session;
    // With until_start at 60, a moment at 20 s is pre_formation, and one at 40 s is formation_lap
    // unless the first car stands on the grid.
    return moment.cars[0].stage == Stage::grid || moment.time < moment.until_start / 2 ? pre_formation
                                                                                       : formation_lap;
}

int session_code(const Moment& moment) {
    constexpr int hotlap = 11;
    // Tested first, so a time trial gets its own code whatever its kind.
    if (moment.is_time_trial) return hotlap;
    constexpr std::array codes{0, 4, 10};
    return codes[static_cast<std::size_t>(moment.kind)];
}

int model_of(std::size_t car) {
    constexpr std::array gt3{34, 32, 30, 1, 35, 31, 33, 20};
    constexpr std::array gt4{61, 53, 50};
    // From car 9 on, every fifth car is taken from gt4: 9 gets 61, 14 gets 50 and 19 gets 53. Car
    // 4 still comes from gt3, with 35.
    return car % 5 == 4 && car > 4 ? gt4[car % gt4.size()] : gt3[car % gt3.size()];
}

}

void AccBroadcast::answer() {
    while (const auto letter = server_.receive()) {
        received.push_back(letter->datagram);
        // An empty datagram is recorded but has no request byte to read.
        if (!letter->datagram.empty()) obey(*letter);
    }
}

void AccBroadcast::obey(const UdpServer::Letter& letter) {
    Letter in(letter.datagram);
    const int request = in.number<std::uint8_t>();
    // Handled before the connection is read, since a new client has none yet. enrol reads the
    // letter again from its start.
    if (request == enrolment) return enrol(letter);
    const auto connection = in.number<std::int32_t>();
    if (!clients_.contains(connection)) return;
    // The callback hears of a command even when the next line drops it for being read-only.
    if (request >= hud_page_change && on_command) on_command(letter.datagram);
    if (request >= hud_page_change && is_read_only) return;
    switch (request) {
        case leaving: clients_.erase(connection); return;
        case entry_list: return send_entries(letter.from);
        case track_data: return send_track(letter.from, connection);
        case hud_page_change: hud_page = in.text(); return;
        case focus_change:
            // A byte ahead of each part tells whether it follows, so the car and the camera can
            // change separately. The car is given by its id, not its index.
            if (in.number<std::uint8_t>()) focused_car = in.number<std::uint16_t>();
            if (in.number<std::uint8_t>()) {
                camera_set = in.text();
                camera = in.text();
            }
            return;
        case instant_replay: {
            // The two are read in this order, as each declarator is complete before the next
            // begins.
            const auto start = in.number<float>(), length = in.number<float>();
            replay_ = {start, length, time_};
            return;
        }
        default: return;
    }
}

void AccBroadcast::enrol(const UdpServer::Letter& letter) {
    Letter in(letter.datagram);
    in.number<std::uint8_t>();
    const int version = in.number<std::uint8_t>();
    in.text();
    // The password is read only if one is set; nothing is read after it, so skipping it does no
    // harm.
    const bool welcome = version == 4 && (password_.empty() || in.text() == password_);
    ByteWriter out;
    out.byte(enrolled)
        .number(welcome ? next_connection_ : -1)
        .byte(welcome)
        .byte(!is_read_only)
        .text(welcome ? "" : "Wrong password");
    server_.send(letter.from, out.bytes);
    // The number moves on only after the reply has carried it, so client and map agree. A refused
    // client gets -1 and isn't stored.
    if (welcome) clients_[next_connection_++] = letter.from;
}

void AccBroadcast::send_to_all(std::span<const std::byte> datagram) const {
    for (const auto& [connection, client] : clients_) server_.send(client, datagram);
}

void AccBroadcast::send_entries(UdpAddress to) const {
    ByteWriter list;
    // The ids go first in one datagram, then each car follows in a datagram of its own.
    list.byte(entries).number(std::int32_t{0}).number(static_cast<std::uint16_t>(cars_));
    for (std::size_t car = 0; car < cars_; ++car) list.number(id_of(car));
    server_.send(to, list.bytes);
    for (std::size_t car = 0; car < cars_; ++car) {
        Driver driver = driver_of(static_cast<int>(car));
        // Changed before anything is written, so the team name and the three-letter short form
        // follow it.
        if (car == 0 && !first_driver.empty()) driver.last_name = first_driver;
        ByteWriter out;
        out.byte(entry).number(id_of(car)).byte(model_of(car));
        out.text("Team " + driver.last_name).number(driver.number).byte(0).byte(0).number(std::uint16_t{0});
        out.byte(1).text(driver.first_name).text(driver.last_name).text(driver.last_name.substr(0, 3));
        out.byte(0).number(std::uint16_t{0});
        server_.send(to, out.bytes);
    }
}

void AccBroadcast::send_track(UdpAddress to, std::int32_t connection) const {
    ByteWriter out;
    out.byte(track_info).number(connection).text(track.full_name).number(track.id);
    out.number(static_cast<std::int32_t>(circuit().length()));
    // The counts must match what follows: two camera sets with two cameras each, then three HUD
    // pages.
    out.byte(2).text("Drivable").byte(2).text("Cockpit").text("Chase");
    out.text("set1").byte(2).text("Cam1").text("Cam2");
    out.byte(3).text("Blank").text("Basic HUD").text("TV HUD");
    server_.send(to, out.bytes);
}

void AccBroadcast::send(const Moment& moment, int session) {
    // Stored even when nobody listens, because requests that arrive before the next send rely on
    // them.
    cars_ = moment.cars.size();
    time_ = moment.time;
    if (clients_.empty()) return;
    send_session(moment, session);
    for (int car = 0; car < static_cast<int>(cars_); ++car)
        if (!moment.cars[static_cast<std::size_t>(car)].has_left) send_car(moment, car);
}

void AccBroadcast::send_session(const Moment& moment, int session) {
    // The player's car has the focus until a client picks another.
    if (focused_car < 0) focused_car = acc_car_id(static_cast<std::size_t>(moment.player));
    // Session numbers go out relative to the first one sent: if that was 3, session 4 goes out as
    // 1.
    if (!first_session_) first_session_ = session;
    // In milliseconds, like start and length. A replay begun at 100 s has played 2500 by 102.5 s;
    // with a length of 5000, 2500 remain. A negative value means the clock has jumped back.
    const double replayed = replay_ ? (time_ - replay_->begun_at) * 1000 : 0;
    if (replay_ && (replayed >= replay_->length || replayed < 0)) replay_.reset();  // or a restart

    std::optional<double> best;
    // Cars without a best lap are passed over; if none has one, best stays empty and goes out as
    // no_time.
    for (const CarState& car : moment.cars)
        if (car.best_lap) best = std::min(best.value_or(*car.best_lap), *car.best_lap);
    ByteWriter out;
    out.byte(session_state)
        .number(std::uint16_t{0})
        .number(static_cast<std::uint16_t>(session - *first_session_));
    out.byte(session_code(moment)).byte(phase_code(moment));
    out.number(moment.has_started ? static_cast<float>((time_ - moment.started_at) * 1000) : 0.0F)
        .number(static_cast<float>(std::max(moment.time_left, 0.0) * 1000));
    out.number(focused_car).text(camera_set).text(camera).text(hud_page).byte(replay_.has_value());
    if (replay_)
        out.number(static_cast<float>(replay_->start + replayed))
            .number(static_cast<float>(replay_->length - replayed));
    const float afternoon = 14 * 3600;  // s, and it moves in steps
    // At 12.3 s the floor gives 10, so the clock shows 50410 until 15 s.
    out.number(afternoon + static_cast<float>(std::floor(time_ / 5) * 5))
        .byte(static_cast<int>(moment.choices.air))
        .byte(moment.choices.air > 0 ? static_cast<int>(moment.choices.air) + 8 : 0)
        .byte(2)
        .byte(static_cast<int>(2 * moment.choices.rain))  // both to 10
        .byte(static_cast<int>(2 * moment.choices.on_road()));
    write_lap(out, best, 0);
    send_to_all(out.bytes);
}

void AccBroadcast::send_car(const Moment& moment, int number) const {
    constexpr std::int32_t no_delta = 32'767;  // in the pit lane
    const auto index = static_cast<std::size_t>(number);
    const CarState& car = moment.cars[index];
    const auto word = [](int value) { return static_cast<std::uint16_t>(value); };
    // The pit exit counts as running, so the delta and the current lap come back before the car
    // reaches the track.
    const bool is_running = car.place == Place::track || car.place == Place::pit_exit;
    ByteWriter out;
    out.byte(car_state).number(id_of(index)).number(word(0)).byte(1).byte(car.speed > 0 ? car.gear + 1 : 1);
    out.number(static_cast<float>(car.coordinates[0])).number(static_cast<float>(car.coordinates[2]));
    out.number(static_cast<float>(-car.direction)).byte(location_code(car.place));
    out.number(word(static_cast<int>(car.speed * 3.6)));
    out.number(word(car.position)).number(word(car.position)).number(word(0));
    out.number(static_cast<float>(track.place(car.lap_fraction)))
        .number(word(std::max(car.completed_laps, 0)));
    out.number(is_running ? static_cast<std::int32_t>(std::lround(car.to_best.value_or(0) * 1000))
                          : no_delta);
    write_lap(out, car.best_lap, index);
    // Sectors are sent only along with a last lap, so they never stand beside a missing time.
    write_lap(out, car.last_lap, index, car.last_lap ? &car.last_lap_sectors : nullptr);
    write_lap(out, is_running ? std::optional(car.lap_time) : std::nullopt, index);
    send_to_all(out.bytes);
}

void AccBroadcast::send_event(const Happening& happening) {
    using enum Happening::What;
    enum { green = 1, session_over, penalty_message, crash, lap_completed, best_session_lap };
    int code = 0;
    std::string message;
    if (happening.what == lap) {
        code = lap_completed;
        // A lap or a best lap must come with its time, which is read here without a test.
        message = as_text(*happening.time_ms);
    }
    if (happening.what == best_lap) {
        code = best_session_lap;
        message = as_text(*happening.time_ms);
    }
    if (happening.what == accident) code = crash;
    if (happening.what == penalty) {
        code = penalty_message;
        message = "Drive through";
    }
    // Looked at last, so a flag decides the code even if the happening already set one.
    if (happening.flag == TrackFlag::green) code = green;
    if (happening.flag == TrackFlag::chequered) code = session_over;
    // What matches none of the cases above is not sent.
    if (code == 0) return;
    ByteWriter out;
    out.byte(event).byte(code).text(message).number(static_cast<std::int32_t>(happening.at * 1000));
    // -1 says that no car is concerned.
    out.number(happening.car ? acc_car_id(static_cast<std::size_t>(*happening.car)) : -1);
    send_to_all(out.bytes);
}

}

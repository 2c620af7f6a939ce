/*
 * Translates between the bytes of the broadcasting protocol and the program's structs. Incoming
 * bodies go through an Input, which each parse function asks for the fields in the order they are
 * sent; done then yields either the whole message or the place where it was cut off. Outgoing
 * requests are built up in an Output, which starts with the type byte and appends field after
 * field. Numbers are copied in the byte order of the machine, in both directions, and the type of
 * each number decides how many bytes it takes.
 */
#include "telemetry/acc/broadcasting/messages.h"

#include "base/text.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>

namespace telemetry::acc::broadcasting {
namespace {

// Reads field after field. Once the bytes have run out, everything reads as zero and the first such field
// stays known, so that a message is read as one list of its fields and checked at its end.
class Input {
public:
    explicit Input(std::span<const std::byte> bytes) : bytes_(bytes) {}

    template <class T>
    T number() {
        T value{};
        // take has already moved position_ past the field, so the value lies just before it. It is
        // copied because a field may start at an address that is not aligned for T.
        if (take(sizeof(T))) std::memcpy(&value, bytes_.data() + position_ - sizeof(T), sizeof(T));
        // NaN and infinity read as 0, so the clamping and rounding of parsed numbers start from
        // finite values.
        if constexpr (std::is_floating_point_v<T>)
            if (!std::isfinite(value)) return 0;
        return value;
    }
    bool yes() { return number<std::uint8_t>() != 0; }
    std::string text() {
        const auto length = number<std::uint16_t>();
        // The bytes are a view into the datagram up to this point; the result is a string of its
        // own, so messages outlive the buffer.
        if (!take(length)) return {};
        return repair_utf8({reinterpret_cast<const char*>(bytes_.data()) + position_ - length, length});
    }
    // A code beyond the known ones counts as none.
    template <class Code>
    Code code(Code last) {
        const auto value = static_cast<Code>(number<std::uint8_t>());
        return value <= last ? value : Code{};
    }
    template <class Read>
    auto list(std::size_t count, Read read) {
        std::vector<decltype(read(*this))> items;
        // The count comes from the message, so the bytes that are left limit the reservation: a
        // count of 200 with 12 bytes left reserves 12 items. The loop ends at the first item that
        // is cut off; that item is still added, but done then discards the whole message.
        items.reserve(std::min(count, bytes_.size() - position_));
        while (items.size() < count && !cut_off_) items.push_back(read(*this));
        return items;
    }

    // Names the place for the fields that follow, until the next call. A cut-off therefore reports
    // the position where the name was set, which may be some fields before the one that failed; an
    // empty name ends the previous one.
    Input& at(std::string_view field) {
        field_ = {field, position_};
        return *this;
    }
    template <class Message>
    Parsed<Message> done(Message message) const {
        if (cut_off_) return tl::unexpected(*cut_off_);
        return message;
    }

private:
    bool take(std::size_t count) {
        // position_ never passes the end, so the subtraction cannot wrap, whatever the count. Only
        // the first failure is recorded, and after it even a take of 0 bytes fails.
        if (!cut_off_ && count > bytes_.size() - position_) cut_off_ = field_;
        if (cut_off_) return false;
        position_ += count;
        return true;
    }
    std::span<const std::byte> bytes_;
    std::size_t position_ = 0;
    CutOff field_{};
    std::optional<CutOff> cut_off_;
};

LapRecord lap_record(Input& in) {
    // Members in braces are initialised from left to right, which makes this the order of reading.
    // As arguments of an ordinary function call the reads could happen in any order.
    LapRecord lap{.time_ms = in.number<std::int32_t>(),
                  .car_index = in.number<std::uint16_t>(),
                  .driver_index = in.number<std::uint16_t>()};
    lap.splits = in.list(in.number<std::uint8_t>(), [](Input& each) { return each.number<std::int32_t>(); });
    // The byte sent says that the lap is invalid, hence the negation.
    lap.valid = !in.yes();
    // Read only to step over its byte; without this, out_lap and in_lap would each read the flag
    // before their own.
    in.yes();  // whether it may become a best lap
    lap.out_lap = in.yes();
    lap.in_lap = in.yes();
    return lap;
}

class Output {
public:
    explicit Output(std::uint8_t type) { number(type); }

    template <class T>
    Output& number(T value) {
        // The width sent is that of T, so callers must pass the exact type: an int in the place of
        // a std::uint8_t would add three bytes and shift all that follows.
        datagram_.append(reinterpret_cast<const char*>(&value), sizeof(T));
        return *this;
    }
    Output& text(std::string_view value) {
        // A text of 65536 bytes would be announced with length 0. The flag remembers this until
        // checked turns it into an error, so that calls can be chained without a test after each.
        too_long_ |= value.size() > std::numeric_limits<std::uint16_t>::max();
        number(static_cast<std::uint16_t>(value.size()));
        datagram_.append(value);
        return *this;
    }
    [[nodiscard]] std::size_t size() const { return datagram_.size(); }
    // For requests without a text of the caller's, which cannot become too long.
    [[nodiscard]] Datagram datagram() const { return datagram_; }
    [[nodiscard]] Result<Datagram> checked() const {
        if (too_long_) return fail("a text of more than 65535 bytes cannot be sent");
        return datagram_;
    }

private:
    Datagram datagram_;
    bool too_long_ = false;
};

enum Request : std::uint8_t {
    register_client = 1,
    unregister_client = 9,
    request_entry_list = 10,
    request_track_data = 11,
    change_hud_page = 49,
    change_focus = 50,
    play_instant_replay = 51
};

}

std::int32_t session_milliseconds(float session_time) {
    // Clamped as a double because a float cannot hold 2147483647: it would round up to 2147483648,
    // which no longer fits the result. So 1234.6 gives 1235 and -5 gives 0.
    return static_cast<std::int32_t>(
        std::clamp<double>(std::round(session_time), 0, std::numeric_limits<std::int32_t>::max()));
}

// When one of the names is empty, the joining space is left at an end, where trim removes it.
std::string Driver::full_name() const { return std::string(trim(first_name + " " + last_name)); }

// The pointer leads into drivers and is valid only as long as that vector is unchanged.
const Driver* EntryListCar::driver(std::size_t index) const {
    if (drivers.empty()) return nullptr;
    return &drivers[index < drivers.size() ? index : 0];
}

template <>
Parsed<RegistrationResult> parse(std::span<const std::byte> body) {
    Input in(body);
    RegistrationResult result{.connection_id = in.number<std::int32_t>(), .success = in.yes()};
    // The byte sent says whether commands are allowed, the opposite of read_only.
    result.read_only = !in.yes();
    result.error = in.text();
    return in.done(std::move(result));
}

template <>
Parsed<RealtimeUpdate> parse(std::span<const std::byte> body) {
    Input in(body);
    RealtimeUpdate update;
    update.event_index = in.at("event_index").number<std::uint16_t>();
    update.session_index = in.at("session_index").number<std::uint16_t>();
    update.session_type = in.at({}).number<std::uint8_t>();
    update.session_phase = in.number<std::uint8_t>();
    update.session_time = in.number<float>();
    update.session_end_time = in.number<float>();
    update.focused_car_index = in.number<std::int32_t>();
    update.active_camera_set = in.at("active_camera_set").text();
    update.active_camera = in.at("active_camera").text();
    update.current_hud_page = in.at("current_hud_page").text();
    update.is_replay_playing = in.at({}).yes();
    // The two replay times are in the message only while a replay plays; reading them at other
    // times would shift every later field.
    if (update.is_replay_playing) {
        update.replay_session_time = in.number<float>();
        update.replay_remaining_time = in.number<float>();
    }
    update.time_of_day = in.at("time_of_day").number<float>() * 1000;  // sent in seconds
    update.ambient_temp = in.at({}).number<std::uint8_t>();
    update.track_temp = in.number<std::uint8_t>();
    update.clouds = in.number<std::uint8_t>();
    update.rain_level = in.number<std::uint8_t>();
    update.wetness = in.number<std::uint8_t>();
    update.best_session_lap = lap_record(in.at("best_session_lap"));
    return in.done(std::move(update));
}

template <>
Parsed<RealtimeCarUpdate> parse(std::span<const std::byte> body) {
    Input in(body);
    RealtimeCarUpdate car;
    car.car_index = in.number<std::uint16_t>();
    car.driver_index = in.number<std::uint16_t>();
    car.driver_count = in.number<std::uint8_t>();
    // The byte is widened to int before the subtraction, so 0 becomes -1 and not 255; 1 becomes 0,
    // neutral, and 2 first gear.
    car.gear = in.number<std::uint8_t>() - 1;  // 0 is reverse
    car.world_x = in.number<float>();
    car.world_y = in.number<float>();
    car.yaw = in.number<float>();
    car.location = in.code(Location::pit_exit);
    car.speed = in.number<std::uint16_t>();
    car.position = in.number<std::uint16_t>();
    car.cup_position = in.number<std::uint16_t>();
    car.track_position = in.number<std::uint16_t>();
    car.spline_position = std::clamp(in.number<float>(), 0.0F, 1.0F);
    car.laps = in.number<std::uint16_t>();
    car.delta = in.number<std::int32_t>();
    car.best_session_lap = lap_record(in);
    car.last_lap = lap_record(in);
    car.current_lap = lap_record(in);
    return in.done(std::move(car));
}

// The list itself: the cars follow as messages of their own.
template <>
Parsed<EntryList> parse(std::span<const std::byte> body) {
    Input in(body);
    const EntryList list{in.number<std::int32_t>(), in.number<std::uint16_t>()};
    return in.done(list);
}

template <>
Parsed<TrackData> parse(std::span<const std::byte> body) {
    Input in(body);
    const auto text = [](Input& each) { return each.text(); };
    // Not kept, but it must be read to reach the name.
    in.number<std::int32_t>();  // the connection
    TrackData track{.name = in.text(), .id = in.number<std::int32_t>(), .length = in.number<std::int32_t>()};
    // Lists nest: each set brings its name, then a count of its own and that many camera names.
    // Both levels read from the same Input, so a cut-off inside a set ends the outer list too.
    track.camera_sets = in.list(in.number<std::uint8_t>(), [&](Input& each) {
        CameraSet set{.name = each.text()};
        set.cameras = each.list(each.number<std::uint8_t>(), text);
        return set;
    });
    track.hud_pages = in.list(in.number<std::uint8_t>(), text);
    return in.done(std::move(track));
}

template <>
Parsed<EntryListCar> parse(std::span<const std::byte> body) {
    Input in(body);
    EntryListCar car;
    car.car_index = in.number<std::uint16_t>();
    car.car_model = in.number<std::uint8_t>();
    car.team_name = in.text();
    car.race_number = in.number<std::int32_t>();
    car.cup_category = in.number<std::uint8_t>();
    car.current_driver = in.number<std::uint8_t>();
    car.nationality = in.number<std::uint16_t>();
    car.drivers = in.list(in.number<std::uint8_t>(), [](Input& each) {
        Driver driver;
        driver.first_name = each.text();
        driver.last_name = each.text();
        driver.short_name = each.text();
        driver.category = each.number<std::uint8_t>();
        driver.nationality = each.number<std::uint16_t>();
        return driver;
    });
    return in.done(std::move(car));
}

template <>
Parsed<BroadcastingEvent> parse(std::span<const std::byte> body) {
    Input in(body);
    BroadcastingEvent event;
    event.type = in.code(EventType::best_personal_lap);
    event.message = in.text();
    event.time = in.number<std::int32_t>();
    event.car_index = in.number<std::int32_t>();
    return in.done(std::move(event));
}

Result<Registration> registration(std::string_view password) {
    Output out(register_client);
    out.number(protocol_version).text("Corvex Lumora").text(password);
    // Taken right after the password, so the range can be counted back from here. Before it stand
    // type and version (1 byte each), the name (2 + 13) and the password's length (2), so a
    // password of 4 bytes lies at 19 to 23, the end not included.
    const std::size_t end = out.size();
    out.number(update_interval_ms).text("");
    return Registration{TRY(out.checked()), end - password.size(), end};
}

Datagram unregistration(std::int32_t connection) {
    return Output(unregister_client).number(connection).datagram();
}
Datagram entry_list_request(std::int32_t connection) {
    return Output(request_entry_list).number(connection).datagram();
}
Datagram track_data_request(std::int32_t connection) {
    return Output(request_track_data).number(connection).datagram();
}

Result<Datagram> hud_page_request(std::int32_t connection, std::string_view page) {
    return Output(change_hud_page).number(connection).text(page).checked();
}

Result<Datagram> focus_change(std::int32_t connection, std::optional<std::uint16_t> car,
                              std::string_view camera_set, std::string_view camera) {
    Output out(change_focus);
    // The flag byte is sent in either case and tells whether a car index follows. The camera texts
    // below work alike: with only one of them given, the flag is 0 and neither is sent.
    out.number(connection).number(std::uint8_t{car.has_value()});
    if (car) out.number(*car);
    const bool has_camera = !camera_set.empty() && !camera.empty();
    out.number(std::uint8_t{has_camera});
    if (has_camera) out.text(camera_set).text(camera);
    return out.checked();
}

// The focus changes only when the replay plays: the game would forget it otherwise.
Datagram instant_replay_request(std::int32_t connection, float start_ms, float duration_ms) {
    constexpr std::int32_t no_car = -1;
    // Car -1 and two empty texts fill the places for a focus, so the request is 21 bytes long
    // whatever the times.
    return Output(play_instant_replay)
        .number(connection)
        .number(start_ms)
        .number(duration_ms)
        .number(no_car)
        .text("")
        .text("")
        .datagram();
}

}

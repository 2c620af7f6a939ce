/*
 * Registers with the game over a local UDP socket, sends it requests and sorts what comes back by
 * message type. After opening and enrolling, the update has to be called again and again: it
 * drains the socket, hands each parsed message to its handler, and drops the connection after a
 * long silence. A connection id of zero or more is what counts as registered, and it arrives only
 * through an update. Leaving puts the game's HUD page back before it unregisters.
 */
#include "telemetry/acc/broadcasting/client.h"

#include "telemetry/acc/broadcasting/log_target.h"
#include "telemetry/shared/log_text.h"

#include <algorithm>

namespace telemetry::acc::broadcasting {
namespace {

using std::chrono::seconds;

// Puts the separator between bytes only: 01 and ff with a space give "01 ff".
std::string hex(std::span<const std::byte> bytes, std::string_view between, bool upper = false) {
    std::string text;
    for (const std::byte byte : bytes) {
        if (!text.empty()) text += between;
        text += upper ? fmt::format("{:02X}", std::to_integer<int>(byte))
                      : fmt::format("{:02x}", std::to_integer<int>(byte));
    }
    return text;
}

// Types beyond the table share the name of type 0.
std::string_view name_of(std::uint8_t type) {
    constexpr std::array<std::string_view, message_types> names{
        "Unknown",   "RegistrationResult", "RealtimeUpdate", "RealtimeCarUpdate",
        "EntryList", "TrackData",          "EntryListCar",   "BroadcastingEvent"};
    return type < names.size() ? names[type] : names[0];
}

}

Result<std::unique_ptr<Client>> Client::open(std::uint16_t port, const Clock& clock) {
    platform::UdpSocket socket = TRY(platform::UdpSocket::to_local_port(port));
    target.info("ACC Broadcasting client bound to local port {} and connected to 127.0.0.1:{}",
                socket.own_port(), port);
    // The constructor is private, out of reach of `std::make_unique`.
    return std::unique_ptr<Client>(new Client(std::move(socket), clock));
}

// Silence is counted from now on, as if an update had just been heard.
Client::Client(platform::UdpSocket socket, const Clock& clock)
    : socket_(std::move(socket)), clock_(&clock), counting_since_(clock.now()), last_update_(clock.now()) {}

Client::~Client() {
    // An unregistered client still has to leave if it holds a HUD page to put back.
    if (!is_registered() && !hud_page_before_) return;
    target.info("ACC Broadcasting: Dropping client, sending unregister...");
    leave();
}

Result<> Client::send(const Datagram& datagram) { return socket_.send(std::as_bytes(std::span(datagram))); }

// Success means only that the request was sent. The client counts as registered once the answer
// has been taken in by an update.
Result<> Client::enrol(std::string_view password) {
    target.info("ACC Broadcasting: Sending registration (protocol v{}, update interval {}ms)",
                protocol_version, update_interval_ms);
    target.info("ACC Broadcasting: Protocol version {} sent as single byte (0x{:02X})", protocol_version,
                protocol_version);
    const Registration request = TRY(registration(password));
    TRY(send(request.datagram));
    const auto bytes = std::as_bytes(std::span(request.datagram));
    // Logs the bytes before and after the password, and leaves out the password itself.
    target.info("ACC Broadcasting: Registration packet bytes: {} {}",
                hex(bytes.first(request.password_begin), " "), hex(bytes.subspan(request.password_end), " "));
    target.info(
        "ACC Broadcasting: Registration packet sent ({} bytes) - Protocol v{} with correct packet structure",
        bytes.size(), protocol_version);
    return {};
}

// The last connection id and the saved HUD page survive, so that leaving can still restore the
// page.
Result<> Client::enrol_again(std::string_view password) {
    connection_ = -1;
    heard_ = {};
    track_.reset();
    // With the old time kept, the silence check would drop the new registration as soon as it was
    // granted.
    last_update_ = clock_->now();
    target.info("ACC Broadcasting: Re-registering on existing socket (local port {})", socket_.own_port());
    return enrol(password);
}

Result<> Client::update() {
    std::array<std::byte, 2048> buffer;
    // Reads until nothing is waiting. Empty datagrams are skipped, because the next step reads the
    // first byte for the type.
    while (const auto length = TRY(socket_.receive(buffer)))
        if (*length > 0) take(std::span(buffer).first(*length));
    count_messages();
    // Comes after the reading, so an update that has just arrived ends the silence first.
    notice_silence();
    return {};
}

void Client::take(std::span<const std::byte> datagram) {
    const auto type = std::to_integer<std::uint8_t>(datagram[0]);
    // Unknown types share slot 0, which keeps the index within the table.
    ++counts_[type < message_types ? type : 0];
    using enum MessageType;
    switch (static_cast<MessageType>(type)) {
        case RegistrationResult: return take_as<broadcasting::RegistrationResult>(datagram);
        case RealtimeUpdate: return take_as<broadcasting::RealtimeUpdate>(datagram);
        case RealtimeCarUpdate: return take_as<broadcasting::RealtimeCarUpdate>(datagram);
        case EntryList: return take_as<broadcasting::EntryList>(datagram);
        case TrackData: return take_as<broadcasting::TrackData>(datagram);
        case EntryListCar: return take_as<broadcasting::EntryListCar>(datagram);
        case BroadcastingEvent: return take_as<broadcasting::BroadcastingEvent>(datagram);
    }
    if (is_worth_a_line(type))
        target.info("ACC Broadcasting: Unknown message type {} ({} bytes)", type, datagram.size());
}

template <class Message>
void Client::take_as(std::span<const std::byte> datagram) {
    // The first byte is the type and not part of the message. A message that cannot be parsed is
    // logged and changes nothing in what was heard.
    auto message = parse<Message>(datagram.subspan(1));
    if (!message) return log_cut_off(message.error(), datagram);
    const auto type = std::to_integer<std::uint8_t>(datagram[0]);
    const bool comes_all_the_time =
        std::is_same_v<Message, RealtimeUpdate> || std::is_same_v<Message, RealtimeCarUpdate>;
    if (!comes_all_the_time)
        target.info("ACC Broadcasting: Received {} (type={}, {} bytes)", name_of(type), type,
                    datagram.size());
    handle(*std::move(message));
}

// A game that sends what we cannot read does so ten times a second.
bool Client::is_worth_a_line(std::uint8_t type) const { return counts_[type < message_types ? type : 0] < 5; }

void Client::log_cut_off(const CutOff& cut_off, std::span<const std::byte> datagram) const {
    constexpr std::string_view error = "unexpected end of data";
    constexpr std::size_t shortest_event = 6;  // without its type
    const auto type = std::to_integer<std::uint8_t>(datagram[0]);
    if (!is_worth_a_line(type)) return;
    if (!cut_off.field.empty())
        target.info("RealtimeUpdate parse failed at {} (pos {}, len {}): {}", cut_off.field, cut_off.position,
                    datagram.size() - 1, error);
    // Sizes here include the type byte: 6 bytes in all leave 5 for the event, one too few.
    if (type == static_cast<std::uint8_t>(MessageType::BroadcastingEvent)
        && datagram.size() <= shortest_event)
        return target.info("ACC Broadcasting: Event packet too short ({} bytes)", datagram.size() - 1);
    const auto shown = datagram.first(std::min<std::size_t>(datagram.size(), 64));
    target.info("ACC Broadcasting: Failed to parse {} message ({} bytes): {}", name_of(type), datagram.size(),
                error);
    target.info("   Hex dump (first {} bytes): {}", shown.size(), hex(shown, " "));
}

void Client::count_messages() {
    const Instant now = clock_->now();
    if (now - counting_since_ < seconds(30)) return;
    target.info(
        "ACC Broadcasting msg counts (30s): Reg={}, RT={}, CarRT={}, EntryList={}, Track={}, EntryCar={}, "
        "Event={}",
        counts_[1], counts_[2], counts_[3], counts_[4], counts_[5], counts_[6], counts_[7]);
    // This also renews the allowance of log lines for messages that cannot be read.
    counts_ = {};
    counting_since_ = now;
}

// Works in two steps: after 5 seconds what was heard is cleared, after 10 the registration is
// given up. Only a realtime update or a new enrolment resets the time; car updates alone do not.
void Client::notice_silence() {
    const auto silence = std::chrono::duration_cast<seconds>(clock_->now() - last_update_);
    // Once cleared there are no cars left, which keeps this from being repeated and logged on each
    // update.
    if (silence >= seconds(5) && !heard_.cars.empty()) {
        target.info("ACC Broadcasting: No data received for 5 seconds, clearing stale data (was {} cars)",
                    heard_.cars.size());
        heard_ = {};
    }
    if (silence >= seconds(10) && is_registered()) {
        target.info(
            "ACC Broadcasting: No data for {} seconds, marking connection as stale to force reconnection",
            silence.count());
        // The last connection id is kept, for a later restoring of the HUD page.
        connection_ = -1;
    }
}

void Client::leave() {
    // A game that has been silent for a while may still know us, and must not be left without its display.
    if (hud_page_before_ && !is_registered()) connection_ = last_connection_;
    if (!is_registered()) return;
    // Taken out before the request, so a second call does not restore it again. The request
    // carries the connection id and so has to go out before the unregistering.
    if (const auto page = std::exchange(hud_page_before_, std::nullopt)) {
        target.info("ACC Broadcasting: Restoring HUD page to '{}'", *page);
        if (auto restored = request_hud_page(*page); !restored)
            target.info("ACC Broadcasting: Failed to restore HUD page: {}", restored.error().text);
    }
    if (auto sent = send(unregistration(connection_)); !sent)
        target.info("ACC Broadcasting: Failed to send unregister request: {}", sent.error().text);
    else
        target.info("ACC Broadcasting: Sent unregister request (connection_id={})", connection_);
    // Done even when sending failed; afterwards a further call, such as the destructor's, finds
    // nothing to do.
    connection_ = -1;
    heard_ = {};
}

Result<> Client::check_registered() const {
    return is_registered() ? Result<>() : fail("Not connected to ACC Broadcasting");
}

Result<> Client::request_entry_list() {
    // Not being registered is no error here, unlike for the HUD, camera and replay requests.
    if (!is_registered()) return {};
    TRY(send(entry_list_request(connection_)));
    target.info("ACC Broadcasting: Requested entry list (msg_type=10, connection_id={})", connection_);
    return {};
}

Result<> Client::request_hud_page(std::string_view page) {
    TRY(check_registered());
    TRY(send(TRY(hud_page_request(connection_, page))));
    target.info("ACC Broadcasting: Requested HUD page change to '{}'", page);
    return {};
}

// Sends the request and does not wait for an answer, so success says nothing about what the game
// made of it.
Result<> Client::change_focus(std::optional<std::uint16_t> car, std::string_view camera_set,
                              std::string_view camera) {
    TRY(check_registered());
    const Datagram request = TRY(focus_change(connection_, car, camera_set, camera));
    target.info(
        "[ACC CAMERA] Sending CHANGE_FOCUS (type=50): car_index={}, has_camera={}, camera_set='{}', "
        "camera='{}', "
        "msg_len={} bytes",
        option_text(car), !camera_set.empty() && !camera.empty(), camera_set, camera, request.size());
    TRY(send(request));
    target.info("[ACC CAMERA] Command sent successfully");
    return {};
}

Result<> Client::request_instant_replay(float start_ms, float duration_ms, std::optional<Focus> focus) {
    TRY(check_registered());
    // Kept until the game reports that the replay is playing, and applied then. An empty focus
    // replaces an earlier one.
    heard_.focus_of_replay = std::move(focus);
    return send(instant_replay_request(connection_, start_ms, duration_ms));
}

// The pointers lead into the table of cars, so use them before the next update or leaving, which
// may change or clear it.
std::vector<const Car*> Client::active_cars() const {
    std::vector<const Car*> active;
    active.reserve(heard_.cars.size());
    const Instant now = clock_->now();
    for (const Car& car : heard_.cars)
        if (now - car.arrived < seconds(5) && car.location != Location::none && car.position != 0)
            active.push_back(&car);
    return active;
}

std::string Client::driver_name(std::int64_t car_index) const {
    const EntryListCar* entry = heard_.entries.find(car_index);
    const Car* car = heard_.cars.find(car_index);  // the entry list is as old as the session
    // The car's own update says who drives now; without one the entry's current driver is taken.
    const Driver* driver = entry ? entry->driver(car ? car->driver_index : entry->current_driver) : nullptr;
    return driver ? driver->full_name() : std::string();
}

}

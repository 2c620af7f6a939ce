#pragma once
#include "base/clock.h"
#include "platform/udp_socket.h"
#include "telemetry/acc/broadcasting/messages.h"
#include "telemetry/acc/car_table.h"

#include <array>
#include <deque>
#include <memory>
#include <utility>

namespace telemetry::acc::broadcasting {

struct Car : RealtimeCarUpdate {
    Instant arrived;
};

struct Event : BroadcastingEvent {
    Instant arrived;
    std::optional<float> session_time;        // ms; absent when the session was not known yet
    std::optional<std::int32_t> lap_time_ms;  // that the message of a best lap names
    std::string driver;                       // who drove then; empty when that was not known yet
};

struct Focus {
    std::string camera_set, camera;
    std::optional<std::uint16_t> car;
};

// What the game has told about its session.
struct Heard {
    std::optional<RealtimeUpdate> session;
    CarTable<Car> cars;
    CarTable<EntryListCar> entries;
    std::deque<Event> events;               // 50 at most, newest last
    std::optional<float> replay_starts_at;  // ms of session time from which the game can replay
    std::optional<Focus> focus_of_replay;   // wanted as soon as the replay plays
};

// Speaks the broadcasting protocol with the game on this machine. It is driven by `update`, once a frame.
class Client {
public:
    [[nodiscard]] static Result<std::unique_ptr<Client>> open(std::uint16_t port, const Clock& clock);
    ~Client();
    Client(const Client&) = delete;
    Client& operator=(const Client&) = delete;

    Result<> enrol(std::string_view password);
    Result<> enrol_again(std::string_view password);  // forgets everything heard
    Result<> update();                                // takes in whatever has arrived
    void leave();
    // What `before` has hidden is now this one's to put back.
    void take_over_hud(Client& before) {
        blanks_hud = before.blanks_hud;
        hud_page_before_ = std::exchange(before.hud_page_before_, {});
    }

    Result<> request_entry_list();
    Result<> request_hud_page(std::string_view page);
    Result<> change_focus(std::optional<std::uint16_t> car, std::string_view camera_set,
                          std::string_view camera);
    Result<> request_instant_replay(float start_ms, float duration_ms, std::optional<Focus> focus);

    [[nodiscard]] bool is_registered() const { return connection_ >= 0; }
    // A game with a command password lets us listen, and ignores every command.
    [[nodiscard]] bool takes_commands() const { return is_registered() && !is_read_only_; }
    [[nodiscard]] const Heard& heard() const { return heard_; }
    [[nodiscard]] const std::optional<TrackData>& track() const { return track_; }
    // Heard from within the last 5 seconds, somewhere on the circuit, and with a position.
    [[nodiscard]] std::vector<const Car*> active_cars() const;
    // Whoever drives the car now; empty when that is not known.
    [[nodiscard]] std::string driver_name(std::int64_t car_index) const;

    bool blanks_hud =
        false;  // shows the game's empty page, for overlays of our own, and puts the old one back

private:
    Client(platform::UdpSocket socket, const Clock& clock);

    Result<> send(const Datagram& datagram);
    void take(std::span<const std::byte> datagram);
    template <class Message>
    void take_as(std::span<const std::byte> datagram);
    void log_cut_off(const CutOff& cut_off, std::span<const std::byte> datagram) const;
    [[nodiscard]] bool is_worth_a_line(std::uint8_t type) const;
    void handle(const RegistrationResult& result);
    void handle(RealtimeUpdate update);
    void handle(RealtimeCarUpdate car);
    void handle(const EntryList& list);
    void handle(TrackData track);
    void handle(EntryListCar car);
    void handle(BroadcastingEvent event);
    void begin_session(const RealtimeUpdate& update);
    void begin_anew(const RealtimeUpdate& update);
    void follow_replay(const RealtimeUpdate& update);
    void blank_hud();
    void count_messages();
    void notice_silence();
    [[nodiscard]] Result<> check_registered() const;

    platform::UdpSocket socket_;
    const Clock* clock_;
    std::int32_t connection_ = -1, last_connection_ = -1;
    bool is_read_only_ = false;
    Heard heard_;
    std::optional<TrackData> track_;
    std::optional<std::string> hud_page_before_;
    std::array<std::uint32_t, message_types> counts_{};  // of the last half minute
    Instant counting_since_, last_update_;
};

}

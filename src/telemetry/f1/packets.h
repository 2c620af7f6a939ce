#pragma once
#include "base/result.h"
#include "telemetry/f1/layout.h"

#include <map>
#include <vector>

namespace telemetry::f1 {

// A packet's fields, or those of one car in it, wherever its format has them. Of a packet that has not come
// all reads as zero.
class Entry {
public:
    Entry() : fields_({}) {}
    Entry(Fields fields, Format format) : fields_(fields), format_(format) {}

    template <class F>
    auto operator[](F field) const {
        return fields_[field];
    }
    template <class T>
    T operator[](MovedField<T> field) const {
        return fields_[field.in(format_)];
    }
    std::string operator[](const ByFormat<Utf8Text>& text) const { return fields_[in(format_, text)]; }
    [[nodiscard]] Entry row(const Rows& rows, std::size_t index) const {
        return {fields_.row(rows, index), format_};
    }
    [[nodiscard]] bool is_f1_26() const { return format_ == Format::f1_26; }

private:
    Fields fields_;
    Format format_ = Format::f1_24;
};

// The newest packet of each type, of one session of the game.
class Packets {
public:
    // The text says what is wrong with the datagram, which is then not kept.
    Result<> take(std::span<const std::byte> datagram);

    [[nodiscard]] bool has(PacketId id) const { return newest_.contains(id); }
    [[nodiscard]] Entry of(PacketId id) const;
    [[nodiscard]] Entry car(PacketId id, std::size_t index) const;

    // ms
    [[nodiscard]] std::optional<std::int32_t> best_lap(std::size_t car) const;
    // How many it has raced on. 0: the game has yet to tell
    [[nodiscard]] std::size_t compounds(std::size_t car) const;
    // Of the car's driver, and of nobody else in the session. Empty: the game names him later, or never.
    [[nodiscard]] std::string driver(std::size_t car) const;

    [[nodiscard]] std::uint64_t session() const { return session_; }
    // The game has said so, or that the driver sits in its menus. Otherwise its silence is a pause.
    [[nodiscard]] bool is_session_over() const { return is_session_over_; }
    [[nodiscard]] std::uint32_t frame() const { return frame_; }
    // The user only watches.
    [[nodiscard]] bool has_no_driver() const { return player_ >= cars(); }
    // His car, or the one in the picture while he only watches.
    [[nodiscard]] std::size_t player() const;
    [[nodiscard]] std::size_t cars() const { return in(format_, cars_of_format); }
    [[nodiscard]] std::uint8_t safety_car() const { return safety_car_; }
    [[nodiscard]] bool had_formation_lap() const { return had_formation_lap_; }

private:
    void follow_session(std::uint64_t session);
    void follow_end(PacketId id, Fields packet);
    void note_history(Fields history);
    void name_drivers();

    struct Packet {
        Format format = Format::f1_24;
        std::vector<std::byte> bytes;
    };
    std::map<PacketId, Packet> newest_;
    std::map<std::size_t, std::uint32_t> best_laps_;  // ms, by the car's index; 0: none
    std::map<std::size_t, std::size_t> compounds_;    // by the car's index
    struct Driver {
        std::string told, shown;
    };
    std::map<std::size_t, Driver> drivers_;  // by the car's index
    Format format_ = Format::f1_24;
    std::uint64_t session_ = 0;
    bool is_session_over_ = false;
    std::uint32_t frame_ = 0;
    std::size_t player_ = 0;
    std::uint8_t safety_car_ = 0;
    bool had_formation_lap_ = false;
};

}

/*
 * Checks each datagram passed to it, keeps a copy of the newest one per packet type and gathers
 * what is wanted beyond single packets, such as best laps, drivers' names and whether the session
 * is over. take feeds all of this, and the const methods then read it by packet type or car index.
 * A change of session number empties the collected data before the new packet is stored. Each kept
 * packet carries its own format, by which its fields are found.
 */
#include "telemetry/f1/packets.h"

#include "telemetry/shared/units.h"

#include <fmt/format.h>

#include <set>

namespace telemetry::f1 {
namespace {

// A motion packet of 1400 bytes passes as 2025, where 1349 is the least, but fails as 2026, where
// 1325 is the only size.
Result<> check_size(const PacketType& type, Format format, std::size_t size) {
    const std::size_t expected = in(format, type.size);
    if (format == Format::f1_26 && size != expected)
        return fail("F1 26 {} packet is {} bytes, expected exactly {}", type.name, size, expected);
    if (size < expected) return fail("{} too small", type.title);
    return {};
}

}

Result<> Packets::take(std::span<const std::byte> datagram) {
    if (datagram.size() < header::size) return fail("Packet too small");
    const Fields fields(datagram);
    const std::uint16_t number = fields[header::format];
    const auto* known = std::ranges::find(format_numbers, number);
    if (known == format_numbers.end())
        return fail("Unsupported packet format {}: this build reads 2024, 2025 and 2026.", number);
    const std::uint64_t session = fields[header::session];
    // Returning here leaves the player, the frame and the packets of the last session readable.
    if (session == 0) {  // of the menus, or from behind a race's end
        is_session_over_ = true;
        return {};
    }
    // The position in format_numbers becomes the enum's value, so both must keep the same order:
    // 2025 stands at 1, which is f1_25.
    format_ = static_cast<Format>(known - format_numbers.begin());
    player_ = fields[header::player];
    frame_ = fields[header::frame];
    follow_session(session);
    const std::uint8_t id = fields[header::packet_id];
    // Must come before the lookup of the type: event has no entry in packet_types, so its
    // datagrams get no further than that.
    follow_end(static_cast<PacketId>(id), fields);

    const PacketType* type = packet_type(id);
    if (!type) return {};
    TRY(check_size(*type, format_, datagram.size()));
    Packet& packet = newest_[type->id];
    packet.format = format_;
    packet.bytes.assign(datagram.begin(), datagram.end());
    // A session packet of the first two formats passes the size check from 48 bytes on and may end
    // before this field. The last value then stays.
    if (type->id == PacketId::session && datagram.size() > session::safety_car.offset + 1)
        safety_car_ = fields[session::safety_car];
    if (type->id == PacketId::session_history) note_history(fields);
    // Reads the names through newest_, so the packet must be stored by now.
    if (type->id == PacketId::participants) name_drivers();
    // Stays true until the session changes, even when safety_car_ has moved on.
    had_formation_lap_ |= safety_car_ == session::formation_lap;
    return {};
}

void Packets::follow_session(std::uint64_t session) {
    if (session != session_ && session_ != 0) {
        newest_.clear();
        best_laps_.clear();
        compounds_.clear();
        drivers_.clear();
        safety_car_ = 0;
        had_formation_lap_ = false;
    }
    session_ = session;
}

void Packets::follow_end(PacketId id, Fields packet) {
    // Lap data takes back an earlier end, also one that came from a session number of 0.
    if (id == PacketId::lap_data) is_session_over_ = false;
    if (id == PacketId::final_classification
        || (id == PacketId::event && packet[event::code] == event::session_ended))
        is_session_over_ = true;
}

void Packets::note_history(Fields history) {
    const std::size_t car = history[session_history::car], number = history[session_history::best_lap];
    // Laps count from 1 and rows from 0, so lap 5 is row 4. A number of 0 or above 100 has no row
    // and stores 0.
    const bool is_known = number > 0 && number <= session_history::laps.count;
    best_laps_[car] =
        is_known ? history.row(session_history::laps, number - 1)[session_history::lap_time] : 0;
    // The set counts a compound once however often it returns: stints on 16, 17 and 16 make 2. 0
    // is taken out so that it does not count as a compound.
    std::set<std::uint8_t> compounds;
    for (std::size_t stint = 0; stint < session_history::stints.count; ++stint)
        compounds.insert(history.row(session_history::stints, stint)[session_history::visual_compound]);
    compounds.erase(0);
    compounds_[car] = compounds.size();
}

std::optional<std::int32_t> Packets::best_lap(std::size_t car) const {
    const auto found = best_laps_.find(car);
    return found == best_laps_.end() ? std::nullopt : when_positive(within_32_bits(found->second));
}

std::size_t Packets::compounds(std::size_t car) const {
    const auto found = compounds_.find(car);
    return found == compounds_.end() ? 0 : found->second;
}

// Online, who hides his name is "Player", like all others who do. Once told apart they keep their names, also
// when the others have left.
void Packets::name_drivers() {
    const auto told = [&](std::size_t index) -> std::string {
        return car(PacketId::participants, index)[participants::name];
    };
    for (std::size_t index = 0; index < cars(); ++index) {
        const std::string name = told(index);
        // A car whose told name is unchanged is skipped, which is what keeps its shown name
        // stable.
        if (name.empty() || name == drivers_[index].told) continue;
        bool is_shared = false;
        // Compares with the names in the packet and with those told earlier. If car 3 was alone as
        // Player and car 7 then joins as Player, 7 becomes Player 8 while 3 stays Player.
        for (std::size_t other = 0; other < cars(); ++other)
            is_shared |= other != index && (told(other) == name || drivers_[other].told == name);
        drivers_[index] = {name, is_shared ? fmt::format("{} {}", name, index + 1) : name};
    }
}

std::string Packets::driver(std::size_t car) const {
    const auto found = drivers_.find(car);
    return found == drivers_.end() ? std::string() : found->second.shown;
}

std::size_t Packets::player() const {
    const Entry session = of(PacketId::session);
    // Before a session packet has come is_watched reads as 0, so this gives player_ even when it
    // is 255. The result can therefore lie beyond cars().
    return has_no_driver() && session[session::is_watched] == 1 ? session[session::watched_car] : player_;
}

Entry Packets::of(PacketId id) const {
    const auto found = newest_.find(id);
    return found == newest_.end() ? Entry() : Entry(Fields(found->second.bytes), found->second.format);
}

Entry Packets::car(PacketId id, std::size_t index) const {
    const auto found = newest_.find(id);
    if (found == newest_.end()) return {};
    const auto& [format, bytes] = found->second;
    // The pointer is not null here, because take stores only types that packet_type knows.
    const PacketType& type = *packet_type(static_cast<std::uint8_t>(id));
    // Uses the format stored with the packet, not format_, so that the entry size and the car
    // count fit its bytes.
    const Rows cars{type.first_car, in(format, type.car_size), in(format, cars_of_format)};
    return {Fields(bytes).row(cars, index), format};
}

}

/*
 * Makes a datagram of the length its format asks for, all zero but for the header fields set here,
 * and hands out views of its bytes for the rest. Lengths come from the small table first, else
 * from the program's own description of the packet. The id written into the header is read back to
 * find a car's entry.
 */
#include "f1_packet.h"

#include "telemetry/f1/packets.h"

#include <algorithm>

namespace simulator {
namespace {

namespace f1 = telemetry::f1;

struct Shape {
    std::uint8_t id;
    f1::ByFormat<std::size_t> size;
    std::size_t first_car = 0;
    f1::ByFormat<std::size_t> car_size = {};
};
// Where the program reads less than is sent, or nothing
constexpr std::array<Shape, 6> shapes{{
    {1, {753, 753, 926}},
    {f1_only::event, {45, 45, 45}},
    {f1_only::setups, {1133, 1133, 1233}, 29, {50, 50, 50}},
    {f1_only::tyre_sets, {231, 231, 231}},
    {13, {237, 273, 273}},
    {f1_only::lap_positions, {1131, 1131, 1231}},
}};

// The id must be in one of the two tables: the program's answer is dereferenced unasked.
Shape shape_of(std::uint8_t id) {
    const auto* own = std::ranges::find(shapes, id, &Shape::id);
    if (own != shapes.end()) return *own;
    const f1::PacketType& read = *f1::packet_type(id);
    return {id, read.size, read.first_car, read.car_size};
}

}

F1Packet::F1Packet(std::uint8_t id, Format format_) : format(format_), bytes(in(format_, shape_of(id).size)) {
    WrittenFields header = fields();
    header.set(f1::header::format, in(format, f1::format_numbers));
    header.set(f1_only::header::year,
               format == Format::f1_24 ? 24 : 25);  // the last format is the second one's
    header.set(f1_only::header::major_version, 1);
    header.set(f1_only::header::packet_version, 1);
    header.set(f1::header::packet_id, id);
    header.set(f1_only::header::second_player, 255);
}

// For setups, car 2 begins at 29 + 2 * 50 = 129.
WrittenFields F1Packet::car(std::size_t index) {
    const Shape shape = shape_of(std::to_integer<std::uint8_t>(bytes[f1::header::packet_id.offset]));
    return fields().row({shape.first_car, in(format, shape.car_size), in(format, f1::cars_of_format)}, index);
}

}

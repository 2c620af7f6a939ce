/*
 * Builds the bytes of an ONNX model by hand. Inputs, constants, nodes and outputs are each
 * appended to one string as a field of the graph, and `bytes` wraps that string into a model
 * without changing it. ONNX wants nodes in the order of their use, so a value has to be made
 * before the call that takes it.
 */
#include "onnx_writer.h"

namespace simulator {

namespace {

// Protocol buffers, with the field numbers of the ONNX format.
std::string varint(std::uint64_t value) {
    // Seven bits to a byte, the lowest first; the high bit says that more follow. 300 becomes AC
    // 02.
    std::string bytes;
    for (; value >= 0x80; value >>= 7) bytes += static_cast<char>(value | 0x80);
    return bytes + static_cast<char>(value);
}
std::string number(unsigned field, std::int64_t value) {
    // Wire type 0. A negative value goes out as its 64 bits, which takes ten bytes.
    return varint(field << 3) + varint(static_cast<std::uint64_t>(value));
}
std::string block(unsigned field, const std::string& bytes) {
    return varint(field << 3 | 2) + varint(bytes.size()) + bytes;
}

std::string value_info(const std::string& name, int type, const std::string& shape) {
    return block(1, name) + block(2, block(1, number(1, type) + shape));
}

template <class T>
std::string raw(const std::vector<T>& values) {
    // The bytes as they lie in memory. ONNX wants the lowest first, so the machine must store them
    // that way too.
    return {reinterpret_cast<const char*>(values.data()), values.size() * sizeof(T)};
}

}

OnnxWriter::Name OnnxWriter::input(const Name& name, const Wholes& shape, Type type) {
    std::string dimensions;
    // A dimension without a value is one of unknown size.
    for (const std::int64_t size : shape) dimensions += block(1, size == any_size ? "" : number(1, size));
    graph_ += block(11, value_info(name, type, block(2, dimensions)));
    return name;
}

OnnxWriter::Name OnnxWriter::constant(Type type, const Wholes& shape, const std::string& bytes) {
    const Name name = new_name();
    std::string tensor;
    for (const std::int64_t size : shape) tensor += number(1, size);
    graph_ += block(5, tensor + number(2, type) + block(8, name) + block(9, bytes));
    return name;
}

OnnxWriter::Name OnnxWriter::floats(const std::vector<float>& values, const Wholes& shape) {
    return constant(float32, shape.empty() ? Wholes{std::ssize(values)} : shape, raw(values));
}

OnnxWriter::Name OnnxWriter::wholes(const Wholes& values, const Wholes& shape) {
    return constant(int64, shape.empty() ? Wholes{std::ssize(values)} : shape, raw(values));
}

OnnxWriter::Name OnnxWriter::op(const std::string& kind, const std::vector<Name>& inputs,
                                const std::vector<Attribute>& attributes) {
    const Name name = new_name();
    std::string node = block(2, name) + block(4, kind);
    for (const Name& input : inputs) node += block(1, input);
    for (const Attribute& attribute : attributes) {
        // Type and field belong together: 7 and 8 for a list, 2 and 3 for a single number, which
        // needs exactly one value.
        std::string bytes = block(1, attribute.name) + number(20, attribute.is_list ? 7 : 2);
        for (const std::int64_t value : attribute.values) bytes += number(attribute.is_list ? 8 : 3, value);
        node += block(5, bytes);
    }
    graph_ += block(1, node);
    return name;
}

void OnnxWriter::output(const Name& name, const Name& value, Type type) {
    // `op` makes up its names, so a node that changes nothing gives the value the name asked for.
    // Its shape is left open.
    graph_ += block(1, block(1, value) + block(2, name) + block(4, "Identity"));
    graph_ += block(12, value_info(name, type, ""));
}

std::string OnnxWriter::bytes() const {
    return number(1, 8) + block(8, number(2, 13)) + block(7, block(2, "stand-in") + graph_);
}

}

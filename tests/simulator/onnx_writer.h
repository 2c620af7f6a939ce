#pragma once
#include <cstdint>
#include <string>
#include <vector>

namespace simulator {

// Writes tiny ONNX models (operator set 13) that stand in for real ones. Values are known by their names.
//
//     OnnxWriter model;
//     const auto x = model.input("x", {1, any_size});
//     model.output("y", model.op("Mul", {x, model.floats({2})}));
//     write_file("double.onnx", model.bytes());
class OnnxWriter {
public:
    using Name = std::string;
    using Wholes = std::vector<std::int64_t>;
    enum Type : std::uint8_t { float32 = 1, int64 = 7 };
    struct Attribute {
        std::string name;
        Wholes values;
        bool is_list = false;
    };
    static constexpr std::int64_t any_size = -1;

    Name input(const Name& name, const Wholes& shape, Type type = float32);
    // Constants; without a shape they have one dimension.
    Name floats(const std::vector<float>& values, const Wholes& shape = {});
    Name wholes(const Wholes& values, const Wholes& shape = {});
    Name op(const std::string& kind, const std::vector<Name>& inputs,
            const std::vector<Attribute>& attributes = {});
    void output(const Name& name, const Name& value, Type type = float32);

    [[nodiscard]] std::string bytes() const;

private:
    Name constant(Type type, const Wholes& shape, const std::string& raw);
    Name new_name() { return "v" + std::to_string(++names_); }

    std::string graph_;
    int names_ = 0;
};

}

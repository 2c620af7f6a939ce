#pragma once
#include "base/result.h"

#include <cstdint>
#include <filesystem>
#include <map>
#include <memory>
#include <string>
#include <variant>
#include <vector>

// Neural networks, run on the processor by ONNX Runtime. The library is loaded with the first session.
//
//     const auto session = TRY(onnx::Session::open(folder / "vocoder.onnx", 4));
//     auto outputs = TRY(session.run({{"latent", &latent}}, {"wav_tts"}));
//     const onnx::Tensor<float> samples = TRY(outputs.take<float>("wav_tts"));
namespace platform::onnx {

// Dense, the last dimension running fastest.
template <class T>
struct Tensor {
    std::vector<std::int64_t> shape;
    std::vector<T> values;

    bool operator==(const Tensor&) const = default;
};

struct Input {
    std::string name;
    std::variant<const Tensor<float>*, const Tensor<std::int64_t>*> tensor;  // not copied
};

struct Outputs {
    std::map<std::string, std::variant<Tensor<float>, Tensor<std::int64_t>>> by_name;

    // `rank`: the number of dimensions that it must have; 0 for any.
    template <class T>
    [[nodiscard]] Result<Tensor<T>> take(const std::string& name, std::size_t rank = 0) {
        auto entry = by_name.extract(name);
        if (!entry) return fail("output '{}' is missing", name);
        auto* tensor = std::get_if<Tensor<T>>(&entry.mapped());
        if (!tensor) return fail("output '{}' has another element type", name);
        if (rank != 0 && tensor->shape.size() != rank)
            return fail("output '{}' has {} dimensions, not {}", name, tensor->shape.size(), rank);
        return std::move(*tensor);
    }
};

// A loaded model. Copies share it, and several threads may run it at once.
class Session {
public:
    // `threads`: that work on one run; 0 leaves it to the runtime.
    [[nodiscard]] static Result<Session> open(const std::filesystem::path& model, int threads);

    [[nodiscard]] std::vector<std::string> input_names() const;
    [[nodiscard]] std::vector<std::string> output_names() const;
    // A name, type or shape that the model does not know is an error that names the tensor.
    [[nodiscard]] Result<Outputs> run(const std::vector<Input>& inputs,
                                      const std::vector<std::string>& outputs) const;

private:
    struct Loaded;
    explicit Session(std::shared_ptr<const Loaded> loaded) : loaded_(std::move(loaded)) {}

    std::shared_ptr<const Loaded> loaded_;
};

}

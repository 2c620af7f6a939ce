#pragma once
#include "voice/model/files.h"
#include "voice/model/style.h"

namespace voice {

// Four networks in a row: how long the text takes, what it means, noise refined step by step, and the sound.
class SpeechModel {
public:
    struct Take {
        std::string_view language;
        const Style& style;
        float speed = 1;
        std::uint64_t seed = 0;  // of the noise: the same one gives the same sound
        int steps = 8;
        float pause_s = 0.3F;  // between the chunks of a long text
    };

    [[nodiscard]] static Result<SpeechModel> load(const std::filesystem::path& folder, int threads);

    // Mono, at the model's rate, and no longer than it predicted.
    [[nodiscard]] Result<std::vector<float>> synthesize(std::string_view text, const Take& take) const;
    [[nodiscard]] std::int32_t sample_rate() const { return config_.ae.sample_rate; }

private:
    SpeechModel() = default;
    [[nodiscard]] Result<std::vector<float>> synthesize_chunk(std::string_view text, const Take& take) const;

    TtsConfig config_;
    CharacterIndex index_;
    std::vector<platform::onnx::Session> networks_;
};

}

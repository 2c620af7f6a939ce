/*
 * Holds the sizes that the speech pipeline computes with, and the functions that read them and the
 * character table from the model's folder. The description functions tie the structs to the JSON
 * and mark their fields as required.
 */
#pragma once
#include "base/record/describe.h"
#include "base/result.h"

#include <filesystem>

// The speech model's folder: onnx/ has the four networks and the two files below, voice_styles/ the voices.
namespace voice {

struct AEConfig {
    std::int32_t sample_rate = 0, base_chunk_size = 0;
};
constexpr auto description(Of<AEConfig>) {
    return record("AEConfig", field<&AEConfig::sample_rate>(required),
                  field<&AEConfig::base_chunk_size>(required));
}

// The factor enters twice: a latent frame covers base_chunk_size * factor samples and has
// latent_dim * factor channels. With 512, 6 and 24 that is 3,072 samples and 144 channels.
struct TTLConfig {
    std::int32_t chunk_compress_factor = 0, latent_dim = 0;
};
constexpr auto description(Of<TTLConfig>) {
    return record("TTLConfig", field<&TTLConfig::chunk_compress_factor>(required),
                  field<&TTLConfig::latent_dim>(required));
}

struct TtsConfig {
    AEConfig ae;
    TTLConfig ttl;
};
constexpr auto description(Of<TtsConfig>) {
    return record("TtsConfig", field<&TtsConfig::ae>(required), field<&TtsConfig::ttl>(required));
}

using CharacterIndex = std::vector<std::int64_t>;  // token ids by code point

// Looks for the vocoder alone; the other files are first met in SpeechModel::load.
[[nodiscard]] bool has_speech_model(const std::filesystem::path& model_folder);
[[nodiscard]] Result<TtsConfig> load_tts_config(const std::filesystem::path& onnx_folder);
[[nodiscard]] Result<CharacterIndex> load_unicode_indexer(const std::filesystem::path& file);

}

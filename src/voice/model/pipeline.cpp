/*
 * Turns text into sound samples by running four ONNX networks in turn. synthesize() cuts the text
 * into chunks, has synthesize_chunk() speak them one by one and joins the results with silence.
 * Within a chunk the predicted duration fixes the size of the noise, the estimator refines that
 * noise step by step, and the vocoder makes sound of it. The first failure ends the whole text, so
 * no partial sound is returned.
 */
#include "voice/model/pipeline.h"

#include "base/numbers.h"
#include "base/text.h"
#include "base/unicode.h"
#include "voice/text/model_text.h"
#include "voice/text/sentences.h"

#include <algorithm>
#include <cmath>
#include <random>

namespace voice {

using platform::onnx::Input;
using platform::onnx::Session;
using platform::onnx::Tensor;

namespace {

// The values index both network_names and networks_, which load() fills in the order of the names.
// A new order must be made in both lists.
enum Network : std::uint8_t { duration_predictor, text_encoder, vector_estimator, vocoder };
constexpr std::string_view network_names[] = {"duration_predictor", "text_encoder", "vector_estimator",
                                              "vocoder"};

// The model's memory grows with the square of either.
constexpr std::size_t longest_sentence = 2000;
constexpr float longest_chunk_s = 120;

Result<Tensor<float>> run(const Session& network, const std::vector<Input>& inputs, const std::string& output,
                          std::size_t rank = 0) {
    return TRY(network.run(inputs, {output})).take<float>(output, rank);
}

// Ones throughout: a batch holds a single text, so there is no padding to mask out.
Tensor<float> full_mask(std::int64_t length) {
    return {{1, 1, length}, std::vector(static_cast<std::size_t>(length), 1.0F)};
}

Tensor<std::int64_t> text_to_ids(std::string_view prepared, const CharacterIndex& index) {
    Tensor<std::int64_t> ids;
    // A code point past the end of the table becomes -1. With a table of 100 entries, 99 is looked
    // up and 100 is not.
    for (const char32_t c : code_points(prepared)) ids.values.push_back(c < index.size() ? index[c] : -1);
    ids.shape = {1, std::ssize(ids.values)};
    return ids;
}

std::size_t samples_in(float seconds, const TtsConfig& config) {
    return saturated<std::uint32_t>(seconds * static_cast<float>(config.ae.sample_rate));
}

Result<float> seconds_of(const Tensor<float>& duration, float speed) {
    if (duration.values.size() != 1) return fail("'duration' has {} values, not one", duration.values.size());
    // The limit holds for the time after the change of speed: 150 s at speed 1.5 are 100 s and
    // pass. A speed of zero gives infinity or NaN, which the next check refuses.
    const float seconds = duration.values[0] / speed;
    if (!std::isfinite(seconds) || seconds > longest_chunk_s)
        return fail("'duration' is {} seconds", seconds);
    return seconds;
}

Result<Tensor<float>> draw_initial_latent(float seconds, const TtsConfig& config, std::uint64_t seed) {
    constexpr std::int64_t most_values = 1 << 26;
    const auto& [rate, base_chunk_size] = config.ae;
    const auto& [factor, latent_dim] = config.ttl;
    // The sizes come from a file and are divided by below, so zero must not get through.
    if (std::min({rate, base_chunk_size, factor, latent_dim}) <= 0)
        return fail("tts.json has a size below 1");
    const std::int64_t chunk_size = std::int64_t{base_chunk_size} * factor;
    const std::int64_t channels = std::int64_t{latent_dim} * factor;
    // Speech under two seconds gets four frames more than its length needs; synthesize_chunk()
    // cuts the sound back to the predicted length.
    const std::int64_t extra_frames = seconds < 2 ? 4 : 0;
    const auto samples = static_cast<std::int64_t>(samples_in(seconds, config));
    // Rounds up to whole frames. One second at 44,100 Hz with frames of 3,072 samples needs 14.4,
    // so 15, and the four extra ones make 19.
    const std::int64_t frames = (samples + chunk_size - 1) / chunk_size + extra_frames;
    // Dividing the limit, rather than multiplying frames by channels, keeps the test itself from
    // overflowing.
    if (frames > most_values / channels) return fail("tts.json has sizes that are too large");

    Tensor<float> latent{{1, channels, frames},
                         std::vector<float>(static_cast<std::size_t>(channels * frames))};
    // The generator is made afresh from the seed for each chunk, so a chunk's noise does not
    // depend on the chunks before it. The numbers that normal_distribution makes of a seed may
    // differ between standard libraries.
    std::mt19937_64 chance(seed);
    std::normal_distribution<double> noise;
    for (float& value : latent.values) value = static_cast<float>(noise(chance));
    return latent;
}

}

Result<SpeechModel> SpeechModel::load(const std::filesystem::path& folder, int threads) {
    const std::filesystem::path onnx = folder / "onnx";
    SpeechModel model;
    model.config_ = TRY(load_tts_config(onnx));
    for (const std::string_view name : network_names)
        model.networks_.push_back(TRY(Session::open(onnx / fmt::format("{}.onnx", name), threads)));
    model.index_ = TRY(load_unicode_indexer(onnx / "unicode_indexer.json"));
    return model;
}

Result<std::vector<float>> SpeechModel::synthesize(std::string_view text, const Take& take) const {
    // Counts only for exactly "ko" or "ja"; a longer tag such as "ko-KR" gets 300.
    const std::size_t budget = take.language == "ko" || take.language == "ja" ? 120 : 300;
    std::vector<float> samples;
    std::size_t pause = 0;
    for (const std::string& chunk : split_into_chunks(text, budget)) {
        if (character_count(chunk) > longest_sentence)
            return fail("a sentence has more than {} characters", longest_sentence);
        const std::vector<float> spoken = TRY(synthesize_chunk(chunk, take));
        // exchange() hands back the old pause, which is 0 before the first chunk, so silence falls
        // between chunks but not at either end. 0.3 s at 44,100 Hz adds 13,230 zeros.
        samples.resize(samples.size() + std::exchange(pause, samples_in(take.pause_s, config_)));
        samples.insert(samples.end(), spoken.begin(), spoken.end());
    }
    return samples;
}

Result<std::vector<float>> SpeechModel::synthesize_chunk(std::string_view text, const Take& take) const {
    const Tensor<std::int64_t> ids = text_to_ids(TRY(prepare_text(text, take.language)), index_);
    const Tensor<float> text_mask = full_mask(ids.shape[1]);
    // An Input holds a pointer to its tensor, so the tensors have to outlive the runs that use
    // them.
    const Input text_ids{"text_ids", &ids}, mask{"text_mask", &text_mask},
        style{"style_ttl", &take.style.ttl};

    const auto duration =
        TRY(run(networks_[duration_predictor], {text_ids, {"style_dp", &take.style.dp}, mask}, "duration"));
    const float seconds = TRY(seconds_of(duration, take.speed));
    const auto embedding = TRY(run(networks_[text_encoder], {text_ids, style, mask}, "text_emb", 3));

    Tensor<float> latent = TRY(draw_initial_latent(seconds, config_, take.seed));
    const Tensor<float> latent_mask = full_mask(latent.shape[2]);
    const Tensor<float> steps{{1}, {static_cast<float>(take.steps)}};
    // The estimator is told steps 0 to steps - 1 and gets its own last output back as the next
    // input. With no steps the bare noise would go to the vocoder.
    for (int done = 0; done < take.steps; ++done) {
        const Tensor<float> step{{1}, {static_cast<float>(done)}};
        const std::vector<Input> inputs{
            {"noisy_latent", &latent}, {"text_emb", &embedding}, style, {"latent_mask", &latent_mask}, mask,
            {"current_step", &step},   {"total_step", &steps}};
        latent = TRY(run(networks_[vector_estimator], inputs, "denoised_latent", 3));
    }

    std::vector<float> samples = TRY(run(networks_[vocoder], {{"latent", &latent}}, "wav_tts")).values;
    // Only ever shortens: a vocoder output below the predicted length stays as it is.
    samples.resize(std::min(samples.size(), samples_in(seconds, config_)));
    return samples;
}

}

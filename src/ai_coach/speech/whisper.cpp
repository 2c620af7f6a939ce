#include "ai_coach/speech/whisper.h"

#include "ai_coach/speech/log_mel.h"
#include "base/log.h"
#include "base/text.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace ai_coach {
namespace {

namespace onnx = platform::onnx;
using Floats = onnx::Tensor<float>;

constexpr LogTarget log{"corvex_lumora_lib::ai_coach::whisper"};

template <class T>
Result<T> labelled(std::string_view what, Result<T> result) {
    if (!result) return fail("{}: {}", what, result.error().text);
    return result;
}

Result<onnx::Session> open_whisper_session(const std::filesystem::path& file, int threads) {
    if (std::error_code unknown; !exists(file, unknown))
        return fail("whisper ONNX file not found: {}", file.string());
    return labelled("load " + file.string(), onnx::Session::open(file, std::max(threads, 1)));
}

// Exports differ in how they name their tensors.
bool is_named(std::string_view name, std::string_view part) { return name.find(part) != name.npos; }

std::optional<std::string> find_name_containing(const std::vector<std::string>& names,
                                                std::string_view part) {
    const auto found = std::ranges::find_if(names, [&](auto& name) { return is_named(name, part); });
    return found == names.end() ? std::nullopt : std::optional(*found);
}

Result<Floats> encode(const WhisperModel& model, std::span<const float> samples) {
    const auto inputs = model.encoder.input_names(), outputs = model.encoder.output_names();
    if (inputs.empty()) return fail("encoder has no inputs");
    if (outputs.empty()) return fail("encoder has no outputs");
    const Floats mel{{1, static_cast<std::int64_t>(model.filters.n_mels()), mel_frames},
                     log_mel_spectrogram(samples, model.filters)};
    auto made = TRY(labelled("encoder run", model.encoder.run({{inputs[0], &mel}}, {outputs[0]})));
    return labelled("encoder output", made.take<float>(outputs[0]));
}

// One text in the making. What a decoder has worked out for the tokens so far is kept for the next step.
class Decoding {
public:
    explicit Decoding(const Floats& heard) : heard_(heard) {}

    // The logits of what may follow `tokens`. `run`: its name in an error.
    Result<Floats> step(const onnx::Session& decoder, std::vector<Token> tokens, std::string_view run) {
        const auto count = std::ssize(tokens);
        const onnx::Tensor<Token> ids{{1, count}, std::move(tokens)};
        onnx::Tensor<std::int64_t> positions{{count}, std::vector<std::int64_t>(ids.values.size())};
        std::iota(positions.values.begin(), positions.values.end(), position_);
        position_ += count;

        const auto logits = find_name_containing(decoder.output_names(), "logits");
        if (!logits) return fail("no logits output");
        std::vector<std::string> wanted = decoder.output_names();
        std::erase_if(wanted, [&](auto& name) { return name != *logits && !is_named(name, "present"); });
        auto made = TRY(labelled(run, decoder.run(TRY(inputs_of(decoder, ids, positions)), wanted)));
        for (const std::string& name : wanted)
            if (name != *logits)
                cache_[replace_all(name, "present", "past_key_values")] =
                    TRY(labelled("present", made.take<float>(name)));
        return labelled("logits", made.take<float>(*logits));
    }

private:
    Result<std::vector<onnx::Input>> inputs_of(const onnx::Session& decoder, const onnx::Tensor<Token>& ids,
                                               const onnx::Tensor<std::int64_t>& positions) const {
        const std::vector<std::string> names = decoder.input_names();
        std::vector<onnx::Input> inputs;
        if (auto name = find_name_containing(names, "input_ids")) inputs.push_back({*name, &ids});
        if (auto name = find_name_containing(names, "encoder_hidden")) inputs.push_back({*name, &heard_});
        if (auto name = find_name_containing(names, "cache_position")) inputs.push_back({*name, &positions});
        for (const std::string& name : names) {
            if (!is_named(name, "past_key_values")) continue;
            const auto kept = cache_.find(name);
            if (kept == cache_.end()) return fail("missing KV cache entry {}", name);
            inputs.push_back({name, &kept->second});
        }
        return inputs;
    }

    const Floats& heard_;
    std::map<std::string, Floats> cache_;
    std::int64_t position_ = 0;
};

// The likeliest of the tokens from `first` to before `bound`, at the last position; of equals the lowest.
std::optional<Token> likeliest(const Floats& logits, Token first, Token bound) {
    const std::int64_t size = logits.shape.empty() ? 0 : logits.shape.back();
    bound = std::min(bound, size);
    if (first >= bound || size > std::ssize(logits.values)) return std::nullopt;
    const auto row = logits.values.end() - size;
    return std::max_element(row + first, row + bound) - row;
}

// Of that token, at the first position
float probability(const Floats& logits, Token token) {
    const std::int64_t size = logits.shape.empty() ? 0 : logits.shape.back();
    if (token >= size || size > std::ssize(logits.values)) return 0;
    const auto row = std::span(logits.values).first(static_cast<std::size_t>(size));
    const float most = std::ranges::max(row);
    const auto weight = [&](float logit) { return std::exp(logit - most); };
    return weight(row[static_cast<std::size_t>(token)])
           / std::transform_reduce(row.begin(), row.end(), 0.0F, std::plus(), weight);
}

Result<Token> language_token(const WhisperModel& model, const Floats& heard,
                             const std::optional<std::string>& language) {
    const Vocabulary& vocabulary = model.vocabulary;
    if (language) {
        if (const auto token = vocabulary.special_token_id("<|" + *language + "|>")) return *token;
        return fail("unknown language code '{}'", *language);
    }
    const auto first = vocabulary.special_token_id("<|en|>"),
               bound = vocabulary.special_token_id("<|translate|>");
    if (!first || !bound) return fail("no language token range");
    const Floats logits = TRY(Decoding(heard).step(model.decoder, {model.start}, "lang detect run"));
    if (const auto token = likeliest(logits, *first, *bound)) return *token;
    return fail("empty logits");
}

// Nothing else stops a model that repeats itself. Hindi needs the most, up to three a syllable, and asks at
// the end of a sentence. The decoder has room for twice as many as the upper bound.
std::size_t most_tokens(std::span<const float> samples) {
    constexpr std::size_t rate = 16'000, in_a_second = 25;
    return std::clamp<std::size_t>(samples.size() * in_a_second / rate, 64, 224);
}

}

Result<WhisperModel> open_whisper_model(const std::filesystem::path& folder, int threads) {
    auto encoder = TRY(open_whisper_session(folder / "encoder_model.onnx", threads));
    auto decoder = TRY(open_whisper_session(folder / "decoder_model.onnx", threads));
    auto with_past = TRY(open_whisper_session(folder / "decoder_with_past_model.onnx", threads));
    auto vocabulary = TRY(Vocabulary::read(folder / "tokenizer.json"));
    WhisperModel model{std::move(encoder), std::move(decoder), std::move(with_past), std::move(vocabulary)};
    for (const auto& [token, name] : {std::pair{&model.start, "<|startoftranscript|>"},
                                      {&model.end, "<|endoftext|>"},
                                      {&model.transcribe, "<|transcribe|>"},
                                      {&model.no_timestamps, "<|notimestamps|>"},
                                      {&model.first_timestamp, "<|0.00|>"}}) {
        const auto id = model.vocabulary.special_token_id(name);
        if (!id) return fail("tokenizer missing special token {}", name);
        *token = *id;
    }
    for (const char* name : {"<|nospeech|>", "<|nocaptions|>"})
        if (const auto token = model.vocabulary.special_token_id(name)) model.no_speech = token;
    model.filters = TRY(read_filter_bank(folder / "mel_filters.npy"));
    log.info("[WHISPER] Model loaded from {} ({} mel bins)", folder.string(), model.filters.n_mels());
    return model;
}

Result<std::string> transcribe_speech(const WhisperModel& model, std::span<const float> samples,
                                      const std::optional<std::string>& language) {
    constexpr float surely_silent = 0.7F;  // the shortest of spoken questions have up to 0.6
    const Floats heard = TRY(encode(model, samples));
    const Token spoken_in = TRY(language_token(model, heard, language));
    Decoding decoding(heard);
    std::vector<Token> text;
    while (text.size() < most_tokens(samples)) {
        const Floats logits = TRY(
            text.empty() ? decoding.step(
                model.decoder, {model.start, spoken_in, model.transcribe, model.no_timestamps}, "decoder run")
                         : decoding.step(model.decoder_with_past, {text.back()}, "decoder_past run"));
        // Out of silence the model makes words all the same.
        if (text.empty() && model.no_speech && probability(logits, *model.no_speech) > surely_silent)
            return "";
        const auto next = likeliest(logits, 0, model.first_timestamp);
        if (!next) return fail("malformed logits");
        if (*next == model.end) break;
        text.push_back(*next);
    }
    return std::string(trim(model.vocabulary.decode(text)));
}

}

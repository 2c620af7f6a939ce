/*
 * Turns text into speech clips with a model loaded from disk, and keeps finished clips in an
 * optional cache folder. synthesize first settles language, text, speed and expression, then looks
 * in the cache, and only on a miss locks the Studio, which speaks sentence by sentence and joins
 * the takes. Copies of a TtsEngine share one Shared, and so one model, one cache and one poisoned
 * flag. Once synthesis has thrown, that flag turns away later calls on each copy.
 */
#include "voice/engine.h"

#include "base/guarded.h"
#include "base/log.h"
#include "base/text.h"
#include "base/threads.h"
#include "platform/replace_file.h"
#include "voice/model/pipeline.h"
#include "voice/model/takes.h"
#include "voice/text/english.h"
#include "voice/text/other_languages.h"
#include "voice/text/ranges_and_clock.h"
#include "voice/text/sentences.h"
#include "voice/text/spoken_words.h"

#include <algorithm>
#include <cmath>

namespace voice {

namespace {

constexpr int model_threads = 4;

// Each file is read once.
class Styles {
public:
    explicit Styles(std::filesystem::path folder) : folder_(std::move(folder)) {}

    Result<Style> of(const std::string& voice, float expression) {
        const Style own = TRY(plain(voice));
        if (expression == 0) return own;
        // The average is needed only for a nonzero expression, so it is made on first use and
        // kept. It needs all five styles: if one cannot be loaded, the call fails and the next one
        // tries again.
        if (!average_) {
            std::vector<Style> men;
            for (const char* man : {"M1", "M2", "M3", "M4", "M5"}) men.push_back(TRY(plain(man)));
            average_ = TRY(average_styles(men));
        }
        return exaggerate_style(own, *average_, expression);
    }

private:
    Result<Style> plain(const std::string& voice) {
        // Only styles that loaded are stored, so a voice that failed is looked for again next
        // time.
        if (const auto known = by_voice_.find(voice); known != by_voice_.end()) return known->second;
        const auto style = load_voice_style(folder_, voice);
        if (!style) return fail("TTS voice '{}' not found: {}", voice, style.error().text);
        return by_voice_[voice] = *style;
    }

    std::filesystem::path folder_;
    std::map<std::string, Style> by_voice_;
    std::optional<Style> average_;
};

struct Studio {
    SpeechModel model;
    Styles styles;

    Result<Clip> record(const Utterance& utterance) {
        const Style style = TRY(styles.of(utterance.voice, utterance.expression));
        // pcm_of writes samples as they come, and the pause below is counted in frames at
        // clip_rate. Another rate would play at the wrong speed and pitch.
        if (model.sample_rate() != clip_rate)
            return fail("TTS synthesis failed: the model's sample rate is {}", model.sample_rate());
        std::vector<float> samples;
        for (const std::string& sentence : split_into_sentences(utterance.text)) {
            const auto take = best_take(sentence, [&](std::uint64_t seed) {
                return model.synthesize(sentence, {utterance.language, style, utterance.speed, seed});
            });
            if (!take) return fail("TTS synthesis failed: {}", take.error().text);
            // Appends zeros between sentences, not before the first: 13,230 frames at 44,100 a
            // second are 0.3 s. playable_pieces looks for a run of at least this length to cut a
            // long clip.
            if (!samples.empty()) samples.resize(samples.size() + sentence_gap_frames);
            samples.insert(samples.end(), take->begin(), take->end());
        }
        return std::make_shared<const std::string>(pcm_of(samples));
    }
};

std::jthread open_cache(const std::filesystem::path& folder) {
    std::error_code error;
    create_directories(folder, error);
    if (error) {
        log_info("[TTS] Disk cache unavailable at {}: {}", folder.string(), error.message());
        return {};
    }
    log_info("[TTS] Disk cache enabled at {}", folder.string());
    // Pruning has a thread of its own, so loading does not wait for it. The folder is captured by
    // value and stays valid for that thread.
    return start_thread("tts-cache-prune", [folder](const std::stop_token&) { prune_speech_cache(folder); });
}

// Work that throws is told apart from work that fails.
template <class T, class Work>
Result<T> unless_it_throws(std::string_view during, Work work, std::atomic<bool>* threw = nullptr) {
    // A starting value that `work` overwrites. An error that `work` returns goes back unchanged;
    // only an exception sets `threw`, which is how synthesis poisons the engine while an ordinary
    // failure leaves it usable.
    Result<T> answer = fail("not run");
    const auto thrown = contain("tts-engine", [&] { answer = work(); });
    if (!thrown) return answer;
    if (threw) *threw = true;
    log_info("[TTS] Supertonic TTS panicked during {}: {}", during, *thrown);
    return fail("Supertonic TTS panicked during {}: {}", during, *thrown);
}

}

struct TtsEngine::Shared {
    Shared(Studio loaded, std::optional<std::filesystem::path> cache)
        : studio(std::move(loaded)), cache_folder(std::move(cache)) {
        if (cache_folder) pruning = open_cache(*cache_folder);
    }

    Guarded<Studio> studio;
    const std::optional<std::filesystem::path> cache_folder;
    std::atomic<bool> poisoned = false;
    // Declared last and so destroyed first: its destructor waits for the pruning to end before the
    // other members go.
    std::jthread pruning;
};

std::string normalize_for_speech(std::string_view text, std::string_view language) {
    const std::string_view code = normalizer_language(language);
    // Broken UTF-8 is repaired before the steps that read the text, and car numbers are expanded
    // before the rules of the language see them.
    const std::string words = expand_car_numbers(repair_utf8(text), code);
    return code == "en" ? normalize_english(words) : normalize_other_language(words, code);
}

Result<TtsEngine> TtsEngine::load(const std::filesystem::path& model_folder,
                                  std::optional<std::filesystem::path> cache_folder) {
    return unless_it_throws<TtsEngine>("initialization", [&]() -> Result<TtsEngine> {
        auto model = SpeechModel::load(model_folder, model_threads);
        if (!model) return fail("Failed to load Supertonic TTS: {}", model.error().text);
        Studio studio{std::move(*model), Styles(model_folder / "voice_styles")};
        return TtsEngine(std::make_shared<Shared>(std::move(studio), std::move(cache_folder)));
    });
}

Result<Clip> TtsEngine::synthesize(Utterance utterance) const {
    if (shared_->poisoned) return fail("TTS engine poisoned after panic, restart required");
    // The language comes first, since the text is normalized by it. All four fields must be
    // settled before the cache path is made, so that requests which end up alike use the same
    // file: a speed of 1.1 is spoken and filed as 1.05.
    utterance.language = normalizer_language(utterance.language);
    utterance.text = normalize_for_speech(utterance.text, utterance.language);
    utterance.speed = std::clamp(utterance.speed, 0.7F, 1.05F);
    utterance.expression =
        std::isfinite(utterance.expression) ? std::clamp(utterance.expression, 0.0F, 2.5F) : 0;

    std::optional<std::filesystem::path> file;
    if (shared_->cache_folder) file = speech_cache_path(*shared_->cache_folder, utterance);
    // A hit returns before the studio is locked, so it does not wait for a synthesis in progress.
    if (Clip cached = file ? read_cached_speech(*file) : nullptr) return cached;

    const auto studio = shared_->studio.lock();
    const Clip clip = TRY(unless_it_throws<Clip>(
        "synthesis", [&] { return studio->record(utterance); }, &shared_->poisoned));
    // A clip that cannot be stored is still returned; the loss is only that it may have to be made
    // again.
    if (file) std::ignore = platform::replace_file(*file, *clip);
    return clip;
}

}

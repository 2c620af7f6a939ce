#pragma once
#include "base/result.h"
#include "voice/speech_cache.h"

#include <optional>

namespace voice {

// The text as the model is to read it: figures and abbreviations as words. Takes any bytes.
[[nodiscard]] std::string normalize_for_speech(std::string_view text, std::string_view language);

// Text to sound. Copies share the model, which makes one utterance at a time.
class TtsEngine {
public:
    // Takes seconds. `cache_folder`: none on a machine that has no place for it.
    [[nodiscard]] static Result<TtsEngine> load(const std::filesystem::path& model_folder,
                                                std::optional<std::filesystem::path> cache_folder);

    // What is in the cache comes at once, whoever else is using the model.
    [[nodiscard]] Result<Clip> synthesize(Utterance utterance) const;

private:
    struct Shared;
    explicit TtsEngine(std::shared_ptr<Shared> shared) : shared_(std::move(shared)) {}

    std::shared_ptr<Shared> shared_;
};

}

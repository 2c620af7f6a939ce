#include "voice/voice.h"

#include "base/log.h"
#include "voice/model/files.h"

namespace voice {

Result<TtsEngine> Voice::load() {
    ++loading_;
    auto loaded = TtsEngine::load(
        parts.model_folder,
        parts.cache_root ? std::optional(*parts.cache_root / speech_cache_generation) : std::nullopt);
    failure_.set(loaded ? "" : loaded.error().text);
    --loading_;
    return loaded;
}

void Voice::put(std::optional<TtsEngine>& slot, std::optional<TtsEngine> next) {
    loaded_ = next.has_value();
    slot = std::move(next);
}

void Voice::load_at_start() {
    if (!has_speech_model(parts.model_folder)) {
        log_info("Supertonic model files not found at {}", parts.model_folder.string());
        return log_info("TTS will be unavailable until models are downloaded");
    }
    const Instant began = SystemClock().now();
    const auto loaded = load();
    if (!loaded) {
        log_error("Failed to load native TTS engine: {}", loaded.error().text);
        return log_info("TTS will be unavailable until models are re-downloaded");
    }
    put(*engine.lock(), *loaded);
    log_info("Native TTS engine loaded in {:.0f}ms (model dir: {})",
             seconds_between(began, SystemClock().now()) * 1000, parts.model_folder.string());
}

Result<> Voice::set_enabled(bool enabled) {
    auto slot = engine.try_lock();
    if (!slot) return fail("Failed to lock TTS engine");
    enabled = enabled || parts.always_on;
    if (!enabled && *slot) {
        log_info("Removing TTS instance (Voice Coaching disabled)...");
        put(*slot, std::nullopt);
        log_info("TTS instance removed");
    } else if (*slot) {
        log_info("TTS already available (shared instance)");
    } else if (enabled) {
        log_info("Loading native TTS engine (Voice Coaching enabled)...");
        if (!has_speech_model(parts.model_folder)) {
            log_info("Supertonic model files not found - download models first");
        } else if (const auto loaded = load()) {
            put(*slot, *loaded);
            log_info("Native TTS engine loaded");
        } else {
            log_info("Failed to load TTS engine: {}", loaded.error().text);
        }
    }
    slot.unlock();
    return tell(SetEnabled{enabled});
}

Result<> Voice::reload() {
    log_info("Reloading TTS engine after model download...");
    if (!has_speech_model(parts.model_folder))
        return fail("Supertonic model files not found at {}", parts.model_folder.string());
    const auto loaded = load();
    if (!loaded) return fail("Failed to load TTS engine: {}", loaded.error().text);
    put(*engine.lock(), *loaded);
    log_info("Native TTS engine loaded after model download");
    return {};
}

void Voice::unload() { put(*engine.lock(), std::nullopt); }

VoiceStatus Voice::status() const {
    using enum VoiceStatus::State;
    if (loading_ > 0) return {loading};
    if (loaded_) return {ready};
    if (!has_speech_model(parts.model_folder)) return {missing};
    const std::string error = *failure_.get();
    return {error.empty() ? unloaded : failed, error};
}

Result<> Voice::tell(AudioCommand command) const {
    if (!parts.audio.send(std::move(command))) return fail("{}", audio_thread_gone);
    return {};
}

}

#pragma once
#include "ai_coach/questions/voice_command.h"
#include "ai_coach/speech/microphone.h"
#include "base/page_event.h"

#include <filesystem>

namespace ai_coach {

struct WhisperModel;

inline constexpr PageEvent<> whisper_loading_started{"whisper-loading-started"};
inline constexpr PageEvent<> whisper_loading_complete{"whisper-loading-complete"};
inline constexpr PageEvent<std::string> whisper_loading_failed{"whisper-loading-failed"};
inline constexpr PageEvent<> whisper_not_ready{"whisper-not-ready"};

struct RecogniserStatus {
    bool loaded = false, loading = false;
    std::string error;  // of the last load
};
constexpr auto description(Of<RecogniserStatus>) {
    using S = RecogniserStatus;
    return record("RecogniserStatus", field<&S::loaded>(), field<&S::loading>(), field<&S::error>());
}

// A press of the button. Without a command: nothing was said.
struct Heard {
    std::optional<VoiceCommand> command;
    bool is_muted = false;     // for more than a second there was not even the noise of a room
    bool is_wordless = false;  // for more than a second there was nothing but noise
    std::string words;
};

// The speech model and the microphone: from a recording to what the driver wants. For any thread. Loading,
// unloading and transcribing take turns; neither the status nor the start of a recording waits for them.
class VoiceRecognizer {
public:
    VoiceRecognizer(std::filesystem::path model_folder, voice::AudioDevices& devices, Emit pages);

    // Takes up to half a minute, and tells the pages. `prewarm`: the microphone to open for the first press.
    Result<> run_whisper_load(const std::optional<std::string>& prewarm);
    void unload_speech_model();
    [[nodiscard]] RecogniserStatus status() const;

    void set_language(std::optional<std::string> code) { language_.set(std::move(code)); }

    void listen_ahead(bool is_wanted);  // opens no microphone
    [[nodiscard]] Result<> start_listening(const std::string& device);
    [[nodiscard]] Recording stop_capture();
    [[nodiscard]] Result<Heard> understand(Recording recording);  // takes seconds
    [[nodiscard]] Result<Heard> stop_capture_and_transcribe() { return understand(stop_capture()); }
    void close_microphone();  // what it has recorded is dropped

private:
    Result<> load_speech_model();
    Result<> prepare_capture_stream(std::unique_ptr<Microphone>& microphone, const std::string& device);
    [[nodiscard]] Result<std::string> transcribe(Recording recording);

    const std::filesystem::path model_folder_;
    voice::AudioDevices& devices_;
    const Emit pages_;
    Guarded<std::shared_ptr<const WhisperModel>> model_;
    Guarded<std::unique_ptr<Microphone>> microphone_;
    Snapshot<std::optional<std::string>> language_;  // none: the model finds it
    std::atomic<bool> loaded_ = false;
    std::atomic<int> loading_ = 0;
    Snapshot<std::string> failure_;
};

}

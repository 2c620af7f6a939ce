#include "ai_coach/speech/recogniser.h"

#include "ai_coach/questions/phrases.h"
#include "ai_coach/speech/log_mel.h"
#include "ai_coach/speech/whisper.h"
#include "base/contain.h"
#include "base/text.h"

#include <algorithm>
#include <cmath>

namespace ai_coach {
namespace {

constexpr const LogTarget& log = recognition_log;

void log_framed(std::initializer_list<std::string_view> lines) {
    const std::string rule(50, '=');
    log_info("{}", rule);
    for (const std::string_view line : lines) log_info("{}", line);
    log_info("{}", rule);
}

void log_length(const Recording& recording) {
    const double seconds = static_cast<double>(recording.samples.size()) / recording.rate;
    log.info("Processing {} audio samples ({:.2f}s of audio at {} Hz)...", recording.samples.size(), seconds,
             recording.rate);
    if (seconds < 0.5)
        log.warning("Audio capture is very short ({:.2f}s) - speech might be cut off. Hold button longer!",
                    seconds);
}

bool is_pure_silence(const Recording& recording) {
    constexpr float quietest_room = 1e-4F;
    return std::ranges::all_of(recording.samples,
                               [](float sample) { return std::abs(sample) < quietest_room; });
}

}

VoiceRecognizer::VoiceRecognizer(std::filesystem::path model_folder, voice::AudioDevices& devices, Emit pages)
    : model_folder_(std::move(model_folder)), devices_(devices), pages_(std::move(pages)) {}

RecogniserStatus VoiceRecognizer::status() const { return {loaded_, loading_ > 0, *failure_.get()}; }

Result<> VoiceRecognizer::load_speech_model() {
    constexpr int threads = 4;
    const auto model = model_.lock();
    log.info("[WHISPER] Loading Whisper model from: {}", model_folder_.string());
    if (std::error_code unknown; !exists(model_folder_, unknown))
        return fail("Whisper model not found at: {}", model_folder_.string());
    *model = std::make_shared<WhisperModel>(TRY(open_whisper_model(model_folder_, threads)));
    loaded_ = true;
    log.info("[WHISPER] Whisper model loaded successfully");
    return {};
}

Result<> VoiceRecognizer::run_whisper_load(const std::optional<std::string>& prewarm) {
    ++loading_;
    failure_.set("");
    log_framed(
        {"Loading Whisper model for voice recognition...", "This may take 10-30 seconds on first run"});
    whisper_loading_started.emit(pages_);
    Result<> loaded;
    const auto thrown = contain("whisper-load", [&] { loaded = load_speech_model(); });
    if (thrown || !loaded) {
        const Result<> failure = thrown ? fail("Whisper loading task failed: {}", *thrown)
                                        : fail("Failed to load Whisper model: {}", loaded.error().text);
        failure_.set(failure.error().text);
        --loading_;
        if (!thrown) whisper_loading_failed.emit(pages_, failure.error().text);
        return failure;
    }
    log_framed({"WHISPER MODEL READY - Push-to-talk voice commands enabled"});
    contain("capture-prewarm", [&] {
        if (!prewarm) return log_info("Whisper model loaded (prewarm skipped; stream builds on first PTT)");
        if (const auto ready = prepare_capture_stream(*microphone_.lock(), *prewarm); !ready)
            return log_warning("Voice capture pre-warm failed (will retry on first PTT press): {}",
                               ready.error().text);
        log_info("Voice capture stream pre-warmed for '{}'", *prewarm);
    });
    --loading_;
    whisper_loading_complete.emit(pages_);
    return {};
}

void VoiceRecognizer::unload_speech_model() {
    const auto model = model_.lock();
    loaded_ = false;
    close_microphone();
    model->reset();
    log.info("ASR model unloaded");
}

void VoiceRecognizer::close_microphone() { microphone_.lock()->reset(); }

Result<> VoiceRecognizer::prepare_capture_stream(std::unique_ptr<Microphone>& microphone,
                                                 const std::string& device) {
    if (!loaded_) return fail("ASR model not loaded");
    if (microphone && microphone->serves(device)) return {};
    microphone.reset();
    microphone = TRY(Microphone::open(devices_, device));
    return {};
}

void VoiceRecognizer::listen_ahead(bool is_wanted) {
    if (const auto microphone = microphone_.try_lock(); microphone && *microphone)
        (*microphone)->record_ahead(is_wanted);
}

Result<> VoiceRecognizer::start_listening(const std::string& device) {
    const auto microphone = microphone_.lock();
    TRY(prepare_capture_stream(*microphone, device));
    (*microphone)->start_recording();
    log.info("Listening for voice command...");
    return {};
}

Result<std::string> VoiceRecognizer::transcribe(Recording recording) {
    const auto samples = TRY(resample_to_16k(std::move(recording.samples), recording.rate));
    const auto model = model_.lock();
    if (!*model) return fail("Whisper model not loaded");
    return transcribe_speech(**model, samples, *language_.get());
}

Recording VoiceRecognizer::stop_capture() {
    log.info("Stopping voice capture...");
    return microphone_.with(
        [](auto& microphone) { return microphone ? microphone->stop_recording() : Recording{}; });
}

Result<Heard> VoiceRecognizer::understand(Recording recording) {
    if (recording.samples.empty()) {
        log.warning("No audio data captured");
        return Heard{};
    }
    log_length(recording);
    const bool is_long = recording.samples.size() > recording.rate;
    if (is_pure_silence(recording)) {
        log.warning("The microphone delivers pure silence");
        return Heard{.is_muted = is_long};
    }
    const std::string text = clean_transcript(TRY(transcribe(std::move(recording))));
    log.info("Recognized speech ({} chars)", character_count(text));
    if (text.empty()) {
        log.info("PTT pressed but no speech detected (empty recognition)");
        return Heard{.is_wordless = is_long};
    }
    VoiceCommand command = match_voice_command(text);
    log.info("Recognized command: {}", command.log_label());
    return Heard{.command = std::move(command), .words = text};
}

}

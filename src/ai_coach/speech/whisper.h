#pragma once
#include "ai_coach/speech/filter_bank.h"
#include "ai_coach/speech/vocabulary.h"
#include "platform/onnx.h"

// Speech to text, on the processor.
namespace ai_coach {

struct WhisperModel {
    platform::onnx::Session encoder, decoder, decoder_with_past;
    Vocabulary vocabulary;
    Token start = 0, end = 0, transcribe = 0, no_timestamps = 0;
    Token first_timestamp = 0;       // all from here on are timestamps
    std::optional<Token> no_speech;  // older models have none
    FilterBank filters;
};

[[nodiscard]] Result<WhisperModel> open_whisper_model(const std::filesystem::path& folder, int threads);

// `samples`: mono, 16 kHz. `language`: "de"; without one the model finds it. Empty when nobody speaks.
[[nodiscard]] Result<std::string> transcribe_speech(const WhisperModel& model, std::span<const float> samples,
                                                    const std::optional<std::string>& language);

}

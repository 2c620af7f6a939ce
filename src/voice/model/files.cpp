/*
 * Reads the speech model's two JSON files through one shared template, which hands back the value
 * or an error.
 */
#include "voice/model/files.h"

#include "base/record/json.h"
#include "platform/read_file.h"

namespace voice {

namespace {

template <class T>
Result<T> load(const std::filesystem::path& file) {
    auto value = from_json<T>(TRY(platform::read_file(file)));
    // A parse error gets the file's name in front; a read error has already left through TRY.
    if (!value) return fail("{}: {}", file.filename().string(), value.error().text);
    return value;
}

}

bool has_speech_model(const std::filesystem::path& model_folder) {
    // With an error code exists() does not throw: a folder that cannot be examined counts as no
    // model.
    std::error_code unknown;
    return exists(model_folder / "onnx/vocoder.onnx", unknown);
}

Result<TtsConfig> load_tts_config(const std::filesystem::path& onnx_folder) {
    return load<TtsConfig>(onnx_folder / "tts.json");
}

Result<CharacterIndex> load_unicode_indexer(const std::filesystem::path& file) {
    return load<CharacterIndex>(file);
}

}

#pragma once
#include "ai_coach/models/catalogue.h"
#include "ai_coach/models/events.h"
#include "ai_coach/models/model_folder.h"
#include "base/clock.h"

#include <atomic>
#include <filesystem>
#include <functional>
#include <mutex>

class Texts;

namespace ai_coach {

inline constexpr std::string_view speech_model_folder = "models/whisper/whisper-small";

// Installs the voice, the speech model and the language models below the data folder, one download at a time,
// and says whether they are there. Every call waits for disk or network; answers and errors are for the
// driver.
class ModelInstaller {
public:
    ModelInstaller(Catalogue catalogue, std::filesystem::path data_folder, const Texts& texts,
                   const Clock& clock, Emit pages);

    [[nodiscard]] ModelInfo voice_info() const;
    [[nodiscard]] ModelInfo speech_info() const;
    [[nodiscard]] ModelInfo language_info(std::string_view size) const;

    Result<std::string> download_voice();
    Result<std::string> download_speech();
    Result<std::string> download_language(const std::string& size);
    void cancel_download() { is_cancelled_ = true; }  // whichever runs: it fails within a second

    // Whether it is whole and intact; false during its download. Where the maker's digests prove a folder
    // wrong, they delete it.
    bool check_supertonic_models();
    bool check_whisper_folder();

private:
    struct Outcome {
        Result<std::string> answer;
        std::optional<ModelStatusEvent> event = {};
    };
    Result<std::string> alone(const CatalogueEntry& model, const std::function<Outcome()>& install);
    Outcome install_voice();
    Outcome unpack_voice(const std::filesystem::path& archive, bool is_ours);
    Outcome verify_voice();
    Outcome install_speech();
    Outcome install_language(const std::string& size);
    [[nodiscard]] bool has_language_model(std::string_view size) const;
    [[nodiscard]] bool has_server() const { return !catalogue_.server.empty(); }

    const Catalogue catalogue_;
    const std::filesystem::path data_folder_;
    const ModelFolder voice_, speech_;
    const Texts& texts_;
    const Clock& clock_;
    const Emit pages_;
    std::atomic<const CatalogueEntry*> downloading_ = nullptr;
    std::atomic<bool> is_cancelled_ = false;
    std::mutex checking_;
};

}

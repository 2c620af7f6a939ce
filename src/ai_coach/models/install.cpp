/*
 * Brings the voice, the speech model and the language models onto the disk and judges whether they
 * are there. Each download passes through alone(), which claims the single download slot, runs one
 * install function and then emits the event it returns, if there is one. An install first looks
 * whether the model is already good, then fetches from the maker's server if the catalogue names
 * one, else from the hub. The server's archives for voice and speech still have to be unpacked
 * here. The two checks share a mutex with the start of a download, so that they do not delete a
 * folder that is just being filled.
 */
#include "ai_coach/models/install.h"

#include "ai_coach/models/download.h"
#include "ai_coach/models/extract_zip.h"
#include "ai_coach/models/fetch.h"
#include "ai_coach/models/made_files.h"
#include "base/log.h"
#include "base/texts.h"
#include "platform/remove_folder.h"
#include "platform/temporary_file.h"
#include "settings/sections/ai_coach.h"

#include <memory>

namespace ai_coach {
namespace {

namespace fs = std::filesystem;

// Stands for the whole voice model at the first look: without this file neither an install nor a
// check goes on to verify the rest.
constexpr std::string_view voice_marker = "onnx/vocoder.onnx";

ModelStatusEvent ready(std::string model, std::string message) {
    return {std::move(model), "ready", 100.0, std::move(message)};
}
ModelStatusEvent failed(std::string model, std::string message) {
    return {std::move(model), "error", std::nullopt, std::move(message)};
}

Result<> remove_folder(const fs::path& folder) {
    std::error_code error;
    platform::remove_folder(folder, error);
    if (error) return fail("{}", error.message());
    return {};
}

// The callers come here only after the model was found missing or not intact, so an archive that
// still lies there is taken for a leftover. No archive is a success, and so is an error while
// looking, as exists() then gives false. A failed removal ends the install before anything is
// fetched.
Result<> remove_stale_archive(const fs::path& archive, std::string_view without) {
    std::error_code error;
    if (!fs::exists(archive, error)) return {};
    log_info("Found stale ZIP file without extracted {}, removing: {}", without, archive.string());
    fs::remove(archive, error);
    if (error) {
        log_error("Failed to remove stale ZIP file: {}", error.message());
        return fail("Failed to remove stale ZIP file: {}", error.message());
    }
    log_info("Stale ZIP file removed, will download fresh copy");
    return {};
}

// A failure is only logged: the files are already unpacked, and an archive left behind does not
// undo the install.
void remove_unpacked_archive(const fs::path& archive) {
    std::error_code error;
    fs::remove(archive, error);
    if (error)
        log_warning("Failed to remove ZIP file: {}", error.message());
    else
        log_info("Cleaned up ZIP archive");
}

// Of downloads that the program did not live to end
void remove_half_files(const fs::path& folder) {
    // The iterator below yields what lies in the folder but not the folder itself, so that one is
    // swept first.
    platform::remove_temporary_files(folder);
    std::error_code error;
    // A folder that is missing or cannot be opened gives an end iterator, and the loop does
    // nothing.
    for (fs::recursive_directory_iterator entry(folder, error), end; !error && entry != end;
         entry.increment(error))
        if (std::error_code unknown; entry->is_directory(unknown))
            platform::remove_temporary_files(entry->path());
}

// Returns nothing, because the checks that call it answer false whether or not the folder could be
// deleted.
void remove_damaged(const ModelFolder& folder, std::string_view model) {
    if (const auto removed = remove_folder(folder.path()); !removed)
        log_error("Failed to delete {} folder: {}", model, removed.error().text);
    else
        log_info("{} folder deleted, download modal will appear", model);
}

}

// voice_ and speech_ keep references to entries within catalogue_, and has_server() reads it, so
// catalogue_ and data_folder_ must stay declared before them.
ModelInstaller::ModelInstaller(Catalogue catalogue, fs::path data_folder, const Texts& texts,
                               const Clock& clock, Emit pages)
    : catalogue_(std::move(catalogue)),
      data_folder_(std::move(data_folder)),
      voice_(data_folder_ / "models/supertonic", catalogue_.voice, has_server()),
      speech_(data_folder_ / speech_model_folder, catalogue_.speech, has_server()),
      texts_(texts),
      clock_(clock),
      pages_(std::move(pages)) {
    // No download of this installer can be running yet, so none of its own temporary files is
    // taken away.
    remove_half_files(data_folder_ / "models");
}

// Looks only whether the files are there and reads no digests: a damaged model counts as present
// until a check has read it.
ModelInfo ModelInstaller::voice_info() const {
    return model_info(catalogue_, catalogue_.voice, voice_.has_all_files());
}

ModelInfo ModelInstaller::speech_info() const {
    return model_info(catalogue_, catalogue_.speech, speech_.has_all_files());
}

ModelInfo ModelInstaller::language_info(std::string_view size) const {
    return model_info(catalogue_, catalogue_.llm_model_entry(size), has_language_model(size));
}

// Its digest would take seconds at every look. The maker's server tells no exact size.
bool ModelInstaller::has_language_model(std::string_view size) const {
    const fs::path file = data_folder_ / settings::llm_model_path(size);
    // If the size cannot be read, file_size() gives the largest possible number, which matches no
    // real size, and the model counts as missing.
    std::error_code unknown;
    return is_file(file)
           && (has_server() || fs::file_size(file, unknown) == catalogue_.llm_model_entry(size).hub_bytes());
}

Result<std::string> ModelInstaller::download_voice() {
    return alone(catalogue_.voice, [&] { return install_voice(); });
}

Result<std::string> ModelInstaller::download_speech() {
    return alone(catalogue_.speech, [&] { return install_speech(); });
}

Result<std::string> ModelInstaller::download_language(const std::string& size) {
    return alone(catalogue_.llm_model_entry(size), [&] { return install_language(size); });
}

// Alone, because a report of progress names no model.
Result<std::string> ModelInstaller::alone(const CatalogueEntry& model,
                                          const std::function<Outcome()>& install) {
    const CatalogueEntry* none = nullptr;
    // Taking the slot is one atomic step: of two calls at the same time one gets it, and the other
    // fails at once instead of queueing.
    if (!downloading_.compare_exchange_strong(none, &model)) return fail("Download already running");
    // Cleared only once the slot is taken. A refused call must not wipe out the cancel meant for
    // the download that is running.
    is_cancelled_ = false;
    // A shared_ptr calls its deleter even for a null pointer, so the slot is freed on every way
    // out, also when install() throws.
    std::shared_ptr<void> turn(nullptr, [this](void*) { downloading_ = nullptr; });
    { const std::lock_guard wait_for_a_check_that_may_delete(checking_); }
    // By now a check that began before the slot was taken has ended, and later checks of this
    // model see downloading_ and return false before they touch the folder.
    Outcome outcome = install();
    turn.reset();  // whoever hears of the model checks it at once
    if (outcome.event) model_status_changed.emit(pages_, *outcome.event);
    return std::move(outcome.answer);
}

ModelInstaller::Outcome ModelInstaller::install_language(const std::string& size) {
    const CatalogueEntry& entry = catalogue_.llm_model_entry(size);
    const fs::path file = data_folder_ / settings::llm_model_path(size);
    log_info("Starting {} download...", entry.name);
    if (has_language_model(size)) {
        log_info("GGUF already exists");
        // An answer without an event, since the status of the model has not changed.
        return {texts_.translate("cmd.model_already")};
    }
    log_info("Downloading {} to: {}", entry.name, file.string());
    ProgressBar bar(clock_, pages_, is_cancelled_);
    // The server call gets the path of the file, the hub call only its folder.
    // has_language_model() will look for `file` either way, so the hub's name for it has to match
    // the end of llm_model_path().
    const Result<> fetched = has_server() ? fetch_from_server(catalogue_, entry, file, bar)
                                          : fetch_from_hub(catalogue_, entry, file.parent_path(), bar);
    if (!fetched) {
        const std::string text = fmt::format("GGUF download failed: {}", fetched.error().text);
        log_error("{}", text);
        return {fail("{}", text), failed(size, text)};
    }
    log_info("GGUF downloaded: {}", file.string());
    return {texts_.translate("cmd.gguf_complete"),
            ready(size, fmt::format("Llama 3.2 {} model ready", size))};
}

ModelInstaller::Outcome ModelInstaller::install_speech() {
    log_info("Starting Whisper model download...");
    // A wrong digest or an unreadable file counts as not installed here, so it leads to a new
    // download instead of ending in an error.
    if (verify_whisper_files(speech_).value_or(false)) {
        log_info("Whisper model already extracted, skipping download");
        return {texts_.translate("cmd.whisper_already")};
    }
    // The archive lies beside the model folder, in models/whisper, and is unpacked there as well.
    // Its entries therefore have to bring the folder whisper-small with them.
    const fs::path archive = speech_.path().parent_path() / catalogue_.speech.filename;
    if (const auto removed = remove_stale_archive(archive, "model"); !removed)
        return {tl::unexpected(removed.error())};

    const fs::path& destination = has_server() ? archive : speech_.path();
    log_info("Downloading to: {}", destination.string());
    ProgressBar bar(clock_, pages_, is_cancelled_);
    // On the way from the hub the list is written only after the fetch has succeeded, made filters
    // included, and a list that cannot be written counts as a failed download.
    const Result<> fetched =
        has_server() ? fetch_from_server(catalogue_, catalogue_.speech, archive, bar)
                     : fetch_from_hub(catalogue_, catalogue_.speech, speech_.path(), bar, make_mel_filters)
                           .and_then([&] { return speech_.write_list(); });
    if (!fetched) {
        const std::string& reason = fetched.error().text;
        log_error("Whisper download failed: {}", reason);
        return {fail("{}", texts_.translate("cmd.download_failed", {{"e", reason}})),
                failed("whisper", "Download failed: " + reason)};
    }
    log_info("Whisper model downloaded: {}", destination.string());
    if (has_server()) {
        log_info("Extracting Whisper model...");
        if (const auto extracted = extract_zip(archive, archive.parent_path()); !extracted)
            return {fail("Extraction failed: {}", extracted.error().text)};
        // A list from an earlier installation from the hub would take precedence and be held
        // against the files of the archive. Without it the maker's digests count.
        speech_.remove_list();
        remove_unpacked_archive(archive);
    }
    return {texts_.translate("cmd.whisper_done"), ready("whisper", "Voice recognition model ready")};
}

ModelInstaller::Outcome ModelInstaller::install_voice() {
    log_info("Starting Supertonic TTS model download...");
    if (is_file(voice_.path() / voice_marker)) {
        if (verify_supertonic_files(voice_).value_or(false)) {
            log_info("Supertonic TTS model already exists, skipping download");
            return {texts_.translate("cmd.tts_already")};
        }
        log_info("Existing Supertonic model is incomplete or corrupt; re-downloading");
        // Where deletion is not allowed, the old files stay and the download goes on over them. A
        // failed removal is passed over too, since the fetch follows in any case.
        if (voice_.may_be_deleted()) (void)remove_folder(voice_.path());
    }
    const CatalogueEntry& entry = catalogue_.voice;
    // Unlike the speech archive, this one lies inside the model folder and is unpacked right
    // there, so its entries start at paths such as onnx/.
    const fs::path archive = voice_.path() / entry.filename;
    if (const auto removed = remove_stale_archive(archive, "models"); !removed)
        return {tl::unexpected(removed.error())};

    log_info("Downloading {} to: {}", entry.name, (has_server() ? archive : voice_.path()).string());
    ProgressBar bar(clock_, pages_, is_cancelled_);
    const Result<> fetched =
        has_server() ? fetch_from_server(catalogue_, entry, archive, bar)
                     : fetch_from_hub(catalogue_, entry, voice_.path(), bar, make_voice_blends).and_then([&] {
                           return voice_.write_list();
                       });
    // already_exists is let through: the archive found at the destination is unpacked like a
    // fetched one, but is_ours is then false and it is not removed afterwards.
    if (!fetched && fetched.error().code != already_exists) {
        log_error("Supertonic download failed: {}", fetched.error().text);
        return {fail("{}", fetched.error().text), failed("kokoro", fetched.error().text)};
    }
    return has_server() ? unpack_voice(archive, fetched.has_value()) : verify_voice();
}

ModelInstaller::Outcome ModelInstaller::unpack_voice(const fs::path& archive, bool is_ours) {
    log_info("Supertonic archive {}", is_ours ? "downloaded" : "already exists");
    log_info("Extracting Supertonic model archive...");
    // The reason goes to the log alone; the driver gets a general sentence, and the pages get no
    // event.
    if (const auto extracted = extract_zip(archive, voice_.path()); !extracted) {
        log_error("Supertonic extraction failed: {}", extracted.error().text);
        return {fail("Failed to prepare the voice models. Please try again.")};
    }
    // As with the speech model, an old list must go before verify_voice() runs, or it would be the
    // measure for the new files.
    voice_.remove_list();
    if (is_ours) remove_unpacked_archive(archive);
    return verify_voice();
}

ModelInstaller::Outcome ModelInstaller::verify_voice() {
    log_info("Verifying extracted model files...");
    const Result<bool> intact = verify_supertonic_files(voice_);
    // A Result that holds an error is not equal to true, so this passes only for a check that ran
    // to its end and found nothing wrong.
    if (intact == true) {
        log_info("Supertonic TTS model ready - 10 voices across 31 languages");
        return {texts_.translate("cmd.tts_done"), ready("kokoro", "Supertonic TTS model ready")};
    }
    // A value here can only be false: something is missing. The folder stays as it is, and only an
    // error reaches the driver.
    if (intact) return {fail("{}", texts_.translate("model.extraction_incomplete"))};

    log_error("Supertonic model verification failed: {}", intact.error().text);
    // Where the folder may not be deleted, the empty Result stands for success, so the driver
    // hears of the failed verification and not of a failed cleanup.
    if (const auto removed = voice_.may_be_deleted() ? remove_folder(voice_.path()) : Result<>(); !removed) {
        log_error("Failed to delete corrupted Supertonic files: {}", removed.error().text);
        return {fail("Model verification failed and cleanup failed: {}", removed.error().text)};
    }
    return {fail("{}", texts_.translate("cmd.verify_failed", {{"e", intact.error().text}}))};
}

bool ModelInstaller::check_supertonic_models() {
    // Held until the folder is deleted, if it comes to that: alone() waits for this mutex before
    // it lets an install begin.
    const std::lock_guard check(checking_);
    // Entries are told apart by their address in catalogue_, so the download of another model does
    // not stand in the way.
    if (downloading_ == &catalogue_.voice) return false;
    if (!is_file(voice_.path() / voice_marker)) {
        log_info("Supertonic TTS models missing");
        log_info("  -> Voice coaching will not work until models are downloaded");
        return false;
    }
    const Result<bool> intact = verify_supertonic_files(voice_);
    if (intact == true) return true;
    if (!intact) log_warning("Supertonic model files corrupted: {}", intact.error().text);
    // A folder to which the maker's digests do not apply is left alone, even if something in it is
    // wrong.
    if (!voice_.may_be_deleted()) return false;
    // An incomplete folder goes the same way as a damaged one, whereas check_whisper_folder()
    // leaves an incomplete one in place.
    log_info("{}", intact ? "Supertonic model files incomplete, deleting folder to trigger re-download..."
                          : "Deleting corrupted Supertonic folder to trigger re-download...");
    remove_damaged(voice_, "Supertonic");
    return false;
}

bool ModelInstaller::check_whisper_folder() {
    const std::lock_guard check(checking_);
    if (downloading_ == &catalogue_.speech) return false;
    const Result<bool> intact = verify_whisper_files(speech_);
    if (intact) return *intact;
    // Only a digest that differs is a reason to delete. A file that could not be read this time,
    // perhaps because another program holds it, may be readable at the next look.
    if (intact.error().code != checksum_mismatch) {
        log_warning("Whisper verify failed (transient, not deleting): {}", intact.error().text);
        return false;
    }
    log_warning("Whisper model files corrupted (checksum mismatch)");
    if (!speech_.may_be_deleted()) return false;
    log_info("Deleting corrupted Whisper folder to trigger re-download...");
    remove_damaged(speech_, "Whisper");
    return false;
}

}

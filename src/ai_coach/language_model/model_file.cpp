/*
 * Decides whether a model file may go to the engine, and clears away one that is too small for the
 * model in its name. check_model_file logs what it can learn of the path, refuses what is missing
 * or no regular file, then compares the size with the least that least_megabytes expects. Only
 * that last refusal deletes, and remove_from first makes sure that the file lies inside the models
 * folder.
 */
#include "ai_coach/language_model/model_file.h"

#include "base/log.h"

#include <array>
#include <fstream>

namespace ai_coach {
namespace {

namespace fs = std::filesystem;

void log_diagnostics(const fs::path& file) {
    std::error_code error;
    const fs::file_status status = fs::status(file, error);
    log_info("MODEL LOADING DEBUG INFO:");
    log_info("   Model path: {}", file.string());
    log_info("   Path exists: {}", fs::exists(status));
    if (error) return log_info("   Cannot read file metadata!");
    const bool is_file = fs::is_regular_file(status);
    const std::uintmax_t bytes = is_file ? fs::file_size(file, error) : 0;
    log_info("   File size: {} bytes ({:.2f} GB)", bytes, static_cast<double>(bytes) / (1 << 30));
    log_info("   Is file: {}", is_file);
    log_info("   Is symlink: {}", fs::is_symlink(file, error));
    std::array<unsigned char, 4> magic{};
    // A file shorter than four bytes fails the read, so its line is left out instead of showing
    // zeros that are not there.
    if (is_file
        && std::ifstream(file, std::ios::binary).read(reinterpret_cast<char*>(magic.data()), magic.size()))
        log_info("   First 4 bytes: {:02X} {:02X} {:02X} {:02X}", magic[0], magic[1], magic[2], magic[3]);
}

// "3b" is looked for first, so a name with both marks needs 900 MB; "a-1b" needs 350, and a name
// with neither 100.
std::uintmax_t least_megabytes(const std::string& name) {
    if (name.find("3b") != std::string::npos) return 900;
    return name.find("1b") != std::string::npos ? 350 : 100;
}

Result<> remove_from(const fs::path& folder, const fs::path& file) {
    std::error_code error;
    const fs::path inside = fs::relative(file, folder, error);  // with links and ".." resolved
    // For the folder /m, the file /m/a/x gives "a/x" and may go, while /m/../y gives "../y" and
    // stays. An empty path means that none could be worked out, so that file stays, too.
    if (inside.empty() || *inside.begin() == "..") return fail("it lies outside the models folder");
    fs::remove(file, error);
    if (error) return fail("{}", error.message());
    return {};
}

}

Result<> check_model_file(const fs::path& file, const fs::path& models_folder) {
    log_diagnostics(file);
    std::error_code error;
    if (!fs::exists(file, error))
        return fail_with(model_not_found, "Model not found at path: " + file.string());
    if (!fs::is_regular_file(file, error))
        return load_failed("Model load failed: {} is not a file", file.string());

    const std::uintmax_t size = fs::file_size(file, error) >> 20,
                         least = least_megabytes(file.filename().string());
    // A size that cannot be read lets the file pass, since deleting takes proof. The shift rounds
    // down: 349.9 MB counts as 349 and falls short of 350.
    if (error || size >= least) return {};
    log_error("Model file is truncated: {} MB (expected at least {} MB). Deleting corrupt file.", size,
              least);
    if (const auto removed = remove_from(models_folder, file); !removed) {
        log_error("Failed to delete corrupt model file: {}", removed.error().text);
        return load_failed(
            "Model file is corrupt ({} MB, expected {}+ MB) and could not be deleted ({}). Please delete it "
            "manually: {}",
            size, least, removed.error().text, file.string());
    }
    return load_failed(
        "Model file was corrupt ({} MB, expected {}+ MB). It has been deleted -- please re-download from "
        "Settings.",
        size, least);
}

}

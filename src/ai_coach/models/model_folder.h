#pragma once
#include "ai_coach/models/catalogue.h"

#include <filesystem>
#include <optional>

namespace ai_coach {

// Where a model of several files lies, and what proves them right: the list that an installation from the hub
// left in it, else the digests of the maker's archive. A folder that has neither was put there by hand, or
// cannot be told from one: its files only have to be there.
class ModelFolder {
public:
    ModelFolder(std::filesystem::path path, const CatalogueEntry& entry, bool has_server)
        : path_(std::move(path)), entry_(entry), has_server_(has_server) {}

    struct Fault {
        std::string file;              // its name in the folder
        std::string expected, actual;  // digests; empty when it is missing
    };
    // The first file that is not right, or none. An error: one could not be read.
    [[nodiscard]] Result<std::optional<Fault>> find_fault() const;

    [[nodiscard]] bool has_all_files() const;
    // Only what the maker's digests prove wrong is ever deleted.
    [[nodiscard]] bool may_be_deleted() const;

    // Notes size and digest of every file, for the checks to come.
    [[nodiscard]] Result<> write_list() const;
    void remove_list() const;

    [[nodiscard]] const std::filesystem::path& path() const { return path_; }

private:
    [[nodiscard]] std::vector<std::string> names_from_hub() const;
    [[nodiscard]] Result<std::optional<Fault>> compare_with_list() const;
    [[nodiscard]] Result<std::optional<Fault>> compare_with_catalogue() const;

    std::filesystem::path path_;
    const CatalogueEntry& entry_;
    bool has_server_;
};

// A regular file: reading anything else may never end.
[[nodiscard]] bool is_file(const std::filesystem::path& path);

// True: intact. False: incomplete. The code of an error is a DownloadError. They delete nothing.
[[nodiscard]] Result<bool> verify_whisper_files(const ModelFolder& folder);
[[nodiscard]] Result<bool> verify_supertonic_files(const ModelFolder& folder);

}

#pragma once
#include "base/record/describe.h"
#include "base/result.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// The models that the program does not carry, and where to get them: assets/models/catalogue.json. A maker's
// server has each as one file; without one they come file by file from the hub where their makers publish.
namespace ai_coach {

struct Repository {
    std::string name, revision;
};
constexpr auto description(Of<Repository>) {
    return record("Repository", field<&Repository::name>(required), field<&Repository::revision>(required));
}

struct HubFile {
    std::string path;          // in the repository
    std::string installed_as;  // in the model's folder; empty: under the same path
    std::uint64_t bytes = 0;
    std::string sha256;

    [[nodiscard]] const std::string& name() const { return installed_as.empty() ? path : installed_as; }
};
constexpr auto description(Of<HubFile>) {
    return record("HubFile", field<&HubFile::path>(required), field<&HubFile::installed_as>(),
                  field<&HubFile::bytes>(required), field<&HubFile::sha256>(required));
}

// One that the model cannot do without, with the digest that it has in the server's archive.
struct NeededFile {
    std::string name, md5;
};
constexpr auto description(Of<NeededFile>) {
    return record("NeededFile", field<&NeededFile::name>(required), field<&NeededFile::md5>(required));
}

struct CatalogueEntry {
    std::string name, licence, licence_url;
    // On the maker's server
    std::string filename;
    std::uint64_t size_mb = 0;
    std::string md5_checksum;
    // On the hub
    std::vector<Repository> repositories;  // the same files in each: the next is tried when one fails
    std::vector<HubFile> files;

    std::vector<NeededFile> contents;  // of a model that is a folder

    [[nodiscard]] std::uint64_t hub_bytes() const;
};
constexpr auto description(Of<CatalogueEntry>) {
    using E = CatalogueEntry;
    return record("CatalogueEntry", field<&E::name>(required), field<&E::licence>(required),
                  field<&E::licence_url>(required), field<&E::filename>(required),
                  field<&E::size_mb>(required), field<&E::md5_checksum>(required),
                  field<&E::repositories>(required), field<&E::files>(required), field<&E::contents>());
}

struct Catalogue {
    std::string hub;
    CatalogueEntry voice, speech, language_1b, language_3b;
    std::string server;  // empty: there is none

    [[nodiscard]] const CatalogueEntry& llm_model_entry(std::string_view size) const {
        return size == "3B" ? language_3b : language_1b;
    }
};
constexpr auto description(Of<Catalogue>) {
    using C = Catalogue;
    return record("Catalogue", field<&C::hub>(required), field<&C::voice>(required),
                  field<&C::speech>(required), field<&C::language_1b>(required),
                  field<&C::language_3b>(required));
}

[[nodiscard]] Result<Catalogue> read_catalogue(std::string_view json, std::string server);
[[nodiscard]] Result<Catalogue> built_in_catalogue(std::string server);

// A digest that no maker has filled in yet.
[[nodiscard]] constexpr bool is_placeholder(std::string_view digest) {
    return digest.starts_with("PLACEHOLDER_");
}

// What the driver learns of a model before its download.
struct ModelInfo {
    std::string name, url;
    std::uint64_t size_mb = 0;
    std::string filename, md5_checksum, licence, licence_url;
    bool installed = false;  // its files are there; whether they are intact takes a check
};
constexpr auto description(Of<ModelInfo>) {
    using I = ModelInfo;
    return record("ModelInfo", field<&I::name>(), field<&I::url>(), field<&I::size_mb>(),
                  field<&I::filename>(), field<&I::md5_checksum>(), field<&I::licence>(),
                  field<&I::licence_url>(), field<&I::installed>());
}

[[nodiscard]] ModelInfo model_info(const Catalogue& catalogue, const CatalogueEntry& entry, bool installed);

}

/*
 * Reads the JSON catalogue of models and turns an entry into what is shown before its download.
 * read_catalogue refuses an entry without repositories or files, because model_info and the
 * fetching take the first repository and the last file without looking.
 */
#include "ai_coach/models/catalogue.h"

#include "base/assets.h"
#include "base/record/json.h"

namespace ai_coach {

std::uint64_t CatalogueEntry::hub_bytes() const {
    std::uint64_t sum = 0;
    for (const HubFile& file : files) sum += file.bytes;
    return sum;
}

Result<Catalogue> read_catalogue(std::string_view json, std::string server) {
    Catalogue catalogue = TRY(from_json<Catalogue>(json));
    for (const auto* entry :
         {&catalogue.voice, &catalogue.speech, &catalogue.language_1b, &catalogue.language_3b})
        if (entry->repositories.empty() || entry->files.empty())
            return fail("The catalogue names no source of {}", entry->name);
    while (server.ends_with('/')) server.pop_back();
    // Free of trailing slashes by now, since one is put before the filename later. A server of
    // nothing but slashes ends up empty, which means the hub.
    catalogue.server = std::move(server);
    return catalogue;
}

Result<Catalogue> built_in_catalogue(std::string server) {
    return read_catalogue(TRY(asset("models/catalogue.json")), std::move(server));
}

ModelInfo model_info(const Catalogue& catalogue, const CatalogueEntry& entry, bool installed) {
    const bool from_hub = catalogue.server.empty();
    // The hub's files are summed in bytes, and half a megabyte added before the shift rounds to
    // the nearest: 1.5 MB becomes 2, 1.4 MB becomes 1.
    const bool is_unpacked = from_hub && !entry.contents.empty();  // larger than the server's archive
    return {.name = entry.name,
            .url = from_hub ? catalogue.hub + "/" + entry.repositories.front().name
                            : catalogue.server + "/" + entry.filename,
            .size_mb = is_unpacked ? (entry.hub_bytes() + (1 << 19)) >> 20 : entry.size_mb,
            .filename = entry.filename,
            .md5_checksum = entry.md5_checksum,
            .licence = entry.licence,
            .licence_url = entry.licence_url,
            .installed = installed};
}

}

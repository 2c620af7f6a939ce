#include "platform/find_path.h"

#include "base/text.h"

namespace platform {
namespace {

std::optional<std::filesystem::path> find_name(const std::filesystem::path& folder, std::string_view name) {
    std::optional<std::filesystem::path> similar;
    std::error_code ignored;
    for (std::filesystem::directory_iterator entry(folder, ignored), end; !ignored && entry != end;
         entry.increment(ignored)) {
        const std::string found = entry->path().filename().string();
        if (found == name) return entry->path();
        if (equal_ignoring_ascii_case(found, name) && (!similar || entry->path() < *similar))
            similar = entry->path();
    }
    return similar;
}

}

std::optional<std::filesystem::path> find_path(const std::filesystem::path& folder,
                                               std::initializer_list<std::string_view> names) {
    std::optional found(folder);
    for (const std::string_view name : names)
        if (found) found = find_name(*found, name);
    return found;
}

std::filesystem::path place_for(const std::filesystem::path& folder,
                                std::initializer_list<std::string_view> names) {
    std::filesystem::path place = folder;
    for (const std::string_view name : names) place = find_name(place, name).value_or(place / name);
    return place;
}

}

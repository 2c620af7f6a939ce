#pragma once
#include "broadcast/server/handler.h"
#include "tracks/track_briefings.h"

#include <functional>

namespace broadcast {

// By their paths, as the pages' build leaves them. "/page.html" holds all pages, and shows that of its
// address.
using ServedFiles = std::map<std::string, std::string, std::less<>>;

// All that the server answers from memory.
class Pages {
public:
    Pages(
        ServedFiles files, const tracks::TrackBriefings& briefings, std::string_view version,
        std::function<bool()> is_imperial = [] { return false; })
        : files_(std::move(files)),
          briefings_(briefings),
          version_(version),
          is_imperial_(std::move(is_imperial)) {}

    [[nodiscard]] Response file(const Request& request) const;
    [[nodiscard]] Response badge(const PathName& name) const;  // of a car's maker
    [[nodiscard]] Response track_briefing(const PathName& track) const;
    [[nodiscard]] Response health() const;
    [[nodiscard]] Response info() const;

private:
    const ServedFiles files_;
    const tracks::TrackBriefings& briefings_;
    const std::string version_;
    const std::function<bool()> is_imperial_;  // the units that the broadcaster has chosen
};

}

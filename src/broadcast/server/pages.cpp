/*
 * Builds responses from data held in memory: the files of the pages, small SVG badges, track
 * briefings and two JSON texts about the server. A path is looked up as a file only if its ending
 * is known, and is otherwise taken for the address of a page. The methods change nothing in the
 * object; the choice of units is asked anew for each page.
 */
#include "broadcast/server/pages.h"

#include "base/text.h"

#include <algorithm>

namespace broadcast {
namespace {

using Pair = std::pair<std::string_view, std::string_view>;

// A new kind of file needs a row here. Without one its path counts as a page and is answered with
// "/page.html".
constexpr std::array<Pair, 3> content_types{
    {{".css", "text/css"}, {".png", "image/png"}, {".woff2", "font/woff2"}}};

// Three letters in place of a logo, which would be its maker's property
constexpr std::array<Pair, 20> badges{
    {{"_blank.svg", ""},     {"alpine.svg", "ALP"},      {"astonmartin.svg", "AMR"}, {"audi.svg", "AUD"},
     {"bentley.svg", "BEN"}, {"bmw.svg", "BMW"},         {"chevrolet.svg", "CHE"},   {"ferrari.svg", "FER"},
     {"ford.svg", "FOR"},    {"ginetta.svg", "GIN"},     {"honda.svg", "HON"},       {"jaguar.svg", "JAG"},
     {"ktm.svg", "KTM"},     {"lamborghini.svg", "LAM"}, {"lexus.svg", "LEX"},       {"maserati.svg", "MAS"},
     {"mclaren.svg", "MCL"}, {"mercedes.svg", "MER"},    {"nissan.svg", "NIS"},      {"porsche.svg", "POR"}}};

// The letters go into the markup unescaped, so they must come from the table above.
std::string badge_picture(std::string_view letters) {
    constexpr std::string_view root =
        R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 22" width="40" height="22")";
    // `root` is left open on purpose: this closes it as an empty picture that still takes up 40 by
    // 22, and the format below closes it with ">" before its content.
    if (letters.empty()) return fmt::format("{}/>\n", root);
    return fmt::format(
        R"({}><rect x="0.5" y="0.5" width="39" height="21" rx="4" fill="#ffffff" fill-opacity="0.16"/>)"
        R"(<text x="20" y="15.5" text-anchor="middle" font-family="Arial, Helvetica, sans-serif" )"
        R"(font-size="12.5" font-weight="700" letter-spacing="0.4" fill="#ffffff">{}</text></svg>)"
        "\n",
        root, letters);
}

}

Response Pages::file(const Request& request) const {
    const std::string& path = request.path;
    const auto type =
        std::ranges::find_if(content_types, [&](const Pair& row) { return path.ends_with(row.first); });
    // "/app.css" is looked up as it stands, "/spectator/timing_tower" gets "/page.html", and a
    // ".png" that is not there gives 404 instead of a page.
    const bool is_page = type == content_types.end();
    const auto file = files_.find(is_page ? "/page.html" : path);
    if (file == files_.end()) return {.status = 404};
    if (!is_page) return {200, {{"Content-Type", std::string(type->second)}}, file->second};
    std::string page = file->second;
    // The stored page is metric, and only this copy is changed. "no-store" below makes the browser
    // fetch it again, so that a change of units shows at the next load.
    if (is_imperial_()) page = replace_all(page, R"(data-units="metric")", R"(data-units="imperial")");
    return {200, {{"Content-Type", "text/html; charset=utf-8"}, {"Cache-Control", "no-store"}}, page};
}

Response Pages::badge(const PathName& name) const {
    // The match is exact, letter case included: "bmw.svg" is found, "BMW.svg" gives 404. A browser
    // may keep the picture for 86400 seconds, one day, without asking again.
    const auto badge = std::ranges::find(badges, name.text, &Pair::first);
    if (badge == badges.end()) return {.status = 404};
    return {200,
            {{"Content-Type", "image/svg+xml"}, {"Cache-Control", "public, max-age=86400, immutable"}},
            badge_picture(badge->second)};
}

Response Pages::track_briefing(const PathName& track) const {
    if (const auto* briefing = tracks::find_track_briefing(briefings_, track.text))
        return json_response(*briefing);
    // The name comes from the request, so it is quoted: a quotation mark in it would otherwise end
    // the JSON string early.
    return json_text_response(404, R"({"error":"unknown_track","query":)" + json_quoted(track.text) + "}");
}

Response Pages::health() const {
    // A fixed text: it shows that the server answers, and tells nothing about the other parts.
    return json_text_response(200, R"({"status":"ok","service":"overlay-server"})");
}

// Written by hand except for the version. Nothing here is derived from the routes, so a renamed
// path or overlay must be changed here too.
Response Pages::info() const {
    return json_text_response(
        200, R"({"available_overlays":["timing_tower","focus_driver","battle_box","broadcast_marquee",)"
             R"("pit_tracker","weather_conditions","race_events","driver_comparison","race_stats",)"
             R"("replay_indicator","commentary"],)"
             R"("endpoints":{"connections":"/api/connections","dashboard":"/","health":"/health",)"
             R"("spectator_overlays":"/spectator/{name}","websocket":"/ws"},)"
             R"("name":"Corvex Spectator Overlay Server","version":)"
                 + json_quoted(version_)
                 + R"(,"websocket":{"description":"Real-time telemetry and overlay data streaming",)"
                   R"("message_types":["telemetry","overlay_data","status"],"url":"/ws"}})");
}

}

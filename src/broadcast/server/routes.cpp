/*
 * Turns a request's method and path into one row of a constant table, or into a ready 404 or 405.
 * A row names the handler, who may call it and the lane its work runs in; this code only looks the
 * row up, and whoever asked for it must check the caller and run the handler. The search goes from
 * the top by path, and the method is compared only with the row it finds. The table lasts as long
 * as the program, so a pointer to a row can be kept by work that runs later on another thread.
 */
#include "broadcast/server/routes.h"

#include "broadcast/camera/camera_control.h"
#include "broadcast/commentary/endpoints.h"
#include "broadcast/race_control/endpoints.h"
#include "broadcast/server/pages.h"
#include "broadcast/server/request_guards.h"
#include "broadcast/server/stream.h"

#include <algorithm>

namespace broadcast {
namespace {

using commentary::Endpoints;
using enum Caller;
// The rows use these two methods and no other. The Allow header of a 405 counts on it: what is not
// GET is told to use POST.
constexpr std::string_view GET = "GET", POST = "POST";

// A row for a fixed path that anyone may fetch. The lane is left at its default, so the work runs
// on the server's thread and must not wait.
constexpr Route file(std::string_view path) { return {GET, path, anyone, by<&Pages::file>}; }

// clang-format off
constexpr Route table[] = {
    file("/"),
    file("/spectator/timing_tower"),
    file("/spectator/track_map"),
    file("/spectator/focus_driver"),
    file("/spectator/battle_box"),
    file("/spectator/broadcast_marquee"),
    file("/spectator/pit_tracker"),
    file("/spectator/weather_conditions"),
    file("/spectator/race_events"),
    file("/spectator/track_briefing"),
    {GET,  "/api/track/briefing/:name",         anyone,              by<&Pages::track_briefing>},
    {GET,  "/api/commentary/transcript",        anyone,              by<&Endpoints::transcript>},
    {GET,  "/api/commentary/state",             anyone,              by<&Endpoints::state>},
    {POST, "/api/commentary/speak_aloud",       this_machine_or_pin, by<&Endpoints::set_speak_aloud>},
    file("/spectator/driver_comparison"),
    file("/spectator/race_stats"),
    file("/spectator/replay_indicator"),
    {GET,  "/spectator/commentary",             anyone,              by<&Endpoints::page>},
    file("/spectator/penalty_announcement"),
    file("/broadcast/camera_control"),
    file("/broadcast/race_control"),
    {POST, "/api/chat",                         steward_with_pin,    by<&RaceControl::chat>},
    {POST, "/api/chat/verify-pin",              anyone,              by<&PinGuard::verify_pin>},
    {POST, "/api/race-control/publish-penalty", steward_with_pin,    by<&RaceControl::publish_penalty>, Lane::room},
    {GET,  "/api/race-control/poll-penalties",  anyone,              by<&RaceControl::poll_penalties>, Lane::room_poll},
    {POST, "/api/race-control/end-session",     steward_with_pin,    by<&RaceControl::end_session>, Lane::room},
    {POST, "/api/race-control/vsc/start",       steward_with_pin,    by<&RaceControl::vsc_start>, Lane::room},
    {POST, "/api/race-control/vsc/stop",        steward_with_pin,    by<&RaceControl::vsc_stop>, Lane::room},
    {GET,  "/api/race-control/vsc/status",      anyone,              by<&RaceControl::vsc_status>},
    {POST, "/api/race-control/vsc/clear",       steward_with_pin,    by<&RaceControl::vsc_clear>},
    file("/images/cxm-logo.png"),
    file("/images/cxm-logo-broadcast.png"),
    file("/images/corvex_logo_main_dark.png"),
    file("/images/cxc-hero.png"),
    {GET,  "/images/manufacturers/:name",       anyone,              by<&Pages::badge>},
    file("/fonts/fonts.css"),
    file("/fonts/barlow-condensed-400.woff2"),
    file("/fonts/barlow-condensed-500.woff2"),
    file("/fonts/barlow-condensed-600.woff2"),
    file("/fonts/barlow-condensed-700.woff2"),
    file("/fonts/barlow-condensed-800.woff2"),
    file("/fonts/inter-400.woff2"),
    file("/fonts/figtree-latin.woff2"),
    file("/fonts/figtree-latin-ext.woff2"),
    file("/fonts/rajdhani-600-latin.woff2"),
    file("/fonts/rajdhani-600-latin-ext.woff2"),
    file("/fonts/rajdhani-600-devanagari.woff2"),
    file("/fonts/rajdhani-700-latin.woff2"),
    file("/fonts/rajdhani-700-latin-ext.woff2"),
    file("/fonts/rajdhani-700-devanagari.woff2"),
    file("/fonts/titillium-web-400-latin.woff2"),
    file("/fonts/titillium-web-400-latin-ext.woff2"),
    file("/fonts/titillium-web-600-latin.woff2"),
    file("/fonts/titillium-web-600-latin-ext.woff2"),
    file("/fonts/titillium-web-700-latin.woff2"),
    file("/fonts/titillium-web-700-latin-ext.woff2"),
    file("/overlay.css"),
    {GET,  "/ws",                               anyone,              by<&Stream::ws_handler>},
    {GET,  "/ws/lan",                           anyone,              by<&Stream::ws_lan_handler>},
    {GET,  "/health",                           anyone,              by<&Pages::health>},
    {GET,  "/api/info",                         anyone,              by<&Pages::info>},
    {GET,  "/api/connections",                  anyone,              by<&Stream::connections>},
    {POST, "/api/camera/focus",                 this_machine_or_pin, by<&CameraControl::focus>, Lane::camera},
    {POST, "/api/camera/set",                   this_machine_or_pin, by<&CameraControl::set_camera>, Lane::camera},
    {POST, "/api/camera/replay",                this_machine_or_pin, by<&CameraControl::replay>, Lane::camera},
    {POST, "/api/camera/hud",                   this_machine_or_pin, by<&CameraControl::set_hud_page>, Lane::camera},
    {GET,  "/api/camera/director",              anyone,              by<&CameraControl::director>},
    {POST, "/api/camera/direct",                this_machine_or_pin, by<&CameraControl::direct>},
};
// clang-format on

bool matches(std::string_view route, std::string_view path) {
    // The placeholder counts only at the end of a route. Anywhere else it would be compared as
    // plain text.
    constexpr std::string_view any_name = ":name";
    // Without a placeholder the whole path must be equal, to the case and the last slash: "/ws/"
    // does not find "/ws".
    if (!route.ends_with(any_name)) return route == path;
    // The slash before the name stays: "/images/manufacturers/:name" becomes
    // "/images/manufacturers/", 22 characters long.
    route.remove_suffix(any_name.size());
    // The rest must be one segment and not empty. After those 22 characters
    // "/images/manufacturers/a.png" passes; "/images/manufacturers/" itself fails on its size, and
    // "/images/manufacturers/a/b" fails because a slash is found at 23.
    return path.starts_with(route) && path.size() > route.size() && path.find('/', route.size()) == path.npos;
}

}

// The path decides between 404 and the rest, the method between the row and 405. The error is a
// whole Response, which the caller can send as it stands.
tl::expected<const Route*, Response> find_route(const Request& request) {
    // The first row whose path fits wins, whatever its method. A second row with the same path for
    // another method would not be reached, so a path can have one row only.
    const Route* route =
        std::ranges::find_if(table, [&](const Route& row) { return matches(row.path, request.path); });
    // This must come before the next line, which reads the row: the end of the table is no row.
    if (route == std::end(table)) return tl::unexpected(Response{.status = 404});
    // HEAD takes the row of GET, but the request still says HEAD. A HEAD for a POST row falls
    // through to the 405.
    if (request.method == route->method || (request.method == "HEAD" && route->method == GET)) return route;
    // Allow tells what the path does take: DELETE on "/health" gets "GET,HEAD", GET on "/api/chat"
    // gets "POST".
    return tl::unexpected(Response{405, {{"Allow", route->method == GET ? "GET,HEAD" : "POST"}}});
}

}

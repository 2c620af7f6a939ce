/*
 * Serves the LAN server commands from two sources. Edits of the custom servers and of the practice
 * filter change the settings through add_edit, which separates a refused edit from a failed save.
 * The other commands read or refresh the ServerList, read the custom servers from the settings, or
 * open and query the ServerBlock. Edits run In::settings, while fetching and opening run In::pool.
 */
#include "base/log.h"
#include "commands/all.h"
#include "lan_servers/custom_servers.h"
#include "lan_servers/server_list.h"
#include "settings/settings_store.h"

namespace commands {
namespace {

using lan_servers::LanServerEntry;
using lan_servers::ServerBlock;
using lan_servers::ServerList;
using settings::LanServersConfig;
using settings::SettingsStore;

// The index is a position in custom_servers, so removing an entry can make an index that the
// caller still holds point at another server. The range is not checked here; the index goes on to
// the lan_servers function, whose result is returned.
struct OneServer {
    std::uint32_t index = 0;
};
constexpr auto description(Of<OneServer>) { return record("OneServer", field<&OneServer::index>()); }

struct ServerSwitch {
    std::uint32_t index = 0;
    bool enabled = false;
};
constexpr auto description(Of<ServerSwitch>) {
    return record("ServerSwitch", field<&ServerSwitch::index>(), field<&ServerSwitch::enabled>());
}

struct HidePractice {
    bool hide = false;
};
constexpr auto description(Of<HidePractice>) { return record("HidePractice", field<&HidePractice::hide>()); }

struct WholeList {
    std::vector<LanServerEntry> servers;
};
constexpr auto description(Of<WholeList>) { return record("WholeList", field<&WholeList::servers>()); }

// The list follows the settings by itself. A change that the disk refuses holds for this run, and is only
// logged.
template <class Arguments>
void add_edit(Commands& commands, std::string_view name, std::string_view doing,
              Result<> (*edit)(LanServersConfig&, const Arguments&)) {
    // The closure outlives this call and keeps doing as a string_view, so the text behind it must
    // live as long as the command. The string literals passed below do.
    commands.add<Arguments>(In::settings, name, [doing, edit](const Arguments& asked, SettingsStore& store) {
        // Two results are kept apart: edited says whether the edit itself was accepted, saved
        // whether the whole change went through.
        Result<> edited;
        // The assignment inside the return serves both: store.change gets the edit's result, and
        // edited keeps a copy for the caller after the lambda has ended.
        const Result<> saved =
            store.change([&](settings::Config& config) { return edited = edit(config.lan_servers, asked); });
        // An index that the edit refuses leaves edited as an error: nothing is logged about
        // saving, and the caller gets that error. If the edit succeeds and the save fails, the
        // line is logged and the caller gets success.
        if (edited && !saved) log_info("Failed to save config after {}: {}", doing, saved.error().text);
        return edited;
    });
}

// add_edit takes a plain function pointer, so these lambdas must not capture anything. The
// argument type has to be spelled out as well, because it cannot be deduced from a lambda.
void add_edits(Commands& commands) {
    add_edit<LanServerEntry>(commands, "add_custom_server", "adding custom server",
                             [](LanServersConfig& list, const LanServerEntry& server) {
                                 return lan_servers::add_custom_server(list.custom_servers, server);
                             });
    add_edit<OneServer>(commands, "remove_custom_server", "removing custom server",
                        [](LanServersConfig& list, const OneServer& asked) {
                            return lan_servers::remove_custom_server(list.custom_servers, asked.index);
                        });
    add_edit<ServerSwitch>(commands, "toggle_custom_server", "toggling custom server",
                           [](LanServersConfig& list, const ServerSwitch& asked) {
                               return lan_servers::toggle_custom_server(list.custom_servers, asked.index,
                                                                        asked.enabled);
                           });
    add_edit<OneServer>(commands, "set_active_server", "setting the active server",
                        [](LanServersConfig& list, const OneServer& asked) {
                            return lan_servers::set_active_server(list.custom_servers, asked.index);
                        });
    // This edit cannot fail. The return type is written out because return {} gives the compiler
    // nothing to deduce it from.
    add_edit<HidePractice>(commands, "set_lan_servers_hide_practice", "hiding practice servers",
                           [](LanServersConfig& list, const HidePractice& asked) -> Result<> {
                               list.hide_practice_servers = asked.hide;
                               return {};
                           });
}

}

void add_lan_servers(Commands& commands) {
    commands.add_with_secret(In::pool, "get_lan_servers_status",
                             [](ServerList& list) { return list.status(); });
    commands.add_with_secret(In::order, "get_api_servers",
                             [](ServerList& list) { return list.cached_api_servers(); });
    // Reads the settings rather than the ServerList, so the positions in this answer are the
    // indexes that the edit commands expect.
    commands.add(In::order, "get_custom_servers",
                 [](const SettingsStore& store) { return store.get()->lan_servers.custom_servers; });
    add_edits(commands);
    // Hands the given list to the ServerList. It does not pass through add_edit, so this handler
    // writes nothing to the settings.
    commands.add<WholeList>(In::pool, "update_lan_servers", [](const WholeList& given, ServerList& list) {
        return list.update_lan_servers(given.servers);
    });
    commands.add(In::pool, "refresh_lan_servers", [](ServerList& list) { return list.fetch_lan_servers(); });
    commands.add(In::pool, "init_acc_ipc", [](ServerBlock& block) { return block.open(); });
    commands.add(In::pool, "is_acc_ipc_initialized", [](ServerBlock& block) { return block.is_open(); });
}

}

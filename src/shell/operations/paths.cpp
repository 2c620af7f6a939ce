#include "shell/operations/operations.h"

#include <glib.h>

#include <array>
#include <filesystem>

namespace shell {
namespace {

using std::filesystem::path;
using Call = const OperationCall&;
using Answer = Result<std::string>;

struct OnePath {
    std::string path;
};
constexpr auto description(Of<OnePath>) { return record("OnePath", field<&OnePath::path>(required)); }

Result<path> given_path(Call call) { return path(TRY(from_json<OnePath>(call.arguments)).path); }

Result<path> joined(Call call) {
    path whole;
    for (const std::string& part : TRY(from_json<std::vector<std::string>>(call.arguments))) whole /= part;
    return whole.lexically_normal();
}

Answer directory(Call call) {
    struct Folder {
        std::string_view name;
        const char* (*path)();
    };
    constexpr std::array<Folder, 9> folders{
        {{"home", g_get_home_dir},
         {"data", g_get_user_data_dir},
         {"config", g_get_user_config_dir},
         {"cache", g_get_user_cache_dir},
         {"temp", g_get_tmp_dir},
         {"documents", [] { return g_get_user_special_dir(G_USER_DIRECTORY_DOCUMENTS); }},
         {"downloads", [] { return g_get_user_special_dir(G_USER_DIRECTORY_DOWNLOAD); }},
         {"pictures", [] { return g_get_user_special_dir(G_USER_DIRECTORY_PICTURES); }},
         {"desktop", [] { return g_get_user_special_dir(G_USER_DIRECTORY_DESKTOP); }}}};
    const std::string wanted = TRY(from_json<OnePath>(call.arguments)).path;
    for (const Folder& folder : folders)
        if (folder.name == wanted)
            if (const char* found = folder.path()) return json_quoted(found);
    return fail("There is no directory \"{}\"", wanted);
}

Answer resolve(Call call) {
    return json_quoted((std::filesystem::current_path() / TRY(joined(call))).lexically_normal().string());
}

}

std::span<const Operation> path_operations() {
    static constexpr Operation operations[] = {
        {"paths.directory", directory},
        {"paths.resolve", resolve},
        {"paths.normalise",
         [](Call call) -> Answer { return json_quoted(TRY(given_path(call)).lexically_normal().string()); }},
        {"paths.join", [](Call call) -> Answer { return json_quoted(TRY(joined(call)).string()); }},
        {"paths.dirname",
         [](Call call) -> Answer { return json_quoted(TRY(given_path(call)).parent_path().string()); }},
        {"paths.basename",
         [](Call call) -> Answer { return json_quoted(TRY(given_path(call)).filename().string()); }},
        {"paths.extname",
         [](Call call) -> Answer { return json_quoted(TRY(given_path(call)).extension().string()); }},
        {"paths.is_absolute",
         [](Call call) -> Answer { return to_json(TRY(given_path(call)).is_absolute()); }},
    };
    return operations;
}

}

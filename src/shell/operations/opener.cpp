#include "base/text.h"
#include "platform/open.h"
#include "shell/gobject.h"
#include "shell/operations/operations.h"

#include <glib.h>

#include <algorithm>
#include <array>
#include <memory>

namespace shell {
namespace {

struct Target {
    std::string target;
};
constexpr auto description(Of<Target>) { return record("Target", field<&Target::target>(required)); }

Result<std::string> open_url(const OperationCall& call) {
    const auto url = link_to_open(TRY(from_json<Target>(call.arguments)).target);
    if (!url) return fail("Only http, https, mailto and tel links are opened");
    TRY(platform::open_url(*url));
    return "null";
}

Result<std::string> reveal(const OperationCall& call) {
    TRY(platform::show_in_folder(TRY(from_json<Target>(call.arguments)).target));
    return "null";
}

}

std::optional<std::string> link_to_open(const std::string& text) {
    const std::unique_ptr<GUri, decltype(&g_uri_unref)> url(
        g_uri_parse(text.c_str(), G_URI_FLAGS_ENCODED, nullptr), g_uri_unref);
    constexpr std::array<std::string_view, 4> allowed{"mailto", "tel", "http", "https"};
    if (!url || std::ranges::find(allowed, lower_ascii(g_uri_get_scheme(url.get()))) == allowed.end())
        return std::nullopt;
    return OwnedText(g_uri_to_string(url.get())).get();
}

std::span<const Operation> opener_operations() {
    static constexpr Operation operations[] = {{"opener.open_url", open_url}, {"opener.reveal", reveal}};
    return operations;
}

}

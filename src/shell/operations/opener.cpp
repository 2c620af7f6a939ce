#include "base/text.h"
#include "platform/open.h"
#include "shell/operations/operations.h"

#include <algorithm>
#include <array>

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
    constexpr std::array<std::string_view, 4> allowed{"mailto", "tel", "http", "https"};
    const std::size_t colon = text.find(':');
    if (colon == std::string::npos) return std::nullopt;
    std::string link = lower_ascii(std::string_view(text).substr(0, colon));
    if (std::ranges::find(allowed, link) == allowed.end()) return std::nullopt;
    // The user's browser gets it in a command line, which a quotation mark would end.
    constexpr std::string_view in_no_link = "\"<>\\^`{|}";
    for (const char letter : std::string_view(text).substr(colon)) {
        const bool as_it_is =
            letter > ' ' && letter < 0x7F && in_no_link.find(letter) == std::string_view::npos;
        link +=
            as_it_is ? std::string(1, letter) : fmt::format("%{:02X}", static_cast<unsigned char>(letter));
    }
    return link;
}

std::span<const Operation> opener_operations() {
    static constexpr Operation operations[] = {{"opener.open_url", open_url}, {"opener.reveal", reveal}};
    return operations;
}

}

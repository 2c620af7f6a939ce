#include "shell/updater.h"

#include "base/log.h"
#include "base/numbers.h"
#include "base/record/json.h"
#include "base/signature.h"
#include "base/text.h"
#include "platform/http_client.h"
#include "platform/install_update.h"

#include <array>

namespace shell {
namespace {

constexpr std::size_t largest_manifest = 1 << 20, largest_package = 1 << 30;

using Version = std::array<unsigned, 3>;
std::optional<Version> version_from(std::string_view text) {
    const std::vector<std::string_view> parts = split(text, '.');
    Version version{};
    if (parts.size() != version.size()) return std::nullopt;
    for (std::size_t i = 0; i < version.size(); ++i) {
        const auto number = number_from<unsigned>(parts[i]);
        if (!number) return std::nullopt;
        version[i] = *number;
    }
    return version;
}

// "https://releases.example/"
std::string_view host_of(std::string_view address) {
    const std::size_t host = address.find("://");
    return address.substr(0, host == std::string_view::npos ? 0 : address.find('/', host + 3) + 1);
}

}

Updater::Updater(UpdateSource source, Fetch fetch) : source_(std::move(source)), fetch_(std::move(fetch)) {}

Result<std::string> Updater::fetch_from_web(const std::string& address, std::size_t largest) {
    std::string body;
    const auto receive = [&](std::string_view bytes, std::uint64_t) {
        if (bytes.size() > largest - body.size()) return false;
        body += bytes;
        return true;
    };
    if (const auto done = platform::http_download({.address = address, .receive = receive}); !done) {
        log_info("Failed to download an update: {}", done.error().text);
        return fail("{}", platform::download_refusal(done.error()));
    }
    return body;
}

Result<std::optional<UpdateOffer>> Updater::check() {
    offer_.reset();
    package_.reset();
    if (source_.manifest.empty() || source_.public_key.empty()) return std::nullopt;
    auto offer = TRY(fetch_(source_.manifest, largest_manifest).and_then(from_json<UpdateManifest>));
    const auto version = version_from(offer.version);
    if (!version) return fail("The offered version is no version: {}", offer.version);
    const auto package = offer.packages.find(std::string(platform::update_package));
    if (*version <= version_from(source_.version) || package == offer.packages.end()) return std::nullopt;
    const std::string_view host = host_of(source_.manifest);
    if (const std::string& address = package->second.address; host.empty() || !address.starts_with(host))
        return fail("The offered update lies elsewhere: {}", address);
    offer_ = std::move(offer);
    return UpdateOffer{offer_->version, offer_->notes, platform::failed_update()};
}

Result<> Updater::download() {
    if (!offer_) return fail("There is no update to download");
    if (package_) return {};
    if (!platform::can_update(source_.folder)) return fail("update.read_only");  // the key of a text
    const UpdatePackage& offered = offer_->packages.at(std::string(platform::update_package));
    std::string package = TRY(fetch_(offered.address, largest_package));
    const std::string signed_text = fmt::format("{}@{}\n{}", source_.package, offer_->version, package);
    if (!is_signed(signed_text, offered.signature, source_.public_key))
        return fail("The update is not signed by the maker of this program");
    package_ = std::move(package);
    return {};
}

Result<> Updater::install() {
    if (!package_) return fail("There is no downloaded update");
    TRY(platform::install_update(*package_, source_.folder));
    offer_.reset();
    package_.reset();
    return {};
}

}

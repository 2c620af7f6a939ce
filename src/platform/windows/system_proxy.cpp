#include "platform/system_proxy.h"

#include "base/text.h"
#include "platform/windows/win32.h"

#include <array>
#include <string_view>

namespace platform {
namespace {

constexpr auto settings = LR"(Software\Microsoft\Windows\CurrentVersion\Internet Settings)";

std::string setting(const wchar_t* name) {
    std::array<wchar_t, 4096> text{};
    DWORD size = sizeof text;
    const bool is_set =
        RegGetValueW(HKEY_CURRENT_USER, settings, name, RRF_RT_REG_SZ, nullptr, text.data(), &size)
        == ERROR_SUCCESS;
    return is_set ? narrow(text.data()) : "";
}

// "proxy:8080", or one for each protocol: "http=proxy:8080;https=proxy:8443;socks=proxy:1080".
std::string address_in(const std::string& servers) {
    if (servers.find('=') == std::string::npos) return servers;
    for (const auto& [protocol, scheme] : {std::pair{"https=", ""}, {"http=", ""}, {"socks=", "socks4a://"}})
        for (std::string_view server : split(servers, ';'))
            if (server.starts_with(protocol))
                return scheme + std::string(server.substr(std::string_view(protocol).size()));
    return {};
}

}

SystemProxy system_proxy() {
    DWORD is_on = 0, size = sizeof is_on;
    RegGetValueW(HKEY_CURRENT_USER, settings, L"ProxyEnable", RRF_RT_REG_DWORD, nullptr, &is_on, &size);
    if (!is_on) return {};
    const std::string hosts = setting(L"ProxyOverride");
    std::string not_for;
    for (std::string_view host : split(hosts, ';')) {
        if (host.starts_with("*.")) host.remove_prefix(2);
        not_for += std::string(host) + ",";
    }
    return {.address = address_in(setting(L"ProxyServer")), .not_for = not_for};
}

}

#include "platform/system_proxy.h"

#include "base/text.h"
#include "platform/windows/win32.h"

#include <winhttp.h>

#include <array>
#include <memory>
#include <optional>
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

// Companies and schools give a script in place of a name. It answers "proxy:8080;other:8080", or nothing
// where none is needed. Fails when it can't be had.
std::optional<std::string> address_by_script(const std::string& script, const std::string& address) {
    const std::unique_ptr<void, decltype(&WinHttpCloseHandle)> session(
        WinHttpOpen(L"", WINHTTP_ACCESS_TYPE_NO_PROXY, nullptr, nullptr, 0), WinHttpCloseHandle);
    constexpr int patience_ms = 5'000;
    WinHttpSetTimeouts(session.get(), patience_ms, patience_ms, patience_ms, patience_ms);
    const std::wstring file = wide(script);
    WINHTTP_AUTOPROXY_OPTIONS options{};
    options.dwFlags = WINHTTP_AUTOPROXY_CONFIG_URL;
    options.lpszAutoConfigUrl = file.c_str();
    WINHTTP_PROXY_INFO found{};
    if (!WinHttpGetProxyForUrl(session.get(), wide(address).c_str(), &options, &found)) return std::nullopt;
    const std::string servers = found.lpszProxy ? narrow(found.lpszProxy) : "";
    GlobalFree(found.lpszProxy);
    GlobalFree(found.lpszProxyBypass);
    return servers.substr(0, servers.find_first_of("; "));
}

}

SystemProxy system_proxy(const std::string& address) {
    if (const std::string script = setting(L"AutoConfigURL"); !script.empty())
        if (const auto proxy = address_by_script(script, address)) return {.address = *proxy, .not_for = ""};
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

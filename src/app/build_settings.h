#pragma once
#include <string_view>

// What a maker fills in for a build of its own. An empty address or key turns that service off.
namespace app::build_settings {

inline constexpr std::string_view tagline = "Your race engineer";
inline constexpr std::string_view support_address = "support@durevarudu.example";
inline constexpr std::string_view web_site = "https://www.durevarudu.example";

// Where pages may connect to, besides this machine and the maker's web site: blank-separated https sources.
inline constexpr std::string_view services_of_pages{};
// https://KEY@HOST/PROJECT; the environment's SENTRY_DSN goes before it.
inline constexpr std::string_view crash_reports{};

// The service for accounts, support, liveries and the server list ("https://HOST"); the environment's
// CORVEX_SERVICE goes before it.
inline constexpr std::string_view service_address{};

// A server with the files of assets/models/catalogue.json ("https://HOST/models"). Without one, the models
// come from the hub where their makers publish them.
inline constexpr std::string_view model_server{};

// Where new versions of the program are announced ("https://HOST/lumora/latest.json"), and the key that the
// maker signs them with: tools/make_update makes both.
inline constexpr std::string_view update_manifest{};
inline constexpr std::string_view update_key{};

}

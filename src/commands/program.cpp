#include "base/log.h"
#include "base/notices.h"
#include "base/text.h"
#include "base/texts.h"
#include "commands/all.h"
#include "names/edition.h"
#include "names/languages.h"

#include <array>

namespace commands {
namespace {

// Their codes as the settings hold them, each with its English name
std::vector<std::array<std::string, 2>> coaching_languages() {
    std::vector<std::array<std::string, 2>> spoken;
    for (const auto& [code, name, is_spoken] : names::languages)
        if (is_spoken)
            spoken.push_back({std::string(code == "en" ? Texts::english : code), std::string(name)});
    return spoken;
}

struct Locale {
    std::string locale;
};
constexpr auto description(Of<Locale>) { return record("Locale", field<&Locale::locale>()); }

struct FrontendLog {
    std::string message;
};
constexpr auto description(Of<FrontendLog>) { return record("FrontendLog", field<&FrontendLog::message>()); }

// A page's error may quote whatever other drivers call themselves, at any length.
void log_for_page(const FrontendLog& line) {
    constexpr std::size_t longest = 8192;
    log_info("[FRONTEND] {}", repair_utf8(std::string_view(line.message).substr(0, longest)));
}

}

void add_program(Commands& commands) {
    commands.add(In::order, "get_app_mode", [](names::Edition edition) { return edition; });
    commands.add(In::order, "get_notices", [](const Notices& notices) { return notices.all(); });
    commands.add(In::order, "get_coaching_languages", coaching_languages);
    commands.add<Locale>(In::order, "get_ui_texts",
                         [](const Locale& asked) { return ui_texts_for_locale(asked.locale); });
    commands.add<FrontendLog>(In::order, "frontend_log", log_for_page);
}

}

#include "commands/registry.h"

#include "base/record/json_tree.h"
#include "base/text.h"

#include <algorithm>
#include <charconv>
#include <optional>

namespace commands {
namespace {

constexpr std::size_t longest_call = 16U << 20U;

// The number of the escape \uXXXX that stands at `at`; none for anything else.
std::optional<unsigned> escaped_unit(std::string_view json, std::size_t at) {
    unsigned unit = 0;
    if (at + 6 > json.size() || json.substr(at, 2) != "\\u") return std::nullopt;
    const auto [end, error] = std::from_chars(json.data() + at + 2, json.data() + at + 6, unit, 16);
    if (error != std::errc() || end != json.data() + at + 6) return std::nullopt;
    return unit;
}

// A page's text may hold half a surrogate pair, which no UTF-8 can carry, and a zero, at which half of the
// system's functions would take it for ended. Both become U+FFFD.
std::string with_replacement_characters(std::string_view json) {
    const auto is_high = [](unsigned unit) { return unit >= 0xD800 && unit < 0xDC00; };
    const auto is_low = [](unsigned unit) { return unit >= 0xDC00 && unit < 0xE000; };
    std::string text = repair_utf8(json);
    for (std::size_t at = text.find('\\'); at != std::string::npos; at = text.find('\\', at)) {
        const unsigned unit = escaped_unit(text, at).value_or('x');
        if (is_high(unit) && is_low(escaped_unit(text, at + 6).value_or('x')))
            at += 12;
        else if (unit == 0 || is_high(unit) || is_low(unit))
            text.replace(at, 6, "\\uFFFD");
        else
            at += 2;
    }
    return text;
}

Result<Json> parse_arguments(std::string_view text) {
    if (text.size() > longest_call) return fail("they are longer than 16 MB");
    Json json = TRY(parse_json(with_replacement_characters(text)));
    if (!json.is_object()) return fail("they are no object");
    return json;
}

}

Result<> detail::read_arguments(const records::Type& type, void* value, const shell::PageCall& call) {
    const auto json = parse_arguments(call.arguments);
    if (!json) return fail("invalid args for command `{}`: {}", call.command, json.error().text);
    for (const records::Field& field : type.fields) {
        const auto given = json->find(field.key);
        Result<> read;
        if (given != json->end())
            read = records::read_json_member(field, value, *given);
        else if (field.type->kind != records::Kind::optional)
            read = fail("missing field `{}`", field.key);
        if (!read)
            return fail("invalid args `{}` for command `{}`: {}", field.key, call.command, read.error().text);
    }
    return {};
}

Result<> Commands::check_needs(const Modules& modules) const {
    for (const Command& command : all_)
        for (const ModuleType* need : command.needs)
            if (!modules.has(*need))
                return fail("The command {} needs a {}, which no subsystem offers", command.name, need->name);
    return {};
}

const Command* Commands::find(std::string_view name) const {
    const auto found = std::ranges::find(all_, name, &Command::name);
    return found == all_.end() ? nullptr : &*found;
}

}

#include "commands/contract_ts.h"

#include "base/record/json.h"
#include "base/record/typescript.h"
#include "driving/step/coaching_topics.h"
#include "names/acc_car_models.h"
#include "names/corner_words.h"
#include "names/games.h"
#include "names/track_identity.h"
#include "overlays/catalogue.h"
#include "overlays/feed_table.h"

#include <algorithm>
#include <map>

namespace commands {
namespace {

constexpr std::string_view head =
    "// Printed from the program's own tables: ./test commands writes it anew. Do not edit.\n\n";

template <class Row>
Result<std::vector<Row>> sorted_by_name(std::vector<Row> rows) {
    std::ranges::sort(rows, {}, &Row::name);
    const auto twice = std::ranges::adjacent_find(rows, {}, &Row::name);
    if (twice != rows.end()) return fail("{} is there twice", twice->name);
    return rows;
}

std::string arguments(TypeScript& types, const records::Type& record) {
    const auto fields = record.fields;
    if (fields.empty()) return "";
    const bool may_miss = std::ranges::all_of(
        fields, [](const records::Field& field) { return field.type->kind == records::Kind::optional; });
    return (may_miss ? "given?: " : "given: ") + types.arguments(record);
}

std::string line(TypeScript& types, const Command& command) {
    std::string text = fmt::format("  {}({}): {};", command.name, arguments(types, *command.arguments),
                                   command.answer ? types.type(*command.answer) : "null");
    if (command.failure) text += "  // throws " + types.type(*command.failure);
    return text + "\n";
}

std::string line(TypeScript& types, const EventType& event) {
    return fmt::format("  \"{}\": {};\n", event.name, event.payload ? types.type(*event.payload) : "null");
}

}

// Whatever a driver can be told has its switch on the pages.
static std::map<int, std::vector<std::string>> coach_topics() {
    std::map<int, std::vector<std::string>> topics{{1, {}}, {2, {}}, {3, {}}, {4, {}}, {5, {}}, {6, {}}};
    for (const auto& [level, category] : driving::coaching_topics()) topics[level].emplace_back(category);
    return topics;
}

Result<std::string> contract_ts(const Commands& commands, std::span<const EventType> events) {
    const std::vector<Command> calls = TRY(sorted_by_name(commands.all()));
    const std::vector<EventType> told = TRY(sorted_by_name(std::vector(events.begin(), events.end())));
    TypeScript types;
    std::string text(head);
    text += "export interface Commands {\n";
    for (const Command& command : calls) text += line(types, command);
    text += "}\n\nexport interface Events {\n";
    for (const EventType& event : told) text += line(types, event);
    text += "}\n\nexport interface OverlayBroadcastData {\n";
    for (const overlays::Feed& feed : overlays::feed_table())
        text += fmt::format("  {}: {};\n", feed.name, types.type(*feed.type));
    return text + "}\n\n" + TRY(types.declarations());
}

std::string names_ts() {
    const auto row = [](std::string_view id, std::string_view name) {
        return fmt::format("  {}: {},\n", id, to_json(std::string(name)));
    };
    std::string text(head);
    text += "export const tracks: Record<string, string> = {\n";
    for (const auto& [key, name] : names::track_display_names()) text += row(key, name);
    text += "};\n\nexport const cars: Record<string, string> = {\n";
    for (const names::AccCarModel& car : names::acc_car_models()) text += row(car.id, car.display_name);
    text += "};\n\nexport const games: Record<string, string> = {\n";
    for (const names::Game& game : names::games) text += row(game.id, game.display_name);
    text +=
        "};\n\n// Where a map with x to the right draws a game's z\nexport const mapZ: Record<string, "
        "string> = {\n";
    for (const names::Game& game : names::games)
        text += row(game.id, game.map_z == names::MapZ::up ? "up" : "down");
    const auto yes_or_no = [&](std::string_view name, std::string_view comment, auto answer) {
        text += fmt::format("}};\n\n// {}\nexport const {}: Record<string, boolean> = {{\n", comment, name);
        for (const names::Game& game : names::games)
            text += fmt::format("  {}: {},\n", game.id, answer(game));
    };
    yes_or_no("setupFiles", "For which games the program writes setup files",
              [](const names::Game& game) { return names::is_setup_export_game(game.kind); });
    yes_or_no("sessionKinds", "Which games tell practice, qualifying and race apart",
              [](const names::Game& game) { return game.can.session_kinds; });
    yes_or_no("liveTires", "Which games tell of the tires on the track, and not only in the pits",
              [](const names::Game& game) { return game.can.live_tyres; });
    text +=
        "};\n\n// The words in what the coach calls a corner, in all his languages, and the English ones\n"
        "export const cornerWords: Record<string, string> = {\n";
    for (const auto& [word, english] : names::english_corner_words())
        text += fmt::format("  {}: {},\n", to_json(word), to_json(english));
    text += "};\n\n// What the coach speaks of, by level\nexport const topics = {\n";
    for (const auto& [level, categories] : coach_topics())
        text += fmt::format("  \"{}\": {},\n", level, to_json(categories));
    return text + "} as const;\n";
}

std::string overlays_ts() {
    std::string text(head);
    text += "export const catalogue = {\n";
    for (const overlays::Overlay& overlay : overlays::catalogue()) {
        const auto [width, height] = settings::overlay_default_size(overlay.key);
        std::vector<std::string> feeds;
        for (const std::string_view feed : overlay.feeds)
            if (!feed.empty()) feeds.emplace_back(feed);
        text += fmt::format("  {}: {{ edition: {}, width: {}, height: {}, feeds: {} }},\n", overlay.key,
                            to_json(overlay.edition), width, height, to_json(feeds));
    }
    return text + "} as const;\n";
}

}

#pragma once
#include <array>
#include <optional>
#include <string>
#include <string_view>

namespace database {

// How earlier versions named tracks. The steps of an upgrade were written for these keys, one after the
// other, so they stay as they were.

// Track names that two simulators use for circuits which have another key; they were stored as they are.
struct ReaderSpelling {
    std::string_view name, game;
};
inline constexpr std::array<ReaderSpelling, 8> reader_track_spellings{{{"catalunya", "f1"},
                                                                       {"austria", "f1"},
                                                                       {"texas", "f1"},
                                                                       {"brazil", "f1"},
                                                                       {"losail", "f1"},
                                                                       {"sakhir_(bahrain)", "f1"},
                                                                       {"baku_(azerbaijan)", "f1"},
                                                                       {"redbull_ring", "ac_evo"}}};

[[nodiscard]] std::string snake_name_key(std::string_view name);
// A reader's spelling, or else the folded name.
[[nodiscard]] std::string stored_track_key(std::string_view name);

// Which simulator a session was driven in that was recorded before this was stored. None: it could be
// several.
[[nodiscard]] std::optional<std::string_view> infer_legacy_session_game(std::string_view track,
                                                                        std::string_view car);

}

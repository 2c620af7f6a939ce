#pragma once
#include "driving/reference/references.h"

namespace driving {

// What is being driven
struct ReferencesFor {
    std::int64_t session = 0;
    std::int32_t lap = 0;
    std::string track;  // key
    std::optional<std::string> layout;
    std::optional<float> lap_length_m;
    std::string car;
    std::optional<std::uint8_t> session_type;
    bool wet = false;
    bool tells_sectors = true;  // the game; a lap without them never becomes a personal best
};

// Those that were `known`, brought up to date with the store. Too slow for the loop's thread.
[[nodiscard]] References read_references(References known, const ReferencesFor& driven,
                                         database::Database& db);

}

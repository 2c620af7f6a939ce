#pragma once
#include <string_view>

namespace database {

// "WHERE car_name", in_list_2: one of those in the JSON list that is bound to ?2.
inline constexpr std::string_view in_list_1 = "IN (SELECT value FROM json_each(?1))";
inline constexpr std::string_view in_list_2 = "IN (SELECT value FROM json_each(?2))";
inline constexpr std::string_view in_list_3 = "IN (SELECT value FROM json_each(?3))";
inline constexpr std::string_view in_list_4 = "IN (SELECT value FROM json_each(?4))";

}

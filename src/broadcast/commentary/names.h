#pragma once
#include "broadcast/commentary/items.h"
#include "settings/sections/commentary.h"

#include <set>

// What a car is called on air. An entry list may hold anything: blanks, emoji, a bare number, a team's tag.
namespace commentary {

inline constexpr std::string_view nameless_car = "the car";

[[nodiscard]] std::string spoken_driver_name(std::string_view name);  // "the car", if nothing can be said
// "Ann Lee", "car seven" or "car seven, Ann Lee"
[[nodiscard]] std::string driver_reference(settings::CarNaming naming, std::string_view name,
                                           std::string_view car_number);
[[nodiscard]] std::string standings_driver_reference(const StandingsEntry& car, settings::CarNaming naming);

// The car in that place, if it is on track
[[nodiscard]] const StandingsEntry* find_standings_row_by_position(const FieldLook& look,
                                                                   std::uint16_t position);

// Events may spell a driver unlike the entry list, which is what everything else is compared with.
void spell_drivers_as_listed(CommentaryJob& job);
// With what each car is called on air in place of its driver's name: with its number, too, where two share a
// name. The looks are compared with the name, so ask them first.
[[nodiscard]] CommentaryJob label_job_drivers(CommentaryJob job, const FieldLook* latest,
                                              settings::CarNaming naming);

// For comparing: in lower case, without accents
[[nodiscard]] std::string fold_name_text(std::string_view text);
// Each word of the name, whole and in its parts
void add_name_tokens(std::set<std::string, std::less<>>& tokens, std::string_view name);

}

#pragma once
#include "broadcast/commentary/booth_memory.h"
#include "broadcast/commentary/field_looks.h"
#include "settings/sections/commentary.h"

namespace commentary {

// What the analyst answers to a call that has just been heard. None: he has nothing to add. A prediction that
// has come true is told once.
[[nodiscard]] std::optional<Phrase> commentary_reply_lines(BoothMemory& memory, const BoothItem& item,
                                                           const FieldLooks& looks,
                                                           settings::CarNaming naming);

// The lead's last word: where the car runs by a look at the field that has come since, or that he agrees.
[[nodiscard]] Phrase follow_up_lines(const BoothItem& item, const FieldLooks& looks,
                                     settings::CarNaming naming);

// The keys of that, and of his praise for one who has come through the field
inline constexpr std::string_view agreement = "follow_up", climbers_story = "comeback_reply";

// How much the two talk to each other
[[nodiscard]] bool analyst_may_answer(const BoothMemory& memory, const BoothItem& item,
                                      settings::BanterLevel banter);
[[nodiscard]] bool may_agree_again(const BoothMemory& memory, const BoothItem& item);
[[nodiscard]] bool lead_has_last_word(BoothMemory& memory, const BoothItem& item,
                                      settings::BanterLevel banter);

}

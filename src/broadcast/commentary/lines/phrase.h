#pragma once
#include "base/texts.h"

#include <string>
#include <string_view>
#include <vector>

namespace commentary {

// Lines to choose one from, all of one meaning. Only the chosen one is filled in, in one pass: a driver may
// be called "{position}".
struct Phrase {
    std::string_view key;                 // also under which the picker remembers what it took
    std::vector<std::string_view> pools;  // of assets/commentary/lines, one after the other
    std::string_view second = {};         // line i is followed by line i of this pool
    NamedValues values = {};
    std::vector<std::string_view> tails = {};  // then by any line of each of these
    bool tails_on_every_other_line = false;
};

}

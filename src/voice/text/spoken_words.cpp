#include "voice/text/spoken_words.h"

#include "base/assets.h"
#include "base/record/json.h"

namespace voice {

namespace {

using WordsByLanguage = std::map<std::string, SpokenWords>;

const WordsByLanguage::value_type& entry_of(std::string_view code) {
    static const auto all = asset("voices/spoken_words.json").and_then(from_json<WordsByLanguage>).value();
    const auto found = all.find(std::string(code));
    return found != all.end() ? *found : *all.find("en");
}

}

std::string_view normalizer_language(std::string_view code) { return entry_of(code).first; }
const SpokenWords& spoken_words(std::string_view language) { return entry_of(language).second; }

}

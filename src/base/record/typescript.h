#pragma once
#include "base/record/describe.h"

#include <map>
#include <string>

// The pages' types, from the same descriptions. Collects the named types that were asked for.
class TypeScript {
public:
    // The type as it stands in a signature; `answer` is what the program sends, where every key is present.
    [[nodiscard]] std::string type(const records::Type& type, bool answer = true);
    // The members of a record, as `{ gameId: string; layout?: string | null }`.
    [[nodiscard]] std::string members(const records::Type& record, bool answer);
    // Everything collected so far, in the order of its names.
    [[nodiscard]] std::string declarations() const;

private:
    std::map<std::string, std::string> declared_;  // name, its whole declaration
};

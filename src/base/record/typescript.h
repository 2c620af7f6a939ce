#pragma once
#include "base/record/describe.h"
#include "base/result.h"

#include <map>
#include <string>

// The pages' types, from the same descriptions. Collects the named types that were asked for.
class TypeScript {
public:
    // The type as it stands in a signature. Every key of a record is present.
    [[nodiscard]] std::string type(const records::Type& type);
    // The fields of a record as arguments, of which those that may be absent can be left out:
    // `{ gameId: string; layout?: string | null }`
    [[nodiscard]] std::string arguments(const records::Type& record);
    // Everything collected so far, in the order of its names. Two records of one name are refused.
    [[nodiscard]] Result<std::string> declarations() const;

private:
    struct Declaration {
        const records::Type* type;
        std::string text;
    };
    [[nodiscard]] std::string members(const records::Type& record, bool may_miss);
    std::map<std::string, Declaration, std::less<>> declared_;  // by name
    std::string twice_;                                         // a name that two types have
};

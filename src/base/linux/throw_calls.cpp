#include "base/throw_calls.h"

#include "base/throw_site.h"

#include <backtrace.h>

#include <typeinfo>

// What the search for a handler asks whether the exception is of its kind. This one looks, and says no. (A
// __cxa_throw of our own would miss what libraries throw: the program hides its functions from them.)
class LookingType final : public std::type_info {
public:
    explicit LookingType(const char* name) : type_info(name) {}
    bool __do_catch(const type_info*, void**, unsigned) const override {
        calls_to_last_throw().count = 0;
        constexpr int ourselves = 1;
        backtrace_simple(
            nullptr, ourselves,
            [](void*, std::uintptr_t at) {
                ThrowCalls& calls = calls_to_last_throw();
                calls.at[calls.count++] = at;
                return static_cast<int>(calls.count == calls.at.size());
            },
            nullptr, nullptr);
        return false;
    }
};

// It stands in the catch clauses as the type of a ThrowSiteProbe, whose destructor is written nowhere, so
// that the compiler makes none.
extern const LookingType probe_type asm("_ZTI14ThrowSiteProbe");
const LookingType probe_type("14ThrowSiteProbe");

const char* file_with_line_tables() { return nullptr; }  // the library finds it

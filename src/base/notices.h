#pragma once
#include "base/guarded.h"
#include "base/page_event.h"

#include <cstdint>
#include <string>
#include <vector>

// Something that went wrong behind the window, where it must not look like success.
struct Notice {
    enum class Kind : std::uint8_t {
        not_recording,
        set_aside,
        partly_recovered,
        recovered,
        unreadable,
        settings_reset  // some of them
    };
    Kind kind = Kind::not_recording;
    std::string reason;  // in the system's words
    std::string file;    // that takes nothing, or under which the old one lies now

    bool operator==(const Notice&) const = default;
};
constexpr auto description(Of<Notice::Kind>) {
    return enumeration("NoticeKind", "not_recording", "set_aside", "partly_recovered", "recovered",
                       "unreadable", "settings_reset");
}
constexpr auto description(Of<Notice>) {
    return record("Notice", field<&Notice::kind>(), field<&Notice::reason>(), field<&Notice::file>());
}
inline constexpr PageEvent<std::vector<Notice>> notices_changed{"notices-changed"};

// The notices that hold now, one for each kind and file. From any thread; the lock is held for a copy only.
class Notices {
public:
    explicit Notices(Emit pages) : pages_(std::move(pages)) {}

    void raise(const Notice& notice);
    void withdraw(Notice::Kind kind, std::string_view file);
    [[nodiscard]] std::vector<Notice> all() const { return *all_.lock(); }

private:
    Emit pages_;
    mutable Guarded<std::vector<Notice>> all_;
};

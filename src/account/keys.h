#pragma once
#include "base/record/describe.h"

namespace account {

// What the service knows the driver by.
struct AccountKeys {
    std::string key_1, key_2;

    bool operator==(const AccountKeys&) const = default;
};
constexpr auto description(Of<AccountKeys>) {
    return record("AccountKeys", field<&AccountKeys::key_1>(), field<&AccountKeys::key_2>());
}

struct CxmAccountData {
    std::string key_1, key_2;     // in capitals
    std::uint64_t linked_at = 0;  // seconds since 1970; 0: not known

    [[nodiscard]] AccountKeys keys() const { return {key_1, key_2}; }
    bool operator==(const CxmAccountData&) const = default;
};
constexpr auto description(Of<CxmAccountData>) {
    return record("CxmAccountData", field<&CxmAccountData::key_1>(required),
                  field<&CxmAccountData::key_2>(required), field<&CxmAccountData::linked_at>(required));
}

[[nodiscard]] std::string in_capitals(std::string_view key);
// "CXL-ABC234" for the prefix "CXL", in any letter case.
[[nodiscard]] bool is_valid_key_format(std::string_view key, std::string_view prefix);

// The beginning of a foreign text as a line for the log. An error page may repeat what we sent, and the next
// report carries the log away: all that has the form of a key is blotted out, and so are these secrets.
[[nodiscard]] std::string excerpt_for_log(std::string_view text,
                                          const std::vector<std::string>& secrets = {});

}

/*
 * Writes a rejected-keys error as a fixed string and any other through its record description.
 */
#include "account/support_records.h"

template <>
std::string to_json(const account::SupportError& value) {
    if (value.code == account::SupportErrorCode::keys_rejected) return R"({"code":"keys_rejected"})";
    std::string text;
    records::write_json(records::type_of<account::SupportError>, &value, text);
    return text;
}

/*
 * Holds the data that support calls exchange and the error they can end in. Each type pairs with a
 * description that ties its members to their names in JSON. SupportResult and support_failure give
 * the client and the report logic one common way to return a value or a failure.
 */
#pragma once
#include "base/record/json.h"

namespace account {

// The upload does not use the description below: form_of writes the same names by hand, so a
// renamed field must be changed in both places.
struct ProblemReport {
    std::string app_name, app_version;
    std::optional<std::string> os, title, description, email;
};
constexpr auto description(Of<ProblemReport>) {
    using Self = ProblemReport;
    return record("ProblemReport", field<&Self::app_name>("appName"), field<&Self::app_version>("appVersion"),
                  field<&Self::os>(), field<&Self::title>("bugTitle"),
                  field<&Self::description>("bugDescription"), field<&Self::email>());
}

struct LogUploadResponse {
    std::string ticket_id, expires_at;
};
constexpr auto description(Of<LogUploadResponse>) {
    using Self = LogUploadResponse;
    return record("LogUploadResponse", field<&Self::ticket_id>("ticketId", required),
                  field<&Self::expires_at>("expiresAt", required));
}

// Its state and its time are the service's own words.
struct SupportTicket {
    std::string ticket_id;
    std::optional<std::string> title, description;
    std::string status;
    std::optional<std::string> reply, app_name, app_version, os, created_at;
};
constexpr auto description(Of<SupportTicket>) {
    using Self = SupportTicket;
    // Only the ticket id and the status are required, so a ticket without a title or a reply is
    // still read.
    return record("SupportTicket", field<&Self::ticket_id>("ticketId", required), field<&Self::title>(),
                  field<&Self::description>(), field<&Self::status>(required), field<&Self::reply>(),
                  field<&Self::app_name>("appName"), field<&Self::app_version>("appVersion"),
                  field<&Self::os>(), field<&Self::created_at>("createdAt"));
}

enum class SupportErrorCode : std::uint8_t { keys_rejected, throttled, failed };
constexpr auto description(Of<SupportErrorCode>) {
    // The names stand in the order of the enumerators, and a new code has to take the same place
    // in both.
    return enumeration("SupportErrorCode", "keys_rejected", "throttled", "failed");
}

struct SupportError {
    SupportErrorCode code = SupportErrorCode::failed;
    std::string message;  // for the driver, as it stands; rejected keys have none

    bool operator==(const SupportError&) const = default;
};
constexpr auto description(Of<SupportError>) {
    return record("SupportError", field<&SupportError::code>(), field<&SupportError::message>());
}

template <class T>
using SupportResult = tl::expected<T, SupportError>;

// Sets only the message, so the code stays at its default, failed. The result converts to a
// SupportResult of whatever type the caller returns.
[[nodiscard]] inline tl::unexpected<SupportError> support_failure(std::string message) {
    return tl::unexpected(SupportError{.message = std::move(message)});
}

}

// Without the member `message` where there is none.
template <>
std::string to_json(const account::SupportError& value);

#pragma once
#include "telemetry/lmu/garage/garage.h"
#include "telemetry/lmu/rest/answers.h"
#include "telemetry/lmu/rest/client.h"

namespace telemetry::lmu {

// The same error, with the page in its text: "garage/summary timed out"
template <class Record>
[[nodiscard]] Result<Record> ask(const RestClient& client, std::string_view page) {
    return client.get_record<Record>(page).map_error([&](const Error& error) {
        return Error{fmt::format("{} {}", page, error.text), error.code};
    });
}
[[nodiscard]] Result<Json> ask_tree(const RestClient& client, std::string_view page);

// Stores what the garage says about the car of the visit. Fails only when it must be `complete` and one of
// the garage's screens does not answer.
Result<> fetch_garage(const RestClient& client, Garage& garage, const GarageVisit& visit,
                      const GarageSummary& summary, bool complete);

// Once for a car that somebody has begun to drive
void run_garage_fetch(const RestClient& client, Garage& garage, const GarageVisit& visit);

}

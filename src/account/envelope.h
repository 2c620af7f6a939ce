#pragma once
#include "base/record/describe.h"

namespace account {

// How the service wraps its answers to the account and to support.
template <class Data>
struct Envelope {
    bool success = false;
    std::optional<std::string> error;
    std::optional<Data> data;
};
template <class Data>
constexpr auto description(Of<Envelope<Data>>) {
    using Self = Envelope<Data>;
    return record("ApiResponse", field<&Self::success>("success", required), field<&Self::error>("error"),
                  field<&Self::data>("data"));
}

}

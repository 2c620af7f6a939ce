#pragma once
#include "base/record/json_tree.h"

#include <cstdint>
#include <string_view>

namespace telemetry::lmu {

// Why there is no answer, as the code of the error. Its text goes on after the path: "timed out".
enum RestFailure : std::uint8_t { rest_unavailable = 1, rest_timed_out, rest_failed };

// The web interface that the game serves on this machine.
class RestClient {
public:
    explicit RestClient(std::uint16_t port) : port_(port) {}

    // "watch/standings". Waits for it, but not longer than a second and a half.
    [[nodiscard]] Result<Json> get(std::string_view path) const;
    template <class Record>
    [[nodiscard]] Result<Record> get_record(std::string_view path) const {
        auto record = from_json_tree<Record>(TRY(get(path)));
        return record ? std::move(record) : unreadable(record.error().text);
    }

private:
    [[nodiscard]] static tl::unexpected<Error> unreadable(const std::string& reason);
    std::uint16_t port_;
};

}

#pragma once
#include "ai_coach/models/download_error.h"
#include "base/digest.h"

#include <filesystem>
#include <functional>
#include <string>

namespace ai_coach {

struct Download {
    std::string name, filename, url;
    std::uint64_t bytes = 0;       // by the catalogue
    std::uint64_t most_bytes = 0;  // a transfer is stopped beyond
    Digest::Kind digest_kind = Digest::Kind::md5;
    std::string digest;     // with a placeholder, a size within a tenth of `bytes` has to do
    bool replaces = false;  // a file that is there; otherwise that is an error
    std::function<bool()> is_wanted = [] { return true; };  // false: the driver has cancelled it
    // Asked once a second after the line has broken off: whether to wait for it and go on with the rest.
    std::function<bool()> may_line_return = [] { return false; };
};

// The bytes so far, and the length that the server announced, or 0.
using OnReceived = std::function<void(std::uint64_t received, std::uint64_t announced)>;

// The destination never holds a part of the file, nor one that was not verified, and a failure leaves nothing
// behind.
[[nodiscard]] Result<> download_model(const Download& download, const std::filesystem::path& destination,
                                      const OnReceived& on_received);

[[nodiscard]] Result<std::string> file_digest(const std::filesystem::path& file, Digest::Kind kind);
// With all its parents.
[[nodiscard]] Result<> create_folder(const std::filesystem::path& folder);

// Every web address becomes "[url]": that of a redirect may carry a signature.
[[nodiscard]] std::string redact_urls(std::string_view text);

}

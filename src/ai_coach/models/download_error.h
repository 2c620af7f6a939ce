/*
 * Numbers the ways in which getting a model can fail, and builds the two errors about files with a
 * common beginning of their text.
 */
#pragma once
#include "base/result.h"

#include <cstdint>

namespace ai_coach {

// The code of an error of a download, of unpacking or of a check.
enum DownloadError : std::uint8_t {
    // Counting starts at 1, so that 0 is none of these.
    network = 1,
    file_create,
    file_write,
    interrupted,
    already_exists,
    checksum_mismatch,
    cancelled
};

template <class... Args>
[[nodiscard]] tl::unexpected<Error> not_created(fmt::format_string<Args...> detail, Args&&... args) {
    return fail_with(file_create,
                     "Failed to create file: " + fmt::format(detail, std::forward<Args>(args)...));
}
// Also used where reading an archive or a file fails after it was opened.
template <class... Args>
[[nodiscard]] tl::unexpected<Error> not_written(fmt::format_string<Args...> detail, Args&&... args) {
    return fail_with(file_write,
                     "Failed to write to file: " + fmt::format(detail, std::forward<Args>(args)...));
}

}

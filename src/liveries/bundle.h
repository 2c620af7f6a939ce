#pragma once
#include "base/clock.h"
#include "liveries/folders.h"

#include <array>

class Texts;

// A livery travels as a ZIP archive of its folder's files.
namespace liveries {

inline constexpr std::array<std::string_view, 4> required_files{"decals.json", "decals.png", "decals_0.dds",
                                                                "decals_1.dds"};

// Only with the files that belong to a livery: a painter's folder holds much else.
[[nodiscard]] Result<std::string> build_livery_bundle(const Path& folder, const Texts& texts, WallTime now);

// SHA-256 in lower case, with or without "sha256:" in front
[[nodiscard]] bool verify_bundle_checksum(std::string_view bundle, std::string_view expected);

// What a bundle may grow to. It is counted while writing, since an archive may lie about its sizes.
struct UnpackLimits {
    std::uint64_t bytes = 1 << 30;
    std::uint32_t files = 1000;
};
// Makes the folder, and lays all files directly into it, on the disk. After a failure some may lie there.
[[nodiscard]] Result<> unpack_bundle(std::string_view bundle, const Path& folder, UnpackLimits limits = {});

}

#pragma once
#include "base/clock.h"
#include "base/result.h"

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

struct archive;

namespace platform {

struct ZipEntry {
    std::string name;  // as the archive says it: make a path of it only through enclosed_name
    bool is_folder = false;
    std::uint64_t size = 0;  // unpacked, as the archive claims
    bool is_link = false;
};

// Walks an archive from its first entry to its last, holding one block in memory. A link is a plain file
// that holds the name of its target.
//
//     auto zip = TRY(ZipReader::open(path));
//     while (const auto entry = TRY(zip.next())) TRY(zip.read(take));
class ZipReader {
public:
    enum Failure : std::uint8_t { not_opened = 1, damaged };  // the code of an error

    [[nodiscard]] static Result<ZipReader> open(const std::filesystem::path& file);
    [[nodiscard]] static Result<ZipReader> of_bytes(std::string_view bytes);  // they must outlive the reader

    [[nodiscard]] Result<std::optional<ZipEntry>> next();  // none after the last
    // The content of that entry, block by block. An error of `take` ends it, and is the answer.
    [[nodiscard]] Result<> read(const std::function<Result<>(std::string_view)>& take);

private:
    ZipReader();
    [[nodiscard]] tl::unexpected<Error> broken() const;

    std::unique_ptr<archive, int (*)(archive*)> archive_;
    std::optional<std::string> link_target_;
};

// A name from an archive as a path that stays inside the folder that it is joined to. None for one with a
// root or a drive, or that climbs out.
[[nodiscard]] std::optional<std::filesystem::path> enclosed_name(std::string_view name);

// Makes an archive in memory, deflating each file piece by piece.
class ZipWriter {
public:
    explicit ZipWriter(WallTime modified);  // the time of all its files
    ZipWriter(const ZipWriter&) = delete;
    ZipWriter& operator=(const ZipWriter&) = delete;

    [[nodiscard]] Result<> begin(const std::string& name, std::uint64_t size_at_most);
    [[nodiscard]] Result<> write(std::string_view piece);
    [[nodiscard]] Result<std::string> finish();

private:
    WallTime modified_;
    std::string bytes_;
    std::unique_ptr<archive, int (*)(archive*)> archive_;
};

struct ZipFile {
    std::string name;
    std::string_view content;
};
// The bytes of an archive that holds these, deflated.
[[nodiscard]] Result<std::string> make_zip(std::span<const ZipFile> files);

}

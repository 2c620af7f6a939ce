#pragma once
#include "base/result.h"
#include "platform/file_handle.h"

#include <filesystem>
#include <string_view>

namespace platform {

// A file that gets its real name only when it is whole. Until then it goes with the handle. Errors are the
// system's words.
class TemporaryFile {
public:
    static constexpr std::filesystem::perms usual_rights{0666};  // less what the user's umask takes

    // ".tmp" and six characters, in the folder of `destination`, which must exist.
    [[nodiscard]] static Result<TemporaryFile> beside(const std::filesystem::path& destination,
                                                      std::filesystem::perms rights = usual_rights);
    [[nodiscard]] static Result<TemporaryFile> named(const std::filesystem::path& path);  // an old one goes

    TemporaryFile(TemporaryFile&& other) noexcept;
    TemporaryFile& operator=(TemporaryFile&&) = delete;
    ~TemporaryFile();

    void take_rights_of(const std::filesystem::path& file) const;  // if there is one
    [[nodiscard]] Result<> write(std::string_view bytes);
    [[nodiscard]] Result<> flush() const;  // to the disk
    [[nodiscard]] Result<> rename_to(const std::filesystem::path& destination);

private:
    static constexpr int name_is_taken = 1;  // the code of an error
    // Always a new file, so that no link that somebody laid there is followed.
    [[nodiscard]] static Result<FileHandle> create(const std::filesystem::path& path,
                                                   std::filesystem::perms rights);

    TemporaryFile(std::filesystem::path path, FileHandle file)
        : path_(std::move(path)), file_(std::move(file)) {}

    std::filesystem::path path_;  // empty once it is no longer ours
    FileHandle file_;
    std::size_t size_ = 0;
};

// Those that an ended program left there. Only for a folder in which nobody is writing one.
void remove_temporary_files(const std::filesystem::path& folder);

}

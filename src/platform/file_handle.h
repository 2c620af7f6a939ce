#pragma once
#include "base/result.h"

#include <cstddef>
#include <span>
#include <utility>

namespace platform {

// An open file, closed with its owner.
class FileHandle {
public:
    FileHandle() = default;
    explicit FileHandle(int file) : file_(file) {}  // below 0: none
    FileHandle(FileHandle&& other) noexcept : file_(std::exchange(other.file_, -1)) {}
    FileHandle& operator=(FileHandle other) noexcept {
        std::swap(file_, other.file_);
        return *this;
    }
    ~FileHandle();

    explicit operator bool() const { return file_ >= 0; }
    [[nodiscard]] int get() const { return file_; }
    Result<> write_at(std::size_t at, std::span<const std::byte> bytes) const;

private:
    int file_ = -1;
};

struct Pipe {
    FileHandle read, write;
};
[[nodiscard]] Result<Pipe> make_pipe();

}

#pragma once
#include "base/result.h"

#include <cstddef>
#include <span>
#include <string>
#include <string_view>

namespace platform {

// A named block of memory that another program publishes, read by copying: a publisher that cuts or removes
// its block while we look can do no harm. Only blocks of the same user are read. `Local\name` and `name` are
// the same.
class SharedBlock {
public:
    explicit SharedBlock(std::string_view name, const std::string& folder = "/dev/shm");
    SharedBlock(SharedBlock&& other) noexcept;
    SharedBlock& operator=(SharedBlock&& other) noexcept;
    ~SharedBlock();

    // Fills `into` with the block's bytes from there on. What the block lacks reads as zero up to the end of
    // its last memory page. False: there is no such block, or it is smaller than that. A publisher that comes
    // back is found again.
    bool copy(std::span<std::byte> into, std::size_t from = 0);
    // In whole memory pages; 0 when there is no such block.
    [[nodiscard]] std::size_t size();

private:
    bool open();
    std::string path_;
    int file_ = -1;
};

// A named block of memory that this program publishes. Only the same user can read it. It stays when the
// program ends: a game may still look at it.
class PublishedBlock {
public:
    PublishedBlock(std::string_view name, std::size_t size, const std::string& folder = "/dev/shm");
    ~PublishedBlock();
    PublishedBlock(const PublishedBlock&) = delete;
    PublishedBlock& operator=(const PublishedBlock&) = delete;

    // Makes the block. One that is there already is taken over with what it holds.
    Result<> open();
    [[nodiscard]] bool is_open() const { return file_ >= 0; }
    // Readers see what is written first, first.
    Result<> write(std::span<const std::byte> bytes, std::size_t at = 0) const;

private:
    std::string path_;
    std::size_t size_;
    int file_ = -1;
};

// There, and some running program holds it: a block outlives the crash of its publisher.
[[nodiscard]] bool shared_block_in_use(std::string_view name, const std::string& folder = "/dev/shm");

}

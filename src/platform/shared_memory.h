#pragma once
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
    explicit SharedBlock(std::string_view name, std::string folder = "/dev/shm");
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

// There, and some running program holds it: a block outlives the crash of its publisher.
[[nodiscard]] bool shared_block_in_use(std::string_view name, const std::string& folder = "/dev/shm");

}

#pragma once
#include "base/result.h"
#include "platform/file_handle.h"

#include <cstddef>
#include <memory>
#include <span>
#include <string>
#include <string_view>

namespace platform {

class GameBlocks;

// Where named blocks are looked for: in the games that run under Wine, then where this system's own programs
// publish theirs. `folder` is for tests, which keep theirs apart.
struct BlockSource {
    BlockSource(std::string in_folder = {}, std::shared_ptr<const GameBlocks> in_games = {})
        : folder(std::move(in_folder)), games(std::move(in_games)) {}

    std::string folder;
    std::shared_ptr<const GameBlocks> games;
};

// A named block of memory that another program publishes, read by copying: a publisher that cuts or removes
// its block while we look can do no harm. Only blocks of the same user are read. `Local\name` and `name` are
// the same.
class SharedBlock {
public:
    SharedBlock(std::string_view name, const BlockSource& source);

    // Fills `into` with the block's bytes from there on. What the block lacks reads as zero up to the end of
    // its last memory page. False: there is no such block, or it is smaller than that. A publisher that comes
    // back is found again.
    bool copy(std::span<std::byte> into, std::size_t from = 0);
    // In whole memory pages; 0 when there is no such block.
    [[nodiscard]] std::size_t size();

private:
    std::shared_ptr<const FileHandle> open();
    std::string name_, path_;
    std::shared_ptr<const GameBlocks> games_;
    std::shared_ptr<const FileHandle> in_folder_;
};

// A named block of memory that this program publishes. Only the same user can read it. It stays when the
// program ends: a game may still look at it.
class PublishedBlock {
public:
    PublishedBlock(std::string_view name, std::size_t size, const std::string& folder = {});

    // Makes the block. One that is there already is taken over with what it holds.
    Result<> open();
    [[nodiscard]] bool is_open() const { return static_cast<bool>(file_); }
    // Readers see what is written first, first.
    Result<> write(std::span<const std::byte> bytes, std::size_t at = 0) const;

private:
    std::string path_;
    std::size_t size_;
    FileHandle file_;
    std::shared_ptr<std::byte> bytes_;  // on Windows, which writes through them
};

// There, and some running program holds it: a block outlives the crash of its publisher.
[[nodiscard]] bool shared_block_in_use(std::string_view name, const BlockSource& source);

}

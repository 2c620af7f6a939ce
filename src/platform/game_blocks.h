#pragma once
#include "base/guarded.h"
#include "names/games.h"
#include "platform/file_handle.h"

#include <map>
#include <string>
#include <vector>

namespace platform {

using BlockFile = std::shared_ptr<const FileHandle>;
using BlockFiles = std::map<std::string, BlockFile, std::less<>>;  // by name, without "Local\"

// A named block of ours inside a game's prefix. It may be written at any time: a game that starts later gets
// what was written before.
class GuestBlock {
public:
    // The first `header_size` bytes tell a reader what the others hold, and that there is nothing while they
    // are zero.
    GuestBlock(names::GameKind for_game, std::string_view block_name, std::size_t block_size,
               std::size_t header_size);

    // Readers see what is written first, first.
    Result<> write(std::span<const std::byte> bytes, std::size_t at);
    // Fills the file, and writes to it for as long as the caller keeps it.
    Result<> show_in(const BlockFile& file);

    const names::GameKind game;
    const std::string name;
    const std::size_t size;

private:
    struct State {
        std::vector<std::byte> content;
        std::vector<std::weak_ptr<const FileHandle>> files;
    };
    std::size_t header_size_;
    Guarded<State> state_;
};

// Where the watcher of the games and the rest of the program meet. Nobody who asks here waits for a bridge.
class GameBlocks {
public:
    // Null: no running game has such a block. Of two games with the same names, the one found first answers.
    [[nodiscard]] BlockFile find(std::string_view name) const;
    void set(std::vector<BlockFiles> of_each_game) { files_.set(std::move(of_each_game)); }

    void add_guest(std::shared_ptr<GuestBlock> block) { guests_.lock()->push_back(std::move(block)); }
    [[nodiscard]] std::vector<std::shared_ptr<GuestBlock>> guests() { return *guests_.lock(); }

private:
    Snapshot<std::vector<BlockFiles>> files_;
    Guarded<std::vector<std::shared_ptr<GuestBlock>>> guests_;
};

}

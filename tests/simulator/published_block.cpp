#include "published_block.h"

#include <stdexcept>

namespace simulator {

// A game that starts makes a new block, whatever the last one has left. On Linux that is a file; on Windows
// it has none, and ends with its last holder.
PublishedBlock::PublishedBlock(const std::string& folder, const std::string& name, std::size_t size)
    : WrittenFields({}),
      path_(std::filesystem::path(folder.empty() ? "/dev/shm" : folder) / name),
      next_(size),
      block_(name, size, folder) {
    bytes_ = next_;
    if (!folder.empty()) std::filesystem::create_directories(folder);
    std::filesystem::remove(path_);
    check(block_.open());
}

PublishedBlock::~PublishedBlock() {
    std::error_code ignored;
    std::filesystem::remove(path_, ignored);
}

void PublishedBlock::check(const Result<>& done) {
    if (!done) throw std::runtime_error(done.error().text);
}

}

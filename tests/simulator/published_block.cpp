#include "published_block.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <system_error>

namespace simulator {

PublishedBlock::PublishedBlock(const std::string& folder, const std::string& name, std::size_t size)
    : WrittenFields({}), path_(std::filesystem::path(folder) / name), next_(size) {
    bytes_ = next_;
    const auto check = [&](bool done) {
        if (!done) throw std::system_error(errno, std::generic_category(), path_);
    };
    std::filesystem::create_directories(folder);
    std::filesystem::remove(path_);
    const int file = ::open(path_.c_str(), O_CREAT | O_EXCL | O_RDWR | O_CLOEXEC, 0600);
    check(file >= 0);
    check(ftruncate(file, static_cast<off_t>(size)) == 0);
    void* memory = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
    check(memory != MAP_FAILED);
    ::close(file);
    mapped_ = static_cast<std::byte*>(memory);
}

PublishedBlock::~PublishedBlock() {
    munmap(mapped_, next_.size());
    std::error_code ignored;
    std::filesystem::remove(path_, ignored);
}

void PublishedBlock::publish() { std::ranges::copy(next_, mapped_); }

}

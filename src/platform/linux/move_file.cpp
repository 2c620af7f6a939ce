#include "platform/move_file.h"

namespace platform {

void move_file(const std::filesystem::path& from, const std::filesystem::path& to, std::error_code& error) {
    std::filesystem::rename(from, to, error);
}

}

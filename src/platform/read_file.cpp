#include "platform/read_file.h"

namespace platform {

Result<std::string> read_file(const std::filesystem::path& path) {
    std::string content;
    const auto read = read_in_blocks(path, [&](std::string_view block) { content += block; });
    if (!read) return fail("{}", read.error().text);
    return content;
}

}

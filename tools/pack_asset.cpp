// pack_asset OUT IN   packs a text, or all texts of a folder as one table by their names without the ending.
#include "base/packed_assets.h"

#include <filesystem>
#include <fstream>
#include <iterator>

namespace fs = std::filesystem;

static std::string content_of(const fs::path& file) {
    std::ifstream stream(file, std::ios::binary);
    return {std::istreambuf_iterator<char>(stream), {}};
}

static std::string packed_folder(const fs::path& folder) {
    StringTable texts;
    for (const auto& entry : fs::recursive_directory_iterator(folder))
        if (entry.is_regular_file())
            texts[entry.path().lexically_relative(folder).replace_extension()] = content_of(entry.path());
    return pack_asset(texts);
}

int main(int, char* arguments[]) {
    const fs::path out = arguments[1], in = arguments[2];
    fs::create_directories(out.parent_path());
    std::ofstream file(out, std::ios::binary);
    file << (is_directory(in) ? packed_folder(in) : pack_asset(content_of(in)));
    return file.flush() ? 0 : 1;
}

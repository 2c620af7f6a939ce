// A Windows program to run under Wine, under the name of a real game's.
//     game.exe publish FOLDER   publishes each file that the stand-in writes there as a named block
//     game.exe servers          prints the list of LAN servers as the hook would find it, a name a line
#include <windows.h>

#include <cstdio>
#include <cstring>
#include <map>
#include <string>

namespace {

class Mapping {
public:
    Mapping(HANDLE handle, DWORD access)
        : handle_(handle), view_(static_cast<char*>(MapViewOfFile(handle, access, 0, 0, 0))) {}
    ~Mapping() {
        UnmapViewOfFile(view_);
        CloseHandle(handle_);
    }
    Mapping(const Mapping&) = delete;
    Mapping& operator=(const Mapping&) = delete;

    [[nodiscard]] char* bytes() const { return view_; }

private:
    HANDLE handle_;
    char* view_;
};

HANDLE mapping_of_file(const std::string& path) {
    constexpr DWORD shared = FILE_SHARE_READ | FILE_SHARE_WRITE | FILE_SHARE_DELETE;
    HANDLE file = CreateFileA(path.c_str(), GENERIC_READ, shared, nullptr, OPEN_EXISTING, 0, nullptr);
    HANDLE mapping = CreateFileMappingA(file, nullptr, PAGE_READONLY, 0, 0, nullptr);
    CloseHandle(file);
    return mapping;
}

struct Block {
    Block(const std::string& folder, const std::string& name, DWORD bytes)
        : size(bytes),
          file(mapping_of_file(folder + "/" + name), FILE_MAP_READ),
          named(CreateFileMappingA(INVALID_HANDLE_VALUE, nullptr, PAGE_READWRITE, 0, size,
                                   ("Local\\" + name).c_str()),
                FILE_MAP_WRITE) {}

    DWORD size;
    Mapping file, named;
};

std::map<std::string, DWORD> sizes_in(const std::string& folder) {
    std::map<std::string, DWORD> sizes;
    WIN32_FIND_DATAA found;
    HANDLE search = FindFirstFileA((folder + "/*").c_str(), &found);
    if (search == INVALID_HANDLE_VALUE) return sizes;
    do
        if (found.nFileSizeLow > 0 && !(found.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY))
            sizes[found.cFileName] = found.nFileSizeLow;
    while (FindNextFileA(search, &found));
    FindClose(search);
    return sizes;
}

// Blocks come, go and change their size with the files.
[[noreturn]] void publish(const std::string& folder) {
    std::map<std::string, Block> blocks;
    for (bool is_first = true;; is_first = false) {
        const auto sizes = sizes_in(folder);
        std::erase_if(blocks, [&](const auto& block) {
            return !sizes.contains(block.first) || sizes.at(block.first) != block.second.size;
        });
        for (const auto& [name, size] : sizes) blocks.try_emplace(name, folder, name, size);
        if (is_first) std::puts("running"), std::fflush(stdout);
        for (int round = 0; round < 50; ++round, Sleep(3))
            for (const auto& [name, block] : blocks) {
                const char* from = block.file.bytes();
                char* to = block.named.bytes();
                if (from && to && std::memcmp(to, from, block.size) != 0) std::memcpy(to, from, block.size);
            }
    }
}

int print_servers() {
    const Mapping list(OpenFileMappingA(FILE_MAP_READ, FALSE, "Local\\CorvexLumoraServers"), FILE_MAP_READ);
    if (!list.bytes() || std::memcmp(list.bytes(), "SLXC", 4) != 0) return 1;
    constexpr int count_at = 8, header = 16, slot = 1040;
    for (int i = 0; i < list.bytes()[count_at]; ++i) std::puts(list.bytes() + header + i * slot);
    return 0;
}

}

int main(int count, char** words) {
    if (count == 3 && words[1] == std::string("publish")) publish(words[2]);
    return count == 2 && words[1] == std::string("servers") ? print_servers() : 2;
}

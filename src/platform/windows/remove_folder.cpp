#include "platform/remove_folder.h"

#include "platform/windows/win32.h"

#include <string_view>

namespace platform {
namespace {

// Of no use for "." and "..", and needed for a path of more than 260 letters where the user has not allowed
// those.
std::wstring unlimited(const std::filesystem::path& path) {
    constexpr std::wstring_view mark = L"\\\\?\\", network = L"\\\\";
    std::wstring whole = std::filesystem::absolute(path).lexically_normal().make_preferred().wstring();
    while (whole.size() > 3 && whole.back() == L'\\') whole.pop_back();
    if (whole.starts_with(mark)) return whole;
    if (whole.starts_with(network)) return std::wstring(mark) + L"UNC\\" + whole.substr(network.size());
    return std::wstring(mark) + whole;
}

bool remove_entry(const std::wstring& path, DWORD attributes) {
    if (attributes & FILE_ATTRIBUTE_READONLY)
        SetFileAttributesW(path.c_str(), attributes & ~FILE_ATTRIBUTE_READONLY);
    return attributes & FILE_ATTRIBUTE_DIRECTORY ? RemoveDirectoryW(path.c_str()) : DeleteFileW(path.c_str());
}

bool remove_tree(const std::wstring& path, DWORD attributes) {
    const bool is_own_folder =
        (attributes & FILE_ATTRIBUTE_DIRECTORY) && !(attributes & FILE_ATTRIBUTE_REPARSE_POINT);
    if (!is_own_folder) return remove_entry(path, attributes);
    WIN32_FIND_DATAW entry;
    const HANDLE search = FindFirstFileW((path + L"\\*").c_str(), &entry);
    if (search == INVALID_HANDLE_VALUE) return false;
    DWORD reason = 0;
    do {
        const std::wstring_view name = entry.cFileName;
        if (name != L"." && name != L".."
            && !remove_tree(path + L"\\" + entry.cFileName, entry.dwFileAttributes))
            reason = GetLastError();
    } while (reason == 0 && FindNextFileW(search, &entry));
    FindClose(search);
    if (reason == 0) return remove_entry(path, attributes);
    SetLastError(reason);
    return false;
}

}

void remove_folder(const std::filesystem::path& folder, std::error_code& error) {
    error.clear();
    const std::wstring path = unlimited(folder);
    const DWORD attributes = GetFileAttributesW(path.c_str());
    if (attributes != INVALID_FILE_ATTRIBUTES && remove_tree(path, attributes)) return;
    const DWORD reason = GetLastError();
    if (reason != ERROR_FILE_NOT_FOUND && reason != ERROR_PATH_NOT_FOUND)
        error.assign(static_cast<int>(reason), std::system_category());
}

}

#include "platform/remove_folder.h"

#include "platform/windows/win32.h"

#include <string_view>

namespace platform {
namespace {

// Of no use for "." and "..", and needed for a path of more than 260 letters where the user has not allowed
// those. std::filesystem::absolute would take \\server\share for a folder of this computer.
std::wstring unlimited(const std::filesystem::path& path) {
    constexpr std::wstring_view mark = L"\\\\?\\", network = L"\\\\";
    std::wstring whole(32'768, L'\0');
    whole.resize(GetFullPathNameW(path.c_str(), static_cast<DWORD>(whole.size()), whole.data(), nullptr));
    while (whole.size() > 3 && whole.back() == L'\\') whole.pop_back();
    if (whole.starts_with(mark)) return whole;
    if (whole.starts_with(network)) return std::wstring(mark) + L"UNC\\" + whole.substr(network.size());
    return std::wstring(mark) + whole;
}

bool remove_entry(const std::wstring& path, DWORD attributes) {
    if (attributes & FILE_ATTRIBUTE_READONLY)
        SetFileAttributesW(path.c_str(), attributes & ~FILE_ATTRIBUTE_READONLY);
    const bool is_folder = attributes & FILE_ATTRIBUTE_DIRECTORY;
    return succeeds_soon(
        [&] { return (is_folder ? RemoveDirectoryW(path.c_str()) : DeleteFileW(path.c_str())) != 0; });
}

// Every folder in OneDrive is a reparse point as well, and holds its files itself.
bool leads_elsewhere(const WIN32_FIND_DATAW& entry) {
    return (entry.dwFileAttributes & FILE_ATTRIBUTE_REPARSE_POINT)
           && IsReparseTagNameSurrogate(entry.dwReserved0);
}

bool remove_tree(const std::wstring& path, const WIN32_FIND_DATAW& found) {
    const DWORD attributes = found.dwFileAttributes;
    if (!(attributes & FILE_ATTRIBUTE_DIRECTORY) || leads_elsewhere(found))
        return remove_entry(path, attributes);
    WIN32_FIND_DATAW entry;
    const HANDLE search = FindFirstFileW((path + L"\\*").c_str(), &entry);
    if (search == INVALID_HANDLE_VALUE) return false;
    DWORD reason = 0;
    do {
        const std::wstring_view name = entry.cFileName;
        if (name != L"." && name != L".." && !remove_tree(path + L"\\" + entry.cFileName, entry))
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
    WIN32_FIND_DATAW found;
    const HANDLE search = FindFirstFileW(path.c_str(), &found);
    if (search != INVALID_HANDLE_VALUE) FindClose(search);
    if (search != INVALID_HANDLE_VALUE && remove_tree(path, found)) return;
    const DWORD reason = GetLastError();
    if (reason != ERROR_FILE_NOT_FOUND && reason != ERROR_PATH_NOT_FOUND)
        error.assign(static_cast<int>(reason), std::system_category());
}

}

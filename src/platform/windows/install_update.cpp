#include "platform/install_update.h"

#include "platform/environment.h"
#include "platform/read_file.h"
#include "platform/remove_folder.h"
#include "platform/windows/registry.h"
#include "platform/windows/waiting_installer.h"
#include "platform/windows/win32.h"

#include <array>
#include <fstream>

namespace platform {

namespace fs = std::filesystem;

constinit const std::string_view update_package = "windows";

// The installer notes the program there, and an update goes to the same folder.
bool can_update(const fs::path& folder) {
    const auto installed =
        registered_text(LR"(Software\Microsoft\Windows\CurrentVersion\App Paths\corvex_lumora.exe)", nullptr);
    std::error_code error;
    return installed && fs::equivalent(fs::path(*installed).parent_path(), folder, error);
}

FileHandle& waiting_installer() {
    static FileHandle installer;
    return installer;
}

Result<> install_update(std::string_view package, const fs::path&) {
    waiting_installer() = {};
    std::error_code error;
    const fs::path folder = fs::temp_directory_path(error) / "Corvex Lumora update";
    if (!error) remove_folder(folder, error);  // of one that was never installed
    if (!error && !fs::create_directory(folder, error) && !error)
        error = std::make_error_code(std::errc::file_exists);
    if (error) return fail("{}: {}", folder.string(), error.message());
    const fs::path installer = folder / "installer.msi";
    std::ofstream file(installer, std::ios::binary);
    file.write(package.data(), std::ssize(package));
    file.close();
    if (!file) return last_failure();
    FileHandle held;
    const auto hold = [&] {
        held = FileHandle(number_of(CreateFileW(installer.c_str(), GENERIC_READ, FILE_SHARE_READ, nullptr,
                                                OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, nullptr)));
        return static_cast<bool>(held);
    };
    if (!succeeds_soon(hold)) return last_failure();
    if (TRY(read_file(installer)) != package)  // what was signed is what will run, as an administrator
        return fail("{} was changed by another program", installer.string());
    waiting_installer() = std::move(held);
    set_environment("CORVEX_UPDATE", installer.string());  // see restart.cpp
    return {};
}

std::optional<std::string> failed_update() {
    std::array<wchar_t, 16> text{};
    GetEnvironmentVariableW(L"CORVEX_UPDATE_RESULT", text.data(), text.size());
    const auto code = static_cast<unsigned long>(_wtoi(text.data()));
    if (code == ERROR_SUCCESS || code == ERROR_SUCCESS_REBOOT_REQUIRED) return std::nullopt;
    return system_words(code);
}

}

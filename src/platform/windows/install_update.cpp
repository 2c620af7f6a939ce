#include "platform/install_update.h"

#include "platform/environment.h"
#include "platform/windows/registry.h"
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

Result<> install_update(std::string_view package, const fs::path&) {
    std::error_code error;
    const fs::path folder = fs::temp_directory_path(error) / "Corvex Lumora update";
    if (!error) fs::remove_all(folder, error);  // of one that was never installed
    if (!error) fs::create_directories(folder, error);
    if (error) return fail("{}: {}", folder.string(), error.message());
    const fs::path installer = folder / "installer.msi";
    std::ofstream file(installer, std::ios::binary);
    file.write(package.data(), std::ssize(package));
    file.close();
    if (!file) return last_failure();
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

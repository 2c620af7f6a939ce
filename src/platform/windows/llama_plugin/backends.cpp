#include "platform/llama_plugin/backends.h"

#include <windows.h>

namespace platform {

Backends find_backends() {
    std::wstring program(32'768, L'\0');
    program.resize(GetModuleFileNameW(nullptr, program.data(), static_cast<DWORD>(program.size())));
    const auto folder = std::filesystem::path(program).parent_path();
    return {folder, folder / "llama-gpu-backend.dll"};
}

}

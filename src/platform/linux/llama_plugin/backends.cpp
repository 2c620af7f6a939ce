#include "platform/llama_plugin/backends.h"

#include <dlfcn.h>
#include <llama.h>

namespace platform {

Backends find_backends() {
    Dl_info engine{};
    dladdr(reinterpret_cast<void*>(&llama_backend_init), &engine);
    const auto folder = std::filesystem::path(engine.dli_fname).parent_path();
    return {folder, folder / "libllama-gpu-backend.so"};
}

// They have the priority of the thread that starts them.
std::shared_ptr<ggml_threadpool> lower_threads(llama_context&, int) { return nullptr; }

}

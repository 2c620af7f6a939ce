#include "platform/llama_plugin/backends.h"

#include <ggml-cpu.h>
#include <llama.h>
#include <windows.h>

#include <thread>

namespace platform {
namespace {

// The part for the processor is loaded late, so its functions are asked for by name.
template <class Function>
Function* of_processor(const char* name) {
    ggml_backend_reg_t processor =
        ggml_backend_dev_backend_reg(ggml_backend_dev_by_type(GGML_BACKEND_DEVICE_TYPE_CPU));
    return reinterpret_cast<Function*>(ggml_backend_reg_get_proc_address(processor, name));
}

}

Backends find_backends() {
    std::wstring program(32'768, L'\0');
    program.resize(GetModuleFileNameW(nullptr, program.data(), static_cast<DWORD>(program.size())));
    const auto folder = std::filesystem::path(program).parent_path();
    return {folder, folder / "llama-gpu-backend.dll"};
}

// A new thread begins at the usual priority here, and spins while it waits for the others.
std::shared_ptr<ggml_threadpool> lower_threads(llama_context& context, int threads) {
    ggml_threadpool_params wanted = ggml_threadpool_params_default(threads);
    wanted.prio = GGML_SCHED_PRIO_LOW;
    ggml_threadpool* made = nullptr;
    // On a thread that ends: who makes them is lowered as well, for good.
    std::thread([&] {
        made = of_processor<decltype(ggml_threadpool_new)>("ggml_threadpool_new")(&wanted);
    }).join();
    llama_attach_threadpool(&context, made, nullptr);
    return {made, of_processor<decltype(ggml_threadpool_free)>("ggml_threadpool_free")};
}

}

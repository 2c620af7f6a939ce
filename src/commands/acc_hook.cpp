#include "base/threads.h"
#include "commands/all.h"
#include "lan_servers/acc_hook/installer.h"

namespace commands {
namespace {

Result<bool> is_acc_running(const lan_servers::AccHook& hook) {
    bool runs = false;
    const auto thrown = contain_failure("acc-process-check", [&] { runs = hook.is_acc_running(); });
    if (thrown) return fail("ACC process check failed: {}", *thrown);
    return runs;
}

}

void add_acc_hook(Commands& commands, lan_servers::AccHook& hook) {
    commands.add(In::pool, "get_acc_hook_status", [&] { return hook.status(); });
    commands.add(In::pool, "install_acc_hook", [&] {
        return hook.install().map([](const std::filesystem::path& installed) { return installed.string(); });
    });
    commands.add(In::pool, "uninstall_acc_hook", [&] { return hook.uninstall(); });
    commands.add(In::pool, "is_acc_running", [&] { return is_acc_running(hook); });
}

}

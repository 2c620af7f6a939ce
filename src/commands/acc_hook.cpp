/*
 * Registers the commands that install, remove and check the ACC hook; all of them run in the pool
 * and pass the work on to AccHook.
 */
#include "base/threads.h"
#include "commands/all.h"
#include "lan_servers/acc_hook/installer.h"

namespace commands {
namespace {

using lan_servers::AccHook;

Result<bool> is_acc_running(const AccHook& hook) {
    bool runs = false;
    // contain() gives back what was thrown, if anything, so an exception in the check becomes a
    // failed result and `runs` is returned only after a check that went through.
    const auto thrown = contain("acc-process-check", [&] { runs = hook.is_acc_running(); });
    if (thrown) return fail("ACC process check failed: {}", *thrown);
    return runs;
}

}

void add_acc_hook(Commands& commands) {
    commands.add(In::pool, "get_acc_hook_status", [](AccHook& hook) { return hook.status(); });
    commands.add(In::pool, "is_acc_hook_shipped", [](const AccHook& hook) { return hook.find_shipped(); });
    commands.add(In::pool, "install_acc_hook", [](AccHook& hook) {
        return hook.install().map([](const std::filesystem::path& installed) { return installed.string(); });
    });
    commands.add(In::pool, "uninstall_acc_hook", [](AccHook& hook) { return hook.uninstall(); });
    commands.add(In::pool, "is_acc_running", is_acc_running);
}

}

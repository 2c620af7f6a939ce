/*
 * Registers the commands for the linked account and for support. The handlers hold no state: they
 * name the objects they need as parameters and pass the call on to them. Those that just hand out
 * a value run in order, while verifying, fetching, clearing, uploading and listing go to the pool.
 */
#include "account/link.h"
#include "account/support_report.h"
#include "base/texts.h"
#include "commands/all.h"

namespace commands {
namespace {

using account::AccountLink;
using account::LinkedAccount;
using account::Support;

// The two keys as they come from the page, which need not be those of the linked account.
struct TypedKeys {
    std::string key1, key2;
};
constexpr auto description(Of<TypedKeys>) {
    return record("TypedKeys", field<&TypedKeys::key1>(), field<&TypedKeys::key2>());
}

void add_link(Commands& commands) {
    commands.add(In::order, "is_cxm_linked", [](const LinkedAccount& linked) { return linked.is_linked(); });
    // The liveries' commands take the keys as arguments. No overlay has a use for them.
    commands.add_with_secret(In::order, "get_cxm_account",
                             [](const LinkedAccount& linked) { return linked.current_account(); });
    commands.add(In::order, "get_cxm_profile_url",
                 [](const account::Service& service) { return service.address_of("/profile"); });
    commands.add<TypedKeys>(In::pool, "verify_cxm_keys",
                            [](const TypedKeys& typed, const AccountLink& link, const Texts& texts) {
                                // The keys are passed by position, so `key1` has to stay in front
                                // of `key2`.
                                return link.verify_cxm_keys({typed.key1, typed.key2}, texts);
                            });
    commands.add(In::pool, "get_driver_info",
                 [](const AccountLink& link, const Texts& texts) { return link.get_driver_info(texts); });
    commands.add(In::pool, "clear_cxm_account", [](LinkedAccount& linked) { linked.clear_account(); });
}

void add_support(Commands& commands) {
    commands.add<account::ProblemReport>(
        In::pool, "upload_log_bundle",
        [](const account::ProblemReport& report, Support& support, const Texts& texts) {
            return support.upload_log_bundle(report, texts);
        });
    commands.add(In::pool, "list_support_tickets",
                 [](Support& support) { return support.list_support_tickets(); });
    // The path is put together from the data folder without a look at the disk; the folder need
    // not exist yet.
    commands.add(In::order, "get_log_folder",
                 [](const Support& support) { return (support.data_folder / "logs").string(); });
}

}

void add_account(Commands& commands) {
    add_link(commands);
    add_support(commands);
}

}

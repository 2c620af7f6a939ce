/*
 * Lends the service and the linked account to the link and the support reports, then offers all
 * four to the command modules.
 */
#include "app/subsystems/account.h"

#include "app/app_context.h"
#include "app/build_settings.h"

#include <cstdlib>

namespace app {
namespace {

std::string_view service_address() {
    const char* chosen = std::getenv("CORVEX_SERVICE");
    // Only an unset variable falls back to the built-in address; one that is set but empty is
    // used.
    return chosen ? chosen : build_settings::service_address;
}

}

Account::Account(AppState& state, const platform::Keyring& keyring)
    : service(service_address()),
      linked(state.folders.data, keyring.beside(platform::desktop_keyring("Corvex Durevarudu account"))),
      link{service, linked, state.clock, std::string(product_version)},
      support{service, linked, state.clock, state.edition, state.folders.data} {
    state.progress.reached("CXM account module initialized");
    state.modules.offer(service, linked, link, support);
}

}

#include "shell/operations/operations.h"

namespace shell {
namespace {

struct EventName {
    std::string event;
};
constexpr auto description(Of<EventName>) { return record("EventName", field<&EventName::event>(required)); }
struct Emission {
    std::string event;
    JsonText payload;
};
constexpr auto description(Of<Emission>) {
    return record("Emission", field<&Emission::event>(required), field<&Emission::payload>());
}
struct AddressedEmission {
    std::string window, event;
    JsonText payload;
};
constexpr auto description(Of<AddressedEmission>) {
    return record("AddressedEmission", field<&AddressedEmission::window>(required),
                  field<&AddressedEmission::event>(required), field<&AddressedEmission::payload>());
}

Result<std::string> listen(const OperationCall& call) {
    call.window.page().listen(TRY(from_json<EventName>(call.arguments)).event);
    return "null";
}

Result<std::string> unlisten(const OperationCall& call) {
    call.window.page().unlisten(TRY(from_json<EventName>(call.arguments)).event);
    return "null";
}

Result<std::string> emit(const OperationCall& call) {
    const Emission emission = TRY(from_json<Emission>(call.arguments));
    call.shell.emit({emission.event}, emission.payload.text);
    return "null";
}

Result<std::string> emit_to(const OperationCall& call) {
    const AddressedEmission emission = TRY(from_json<AddressedEmission>(call.arguments));
    call.shell.emit({emission.event}, emission.payload.text, emission.window);
    return "null";
}

}

std::span<const Operation> event_operations() {
    static constexpr Operation operations[] = {
        {"events.listen", listen},   {"events.unlisten", unlisten}, {"events.emit", emit},
        {"events.emit_to", emit_to}, {"app.listen", listen},        {"app.unlisten", unlisten},
    };
    return operations;
}

}

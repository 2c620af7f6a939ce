#include "shell/updater.h"

#include "shell/operations/operations.h"

namespace shell {
namespace {

using Answer = Result<std::string>;

Answer done(const Result<>& result) {
    TRY(result);
    return "null";
}

}

std::span<const UpdateOperation> update_operations() {
    static constexpr UpdateOperation operations[] = {
        {"updater.check", [](Updater& updater) -> Answer { return to_json(TRY(updater.check())); }},
        {"updater.download", [](Updater& updater) { return done(updater.download()); }},
        {"updater.install", [](Updater& updater) { return done(updater.install()); }},
        {"updater.download_and_install",
         [](Updater& updater) {
             return done(updater.download().and_then([&] { return updater.install(); }));
         }},
    };
    return operations;
}

}

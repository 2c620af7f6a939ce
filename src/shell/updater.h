#pragma once
#include "base/record/describe.h"
#include "base/result.h"

#include <cstddef>
#include <filesystem>
#include <functional>
#include <map>
#include <optional>
#include <string>

namespace shell {

// Where the maker publishes new versions, and how they are known to be the maker's. Empty: there are none.
struct UpdateSource {
    std::string manifest;          // the address of an UpdateManifest
    std::string public_key;        // see base/signature.h
    std::string package, version;  // of the program that runs: "corvex-lumora", "1.7.0"
    std::filesystem::path folder;  // where its files lie
};

// What the maker publishes; tools/make_update writes it. Each system has a package of its own.
struct UpdatePackage {
    std::string address, signature;
};
constexpr auto description(Of<UpdatePackage>) {
    using P = UpdatePackage;
    return record("UpdatePackage", field<&P::address>(required), field<&P::signature>(required));
}
struct UpdateManifest {
    std::string version, notes;
    std::map<std::string, UpdatePackage> packages;  // by platform::update_package
};
constexpr auto description(Of<UpdateManifest>) {
    using M = UpdateManifest;
    return record("UpdateManifest", field<&M::version>(required), field<&M::notes>(),
                  field<&M::packages>(required));
}

// What a page hears of it.
struct UpdateOffer {
    std::string version, notes;
    std::optional<std::string> failure;  // why it did not come about when the program was started anew for it
};
constexpr auto description(Of<UpdateOffer>) {
    using O = UpdateOffer;
    return record("UpdateOffer", field<&O::version>(required), field<&O::notes>(), field<&O::failure>());
}

// One step after the other, each waiting for the network or the disk. Nothing is unpacked before the maker's
// signature was checked. It covers the version, so that an old package cannot come as a new one.
class Updater {
public:
    using Fetch = std::function<Result<std::string>(const std::string& address, std::size_t largest)>;

    explicit Updater(UpdateSource source, Fetch fetch = fetch_from_web);

    // None: the newest version runs.
    Result<std::optional<UpdateOffer>> check();
    Result<> download();
    Result<> install();  // the program then runs on as it is until it is started again

private:
    static Result<std::string> fetch_from_web(const std::string& address, std::size_t largest);

    UpdateSource source_;
    Fetch fetch_;
    std::optional<UpdateManifest> offer_;  // newer than this program, with a package for this system
    std::optional<std::string> package_;   // signed by the maker
};

}

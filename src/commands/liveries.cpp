/*
 * Registers the livery commands: scanning the local collection, exchanging liveries with
 * communities and comparing what is installed with what is offered. Commands that talk to the
 * service carry two keys in their arguments, from which client_for builds a client for that one
 * call. The client then either answers directly or is handed to the Collection or the
 * CommunitySync to work with. Scan, status check and last sync time need no keys and use the
 * Collection alone. Everything runs In::pool.
 */
#include "commands/all.h"
#include "commands/contained.h"
#include "liveries/community_sync.h"

namespace commands {
namespace {

using account::Service;
using liveries::Collection;

struct Keys {
    std::string key1, key2;
};
constexpr auto description(Of<Keys>) { return record("Keys", field<&Keys::key1>(), field<&Keys::key2>()); }

struct OfCommunity {
    std::string key1, key2, community_id;
};
constexpr auto description(Of<OfCommunity>) {
    using A = OfCommunity;
    return record("OfCommunity", field<&A::key1>(), field<&A::key2>(),
                  field<&A::community_id>("communityId"));
}

// Differs from OfCommunity in that the community may be missing. The optional goes to
// list_my_submissions as it is, so the choice of what to list without one is made there.
struct OfAnyCommunity {
    std::string key1, key2;
    std::optional<std::string> community_id;
};
constexpr auto description(Of<OfAnyCommunity>) {
    using A = OfAnyCommunity;
    return record("OfAnyCommunity", field<&A::key1>(), field<&A::key2>(),
                  field<&A::community_id>("communityId"));
}

// Community, car and file are required; team name and race number may be missing and stay optional
// all the way to the Collection.
struct Upload {
    std::string key1, key2, community_id, car_model, livery_path;
    std::optional<std::string> team_name;
    std::optional<std::uint32_t> race_number;
};
constexpr auto description(Of<Upload>) {
    using A = Upload;
    return record("Upload", field<&A::key1>(), field<&A::key2>(), field<&A::community_id>("communityId"),
                  field<&A::car_model>("carModel"), field<&A::livery_path>("liveryPath"),
                  field<&A::team_name>("teamName"), field<&A::race_number>("raceNumber"));
}

// Describes the bundle to fetch and where it comes from. The community is optional, as a livery
// can also be installed without one; download then fills in a label.
struct Download {
    std::string key1, key2, bundle_url, bundle_checksum, car_model, livery_uuid;
    std::optional<std::string> community_id, community_name, team_name;
    std::optional<std::uint32_t> race_number;
};
constexpr auto description(Of<Download>) {
    using A = Download;
    return record("Download", field<&A::key1>(), field<&A::key2>(), field<&A::bundle_url>("bundleUrl"),
                  field<&A::bundle_checksum>("bundleChecksum"), field<&A::car_model>("carModel"),
                  field<&A::livery_uuid>("liveryUuid"), field<&A::community_id>("communityId"),
                  field<&A::community_name>("communityName"), field<&A::team_name>("teamName"),
                  field<&A::race_number>("raceNumber"));
}

struct OfLiveries {
    std::vector<std::string> uuids;
    std::optional<std::map<std::string, std::string>> offered;  // see Collection
};
constexpr auto description(Of<OfLiveries>) {
    return record("OfLiveries", field<&OfLiveries::uuids>("liveryUuids"),
                  field<&OfLiveries::offered>("offeredChecksums"));
}

// Takes any argument struct that has key1 and key2, so one function serves the different commands.
// A new client is made for each call, and this code keeps no keys between calls. The texts are
// those of the Collection, so client and Collection use the same ones.
liveries::LiveryServiceClient client_for(const auto& asked, const Service& service,
                                         const Collection& collection) {
    return {service, {asked.key1, asked.key2}, collection.parts.texts};
}

auto upload(const Upload& asked, const Service& service, Collection& collection) {
    // The braces are filled by position. Community and car are both strings, so swapping them
    // would still compile and send each in the place of the other.
    return collection.upload(client_for(asked, service, collection), asked.livery_path,
                             {asked.community_id, asked.car_model, asked.team_name, asked.race_number});
}

auto download(const Download& asked, const Service& service, Collection& collection) {
    // Two groups go in: first the livery with its URL and checksum, then the community it belongs
    // to. Both are filled by position, and several neighbours are strings, so keep to the order of
    // the receiving types.
    return collection.download_and_install(
        client_for(asked, service, collection),
        {asked.livery_uuid, asked.car_model, asked.team_name, asked.race_number, asked.bundle_url,
         asked.bundle_checksum},
        {asked.community_id.value_or("manual"), asked.community_name.value_or("Manual Install")});
}

}

void add_liveries(Commands& commands) {
    commands.add(In::pool, "scan_acc_liveries", contained("Livery scan failed", [](Collection& collection) {
                     return collection.scan_acc_liveries();
                 }));
    commands.add<Upload>(In::pool, "upload_livery_to_community", upload);
    // The whole of download runs inside contained, which has its own failure text here. The upload
    // above is registered without such a wrapper.
    commands.add<Download>(In::pool, "download_and_install_livery",
                           contained("install task failed", download));
    commands.add<Keys>(In::pool, "get_cxm_communities",
                       [](const Keys& asked, const Service& service, Collection& collection) {
                           return client_for(asked, service, collection).fetch_communities();
                       });
    commands.add<OfCommunity>(
        In::pool, "get_community_livery_manifest",
        [](const OfCommunity& asked, const Service& service, Collection& collection) {
            return client_for(asked, service, collection).fetch_community_manifest(asked.community_id);
        });
    commands.add<OfAnyCommunity>(
        In::pool, "get_my_livery_submissions",
        [](const OfAnyCommunity& asked, const Service& service, Collection& collection) {
            return client_for(asked, service, collection).list_my_submissions(asked.community_id);
        });
    // Takes part in both objects: the Collection supplies the texts for the client, and the
    // CommunitySync does the work with it.
    commands.add<Keys>(
        In::pool, "sync_all_communities",
        [](const Keys& asked, const Service& service, Collection& collection, liveries::CommunitySync& sync) {
            return sync.sync_all_communities(client_for(asked, service, collection));
        });
    // Works without a client: the caller supplies the ids and, if it has them, the checksums on
    // offer.
    commands.add<OfLiveries>(
        In::pool, "check_livery_sync_status", [](const OfLiveries& asked, Collection& collection) {
            // The check takes a map in any case, so a missing one becomes an empty map. To the
            // Collection, "no checksums sent" and "none offered" look alike.
            return collection.check_livery_sync_status(
                asked.uuids, asked.offered.value_or(std::map<std::string, std::string>()));
        });
    commands.add(In::pool, "get_last_livery_sync_time",
                 [](Collection& collection) { return collection.get_last_livery_sync_time(); });
}

}

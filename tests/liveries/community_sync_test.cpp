/*
 * Syncs liveries from a made-up service into a made-up game folder and checks what ends up on
 * disk, in the database and in the reported status. Answers are kept by path, and offer publishes
 * a bundle together with a manifest that carries its checksum, so offering another version is what
 * makes the next sync replace files. The later tests go through the client alone to see how it
 * reads answers and follows redirects.
 */
#include "liveries/community_sync.h"

#include "base/digest.h"
#include "base/record/json.h"
#include "database/store_folder.h"
#include "liveries/made_up_game.h"
#include "simulator/http_server.h"

#include <future>

namespace {

using simulator::HttpServer;
using testing::ElementsAre;
using testing::StartsWith;

class CommunitySync : public MadeUpGame {
protected:
    StoreFolder files;
    Guarded<database::Database> store{database::Database::open(files.files, files.program).value()};
    Guarded<std::map<std::string, HttpServer::Answer>> answers;
    // A path without an answer gets a default one, as the map creates it on access. answers is
    // declared first because the server reads it.
    HttpServer server{0, [this](const std::string& path) { return (*answers.lock())[path]; }};
    const std::string address = fmt::format("http://127.0.0.1:{}", server.port());
    const account::Service service{address};
    const liveries::LiveryServiceClient client{service, {"one", "two"}, texts};
    liveries::Collection collection{{home, store, store, texts, files.clock, [] { return ""; }}};
    liveries::CommunitySync sync{collection};

    CommunitySync() {
        const liveries::Community first{.id = "a", .name = "A"}, second{.id = "b", .name = "B"};
        answer_with("/cxl/driverinfo",
                    R"({"verified":true,"communities":)" + to_json(std::vector{first, second}) + "}");
    }

    void answer(const std::string& path, HttpServer::Answer with) {
        (*answers.lock())[path] = std::move(with);
    }
    void answer_with(const std::string& path, const std::string& data) {
        answer(path, {R"({"success":true,"data":)" + data + "}"});
    }
    // Both communities offer it.
    void offer(const std::string& version) {
        // The version is the content of the file, so each version has a checksum of its own.
        const std::string bundle = zip_of({{"decals.png", version}});
        answer("/bundle", {bundle});
        const liveries::RemoteLivery livery{.livery_uuid = "U",
                                            .car_model = "bmw_m4_gt3",
                                            .bundle_url = address + "/bundle",
                                            .bundle_checksum = sha256_hex(bundle)};
        answer_with("/cxl/liveries/community-manifest",
                    to_json(liveries::CommunityManifest{.liveries = {livery}}));
    }
    // Counts over the communities together. A replaced version counts as new too, not just a first
    // install.
    std::uint32_t installed_by_a_sync() { return sync.sync_all_communities(client).value().total_new; }
    std::string status() { return collection.check_livery_sync_status({"U"}).value().at("U"); }
};

TEST_F(CommunitySync, fetches_what_is_new_changed_or_gone_and_keeps_the_old_when_that_fails) {
    offer("1");
    EXPECT_EQ(status(), "not_installed");
    EXPECT_EQ(collection.get_last_livery_sync_time().value(), std::nullopt);
    auto other = std::async(std::launch::async, [&] { return installed_by_a_sync(); });
    // Kept in a variable first: within one sum other.get() might be evaluated before this call,
    // and the two syncs would then run one after the other.
    const std::uint32_t mine = installed_by_a_sync();
    EXPECT_EQ(mine + other.get(), 1U) << "two at once, of two communities";
    EXPECT_EQ(collection.get_last_livery_sync_time().value(), 1'773'480'605);

    write(folder / "My own/decals.png", "");
    // U lies in the same folder by now, but the scan leaves out what a sync has installed.
    const auto own = collection.scan_acc_liveries()->liveries;
    ASSERT_EQ(own.size(), 1U);
    EXPECT_EQ(own[0].folder_name, "My own");

    // The game folder starts without a folder for cars, and the install creates it as Cars.
    // Without its car file U counts as not installed although its own folder is still there, so
    // the next sync brings it again.
    std::filesystem::remove(customs / "Cars/cxm_U.json");
    EXPECT_EQ(status(), "not_installed");
    EXPECT_EQ(installed_by_a_sync(), 1U);
    // The second argument gives the value expected for U; one that differs from what is installed
    // is a mismatch.
    EXPECT_EQ(collection.check_livery_sync_status({"U"}, {{"U", "newer"}})->at("U"), "mismatch");

    offer("2");
    // Set after offer, which would put a whole bundle back. The manifest already names version 2
    // while its download breaks off.
    answer("/bundle", {.body = "half", .missing = 2});
    EXPECT_THAT(sync.sync_all_communities(client)->results.at(0).errors,
                ElementsAre(StartsWith("Failed to download U: Failed to read response: ")));
    EXPECT_EQ(status(), "error");
    EXPECT_EQ(content(folder / "U/decals.png"), "1");

    // The same version once more, now with a bundle that arrives whole. The failure before must
    // not keep it from being tried again.
    offer("2");
    EXPECT_EQ(installed_by_a_sync(), 1U);
    EXPECT_EQ(status(), "installed");
    EXPECT_EQ(content(folder / "U/decals.png"), "2");
    // A status word put straight into the database, past the code that normally sets it, is
    // reported as an error.
    ASSERT_TRUE(store.lock()->run("UPDATE installed_liveries SET status = 'outdated'"));
    EXPECT_EQ(status(), "error");
}

TEST_F(CommunitySync, without_the_game_nothing_is_created) {
    // This takes the liveries folder with it, as that lies below .steam.
    std::filesystem::remove_all(home / ".steam");
    EXPECT_EQ(error_of(sync.sync_all_communities(client)), "Could not find ACC liveries folder");
    answer_with("/cxl/driverinfo", R"({"verified":true})");
    // Without a community there is nothing to install, so the missing folder is no error, and home
    // must still be empty afterwards.
    EXPECT_EQ(installed_by_a_sync(), 0U);
    EXPECT_EQ(names_in(home), Names());
}

TEST_F(CommunitySync, the_envelope_decides_and_not_the_status) {
    struct Case {
        std::string body, manifest, submissions, upload;
    };
    const std::string unreadable = "Failed to parse response: ";
    // Each body is sent with status 413, even the successful ones. Missing data is an error for
    // the manifest and the upload but passes for the submissions. A refusal without an error text
    // becomes Unknown error, except for the upload, which then falls back on the status; the
    // message field is not used.
    for (const Case& each :
         {Case{R"({"success":true})", "No data in response", "no error", "No data in response"},
          Case{R"({"success":false,"message":"x"})", "Unknown error", "Unknown error", "HTTP 413"},
          Case{R"({"success":false,"error":"closed"})", "closed", "closed", "closed"},
          Case{R"({"success":true,"data":{}})", unreadable, unreadable, unreadable},
          Case{"<html>", unreadable, unreadable, unreadable}}) {
        for (const std::string path : {"community-manifest", "my-submissions", "upload"})
            answer("/cxl/liveries/" + path, {each.body, 413});
        EXPECT_THAT(error_of(client.fetch_community_manifest("a")), StartsWith(each.manifest));
        EXPECT_THAT(error_of(client.list_my_submissions({})), StartsWith(each.submissions));
        EXPECT_THAT(error_of(client.upload_livery_bundle({}, "")), StartsWith(each.upload));
    }
    // The requests are kept with their headers, so the body with both keys is what the text ends
    // with.
    EXPECT_THAT(server.requests.lock()->at(1), testing::EndsWith(R"({"key_1":"one","key_2":"two"})"));
}

TEST_F(CommunitySync, a_download_follows_redirects_on_the_web_only) {
    // The file really exists, so a client that did follow the file address would succeed and the
    // test would notice.
    write("secret", "secret");
    answer("/bundle", {"bytes"});
    answer("/moved", {.status = 302, .header = "Location: /bundle"});
    answer("/local", {.status = 302, .header = "Location: file://" + (home / "secret").string()});
    // It leads back to itself, so only a limit on the number of redirects ends the download.
    answer("/circle", {.status = 302, .header = "Location: /circle"});
    EXPECT_EQ(client.download_livery_bundle(address + "/moved"), "bytes");
    EXPECT_NE(error_of(client.download_livery_bundle(address + "/local")), "no error");
    EXPECT_EQ(error_of(client.download_livery_bundle(address + "/circle")),
              "Download failed: Too many redirects");
}

}

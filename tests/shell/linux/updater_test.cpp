#include "shell/updater.h"

#include "base/record/json.h"
#include "base/texts.h"
#include "simulator/http_server.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <iterator>
#include <map>

namespace fs = std::filesystem;
using namespace shell;

namespace {

// A maker with a key, as tools/make_update works.
struct Maker {
    fs::path folder;

    explicit Maker(fs::path where) : folder(std::move(where)) {
        fs::create_directories(folder);
        run("openssl genpkey -algorithm ed25519 -out key.pem");
    }
    std::string run(const std::string& command) const {
        const std::string output = folder / "output";
        EXPECT_EQ(std::system(("cd " + folder.string() + " && " + command + " > " + output).c_str()), 0);
        std::ifstream file(output, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    [[nodiscard]] std::string public_key() const {
        return run("openssl pkey -in key.pem -pubout | sed -n 2p | tr -d '\\n'");
    }
    [[nodiscard]] std::string package(std::string_view program) const {
        std::ofstream(folder / "program") << program;
        return run("tar -c program");
    }
    [[nodiscard]] std::string signature(const std::string& version, std::string_view package) const {
        std::ofstream(folder / "signed", std::ios::binary) << "test@" << version << '\n' << package;
        return run("openssl pkeyutl -sign -rawin -inkey key.pem -in signed | base64 --wrap=0");
    }
};

struct Updates : testing::Test {
    fs::path home = fs::temp_directory_path() / "updates", folder = home / "program";
    Maker maker{home / "maker"}, stranger{home / "stranger"};
    std::map<std::string, std::string> web;
    Updater updater{{.manifest = "https://releases.example/test/latest.json",
                     .public_key = maker.public_key(),
                     .package = "test",
                     .version = "1.7.0",
                     .folder = folder},
                    [this](const std::string& address, std::size_t) -> Result<std::string> {
                        if (!web.contains(address)) return fail("{} answered 404", address);
                        return web[address];
                    }};

    Updates() {
        fs::create_directories(folder);
        std::ofstream(folder / "program") << "1.7.0";
    }
    ~Updates() override { fs::remove_all(home); }

    void publish(const std::string& version, const UpdatePackage& offered, const std::string& package) {
        web["https://releases.example/test/latest.json"] =
            to_json(UpdateManifest{version, "Better.", {{"linux", offered}}});
        web[offered.address] = package;
    }
    // What a user gets who accepts whatever is offered.
    std::string outcome() {
        const auto offer = updater.check();
        if (!offer) return offer.error().text;
        if (!*offer) return "nothing new";
        const auto done = updater.download().and_then([&] { return updater.install(); });
        return done ? "updated" : done.error().text;
    }
    [[nodiscard]] std::string program() const {
        std::ifstream file(folder / "program");
        return {std::istreambuf_iterator<char>(file), {}};
    }
};

const std::string address = "https://releases.example/test/package";

TEST_F(Updates, bring_a_newer_version_that_the_maker_signed) {
    const std::string package = maker.package("1.10.0");
    publish("1.10.0", {address, maker.signature("1.10.0", package)}, package);
    EXPECT_EQ(updater.check().value()->notes, "Better.");
    EXPECT_FALSE(updater.install()) << "not downloaded yet";
    EXPECT_EQ(outcome(), "updated");
    EXPECT_EQ(program(), "1.10.0");
    EXPECT_FALSE(updater.install()) << "once is enough";
}

TEST_F(Updates, are_refused_when_anything_about_them_is_wrong) {
    const std::string unsigned_text = "The update is not signed by the maker of this program";
    const std::string good = maker.package("1.8.0"), old = maker.package("1.6.9");
    const std::string signature = maker.signature("1.8.0", good),
                      old_signature = maker.signature("1.6.9", old);
    const struct {
        std::string version;
        UpdatePackage offered;
        const std::string& package;
        std::string outcome;
    } cases[] = {
        {"1.8.0", {address, stranger.signature("1.8.0", good)}, good, unsigned_text},
        {"1.6.9", {address, old_signature}, old, "nothing new"},
        {"1.7.0", {address, signature}, good, "nothing new"},
        {"1.8.0", {address, old_signature}, old, unsigned_text},  // an old package under a new number
        {"1.8.0", {address, ""}, good, unsigned_text},
        {"1.8.0", {address, signature}, old, unsigned_text},
        {"newest", {address, signature}, good, "The offered version is no version: newest"},
        {"1.8.0",
         {"https://releases.example.evil/p", signature},
         good,
         "The offered update lies elsewhere: https://releases.example.evil/p"},
    };
    for (const auto& [version, offered, package, expected] : cases) {
        publish(version, offered, package);
        EXPECT_EQ(outcome(), expected) << version;
        EXPECT_EQ(program(), "1.7.0");
        EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 1) << "nothing is left behind";
    }
    web["https://releases.example/test/latest.json"] =
        to_json(UpdateManifest{"1.8.0", "", {{"windows", {address, signature}}}});
    EXPECT_EQ(outcome(), "nothing new") << "for this system";
    web.clear();
    EXPECT_EQ(outcome(), "https://releases.example/test/latest.json answered 404");
}

TEST_F(Updates, are_fetched_whole_or_not_at_all) {
    Guarded<std::map<std::string, simulator::HttpServer::Answer>> answers;
    const simulator::HttpServer server(0, [&](const std::string& path) { return answers.lock()->at(path); });
    const std::string here = fmt::format("http://127.0.0.1:{}/", server.port());
    const std::string package = maker.package("1.8.0");
    const UpdateManifest offer{
        "1.8.0", "", {{"linux", {here + "package", maker.signature("1.8.0", package)}}}};
    answers.lock()->insert(
        {{"/latest.json", {.body = to_json(offer)}}, {"/package", {.body = package, .missing = 100}}});
    Updater from_web({.manifest = here + "latest.json",
                      .public_key = maker.public_key(),
                      .package = "test",
                      .version = "1.7.0",
                      .folder = folder});
    ASSERT_TRUE(from_web.check().value());
    EXPECT_EQ(from_web.download().error().text, refusal("download_broke_off"));
    answers.lock()->at("/package").missing = 0;
    ASSERT_TRUE(from_web.download().and_then([&] { return from_web.install(); }));
    EXPECT_EQ(program(), "1.8.0");
    answers.lock()->at("/latest.json").body = std::string(2'000'000, ' ');
    EXPECT_FALSE(from_web.check()) << "no server fills the memory";
}

TEST_F(Updates, are_off_in_a_build_without_a_key) {
    Updater none({.manifest = "https://releases.example/test/latest.json"},
                 [](const std::string&, std::size_t) -> Result<std::string> { return fail("asked"); });
    EXPECT_EQ(none.check().value(), std::nullopt);
    EXPECT_FALSE(none.download());
}

}

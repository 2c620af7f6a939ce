/*
 * Checks both directions of a livery: packing a driver's folder into a bundle, and unpacking a
 * bundle into the game's folders. An install touches two places, a folder named after the livery's
 * id and a car file cxm_<id>.json, and the tests look at both as well as at what must not be
 * there. Most of the cases are hostile or broken names and archives, where a failure has to leave
 * the earlier state as it was.
 */
#include "liveries/install.h"

#include "base/digest.h"
#include "liveries/bundle.h"
#include "liveries/car_slot.h"
#include "liveries/made_up_game.h"

namespace {

namespace fs = std::filesystem;
using namespace std::string_literals;
using testing::StartsWith;

class Install : public MadeUpGame {
protected:
    liveries::RemoteLivery livery{.livery_uuid = "U", .car_model = "bmw_m4_gt3"};

    // Leaves out the last argument of install_livery_bundle, so a folder that looks like the
    // driver's own is refused.
    std::string install(const std::string& bundle) {
        return error_of(liveries::install_livery_bundle(folder, livery, bundle, texts));
    }
};

TEST_F(Install, a_bundle_holds_the_livery_and_nothing_else_of_the_drivers) {
    const Path night = folder / "Night";
    // Decals.PNG and decals.png would get the same name in the bundle, and the exact one has to
    // win. decals_.png lacks its number, old/ is a subfolder, and ../secret lands beside Night as
    // the target of the link below.
    for (const char* name : {"Decals.PNG", "decals.png", "DECALS_0.dds", "decals_12.png", "decals_.png",
                             "notes.txt", "Car.JSON", "old/decals_3.png", "../secret"})
        write(night / name, name);
    // The s suffix keeps the NUL bytes, which a plain literal would end at. The bundle must hold
    // the text without them.
    write(night / "decals.json", "{\0}\0"s);
    // The link has the name of a required file but leads out of the folder. It does not count, so
    // the file is reported as missing.
    fs::create_symlink(folder / "secret", night / "decals_1.dds");
    EXPECT_EQ(error_of(liveries::build_livery_bundle(night, texts, {})),
              texts.translate("livery.need_decals_1_dds"));

    // Renaming moves the link and not its target, so it now stands as decals_2.png and must be
    // absent from the bundle, while a real file takes the required name.
    fs::rename(night / "decals_1.dds", night / "decals_2.png");
    write(night / "decals_1.dds", "");
    const std::string bundle = liveries::build_livery_bundle(night, texts, {}).value();
    ASSERT_TRUE(liveries::unpack_bundle(bundle, home / "out"));
    // Names of decals are put in lower case, whereas Car.JSON keeps its own.
    EXPECT_EQ(names_in(home / "out"), (Names{"Car.JSON", "decals.json", "decals.png", "decals_0.dds",
                                             "decals_1.dds", "decals_12.png"}));
    EXPECT_EQ(content(home / "out/decals.png"), "decals.png");
    EXPECT_EQ(content(home / "out/decals.json"), "{}");
}

TEST_F(Install, a_checksum_is_exact) {
    const std::string digest = sha256_hex("bundle");
    EXPECT_TRUE(liveries::verify_bundle_checksum("bundle", "sha256:" + digest));
    // The digest must match in full: a trailing space, a prefix in capitals, a missing first digit
    // and an empty text are each refused.
    for (const std::string& wrong : {digest + " ", "SHA256:" + digest, digest.substr(1), ""s})
        EXPECT_FALSE(liveries::verify_bundle_checksum("bundle", wrong)) << wrong;
}

TEST_F(Install, no_name_leads_out_of_the_liverys_folder) {
    // Both the id and the car model become parts of a path, so each name is tried as either. The
    // last one has a NUL after the dots, which a C function would read as plain dots.
    for (const std::string& name : {".."s, "."s, ""s, "a/b"s, "a\\b"s, "C:"s, "..\0"s}) {
        livery = {.livery_uuid = name, .car_model = "bmw_m4_gt3"};
        EXPECT_THAT(install(zip_of({})), StartsWith("Rejected unsafe path components for "));
        livery = {.livery_uuid = "U", .car_model = name};
        EXPECT_THAT(install(zip_of({})), StartsWith("Rejected unsafe path components for "));
    }
    // The loop has left an unsafe model behind, which would reject the next install as well.
    livery.car_model = "bmw_m4_gt3";
    // Folders inside a bundle are flattened to the file's name, so skins/./a.png overwrites a.png
    // and the later content stays. The other entries are skipped without failing the install.
    EXPECT_EQ(install(zip_of({{"a.png", "first"},
                              {"skins/./a.png", "last"},
                              {"../b.png", ""},
                              {"x/../c.png", ""},
                              {"C:d.png", ""},
                              {"/e.png", ""},
                              {"./f.png", ""},
                              {".hidden", ""}})),
              "no error");
    EXPECT_EQ(names_in(folder), Names{"U"});
    EXPECT_EQ(names_in(folder / "U"), Names{"a.png"});
    EXPECT_EQ(content(folder / "U/a.png"), "last");
}

TEST_F(Install, a_failure_leaves_the_old_version_and_nothing_else) {
    // With the car file beside it the folder counts as installed earlier. Without that file the
    // install would be refused as the driver's own folder, and the failures below would not be
    // reached.
    write(folder / "U/decals.png", "old");
    write(cars / "cxm_U.json", "{}");
    std::vector<platform::ZipFile> many(1001, {".x", ""});
    std::string damaged =
        zip_of({{"decals.png", "new"}, {"decals_0.dds", sha256_hex("a") + sha256_hex("b")}});
    // The first match is the name in the entry's own header, and 80 bytes on lies in the content
    // behind it. The failure thus comes when decals.png has been unpacked, and that must not show
    // in U.
    damaged[damaged.find("decals_0.dds") + 80] ^= 0x55;
    EXPECT_THAT(install("no archive"), StartsWith("Invalid ZIP archive: "));
    EXPECT_THAT(install(zip_of(many)), StartsWith("Failed to extract .x: "));
    EXPECT_THAT(install(damaged), StartsWith("Failed to extract decals_0.dds: "));
    // Common file systems take names of up to 255 bytes, so this one fails on creation.
    EXPECT_THAT(install(zip_of({{std::string(300, 'x'), ""}})), StartsWith("Failed to create xxx"));
    livery.car_model = "corvette_z06_gt3";
    // The model is not a known one, and the bundle brings no car file that could give the type
    // instead.
    EXPECT_EQ(install(zip_of({{"decals.png", "new"}})), "Unknown car model corvette_z06_gt3 for livery U");
    EXPECT_EQ(names_in(folder), Names{"U"});
    EXPECT_EQ(content(folder / "U/decals.png"), "old");
}

TEST_F(Install, a_folder_that_the_driver_has_painted_himself_stays) {
    const std::string bundle = zip_of({{"decals.png", "theirs"}});
    write(folder / "U/decals.png", "mine");
    // There is no car file for U, so the folder is taken for the driver's work and left alone.
    EXPECT_EQ(install(bundle), texts.translate("livery.own_folder", {{"folder", (folder / "U").string()}}));
    EXPECT_EQ(content(folder / "U/decals.png"), "mine");
    EXPECT_EQ(names_in(folder), Names{"U"});
    EXPECT_FALSE(fs::exists(cars / "cxm_U.json"));

    // One that the store knows, or that an install has left which was cut off, is replaced.
    EXPECT_TRUE(liveries::install_livery_bundle(folder, livery, bundle, texts, true));
    EXPECT_EQ(content(folder / "U/decals.png"), "theirs");
    // The install above has written the car file, so this one replaces the folder without the
    // extra argument.
    EXPECT_EQ(install(zip_of({{"decals.png", "newer"}})), "no error");
    EXPECT_EQ(content(folder / "U/decals.png"), "newer");
}

TEST_F(Install, unpacking_ends_at_the_limit_over_all_files) {
    const std::string half(100'000, 'x'), bundle = zip_of({{"a", half}, {"b", half}});
    // The limit counts unpacked bytes of the files together: 100,000 + 100,000 just fits into
    // 200,000, and with one byte less it is the second file that fails.
    EXPECT_TRUE(liveries::unpack_bundle(bundle, home / "fits", {.bytes = 200'000}));
    EXPECT_THAT(error_of(liveries::unpack_bundle(bundle, home / "grows", {.bytes = 199'999})),
                StartsWith("Failed to extract b: "));
}

TEST_F(Install, the_car_file_is_the_bundles_first_with_what_the_manifest_knows) {
    // An existing cars folder is used as it is, so no second one in another spelling may appear in
    // customs.
    fs::create_directories(cars);
    write(folder / "new_gt3/U/decals.png", "older layout");
    livery = {.livery_uuid = "U", .car_model = "new_gt3", .team_name = "Blu"};
    // The order of names decides and not that of the archive: a.json cannot be read, so b.json is
    // taken before c.json. sponsors.json is no car file and goes into the livery's folder.
    EXPECT_EQ(install(zip_of(
                  {{"c.json", R"({"carModelType":3})"},
                   {"b.json", R"({"carModelType":99,"raceNumber":7,"teamName":"Rosso","rimColor1Id":5})"},
                   {"a.json", "{"},
                   {"sponsors.json", "{}"}})),
              "no error");
    EXPECT_EQ(names_in(customs), (Names{"cars", "liveries"}));
    EXPECT_EQ(names_in(folder), Names{"U"});
    EXPECT_EQ(names_in(folder / "U"), Names{"sponsors.json"});
    // The team name of the manifest wins over Rosso, while the number, rim colour and model type
    // come from b.json. The skin name is the id, which ties the car file to the folder.
    EXPECT_EQ(content(cars / "cxm_U.json"), liveries::car_slot_text({.race_number = 7,
                                                                     .rim_color1_id = 5,
                                                                     .team_name = "Blu",
                                                                     .car_model_type = 99,
                                                                     .custom_skin_name = "U"}));
}

TEST_F(Install, the_older_layout_is_not_followed_through_a_link) {
    write("paintings/U/work.png", "");
    // An install clears the older place, the folder of the car model with the id below it. Through
    // this link that would be paintings/U, where the driver's work lies.
    fs::create_directory_symlink(home / "paintings", folder / "bmw_m4_gt3");
    EXPECT_EQ(install(zip_of({})), "no error");
    EXPECT_TRUE(fs::exists(home / "paintings/U/work.png"));
}

}

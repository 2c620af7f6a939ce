/*
 * Scans a made-up liveries folder and checks which car each livery is given, what is reported
 * about it, and that trouble with one folder goes into the errors while the others are still
 * listed. The car comes from the separate files in cars, matched by the skin name they hold.
 */
#include "liveries/scan.h"

#include "base/digest.h"
#include "liveries/made_up_game.h"

namespace {

using testing::ElementsAre;
using testing::StartsWith;
using Scan = MadeUpGame;

TEST_F(Scan, the_car_is_that_of_the_file_that_names_the_folder_best) {
    for (const char* name : {"Exact", "Röt #1", "Strange"}) write(folder / name / "decals_1.dds", "");
    write(cars / "a.json", R"({"carModelType":30,"customSkinName":"EXACT"})");
    // An exact match wins over a.json, which differs in case and comes earlier.
    write(cars / "b.json", R"({"carModelType":32,"customSkinName":"Exact"})");
    write(cars / "c.json", R"({"carModelType":30,"customSkinName":"RÖT #1","useEnduranceKit":true})");
    // This one differs from the folder's name in the R alone, c.json and e.json also in the Ö, so
    // it is the better match. Its extension in capitals must not matter.
    write(cars / "d.JSON", R"({"carModelType":32,"customSkinName":"röt #1"})");
    write(cars / "e.json", R"({"carModelType":30,"customSkinName":"RÖT #1"})");
    write(cars / "f.json", R"({"carModelType":9999,"customSkinName":"Strange"})");
    std::vector<std::string> models;
    for (const auto& livery : liveries::scan_liveries(folder, "", texts).liveries)
        models.push_back(livery.car_model);
    EXPECT_THAT(models, ElementsAre("ferrari_296_gt3", "ferrari_296_gt3", "unknown"));
}

TEST_F(Scan, one_folder_that_fails_does_not_end_it) {
    // The third name is not valid UTF-8, and the fourth is hidden like the working folder of an
    // install.
    for (const char* name : {"Bad", "Good", "\xFF", ".Good.installing"})
        write(folder / name / "Decals.PNG", "12345");
    write(folder / "Bad/decals.json", R"({"raceNumber":-1})");
    write(folder / "Good/decals.json", R"({"teamName":"Rosso"})");
    write(folder / "Good/sketches/large.png", "1234567890");
    std::filesystem::create_directory_symlink(folder / "Good", folder / "Link");

    const auto result = liveries::scan_liveries(folder, "salt", texts);
    // Good and the two folders with errors make 3; the hidden one and the link are not counted.
    EXPECT_EQ(result.total_count, 3U);
    EXPECT_THAT(result.errors,
                ElementsAre(StartsWith("Bad: Failed to parse decals.json: "), "\xFF: Invalid folder name"));
    const liveries::Livery& good = result.liveries.at(0);
    // The id is the first 16 hex digits over salt, model and folder name. No car file names Good,
    // hence unknown.
    EXPECT_EQ(good.id, sha256_hex("salt/unknown/Good").substr(0, 16));
    EXPECT_EQ(good.metadata.team_name, "Rosso");
    // 5 bytes of Decals.PNG and 20 of decals.json; the drawing in the subfolder adds nothing.
    EXPECT_EQ(good.size_bytes, 25U);
    EXPECT_EQ(good.preview_path, folder / "Good/Decals.PNG");
    EXPECT_GT(good.last_modified, 1'700'000'000U);
    EXPECT_THAT(liveries::scan_liveries(home / "x", "", texts).errors,
                ElementsAre(StartsWith("Liveries folder not found: /")));
}

}

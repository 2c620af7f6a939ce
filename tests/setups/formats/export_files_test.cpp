/*
 * Exercises the writing and clearing out of exported setup files in folders that the driver uses
 * too. The Exports fixture puts files there in two ways: through `files`, which records them as
 * ours in a list, and through save(), which bypasses that list as the game or the driver would.
 * The tests then export and compare what the folder holds. While the list can be read, a file that
 * is not ours is renamed beside the export as "... mine"; once it is damaged, a copy goes to
 * kept_setups under `data` instead. The last tests cover the matching of names and the choice of
 * folders.
 */
#include "setups/drivers_folders.h"

namespace setups {
namespace {

namespace fs = std::filesystem;
using enum names::GameKind;
using testing::ElementsAre;
using testing::HasSubstr;

struct Exports : DriversFolders {
    Exports() : DriversFolders(ACC, porsche_at_spa(), "Spa") {}

    using State = std::map<std::string, std::pair<std::string, fs::file_time_type>>;
    // The write time is part of the state, so a file that was rewritten with the same text still
    // counts as changed.
    [[nodiscard]] State state() const {
        State all;
        for (const std::string& name : names_in(folder()))
            all[name] = {text_of(folder() / name), fs::last_write_time(folder() / name)};
        return all;
    }

    // Leaves two files recorded as ours, of which 24C has since been saved over, and three whose
    // names only resemble ours. That makes the untouched 18C the one file that an export may
    // simply remove.
    void fill_folder() {
        ASSERT_TRUE(files.write_if_changed(*exported_setup_path(place, "Corvex Race Dry 18C"), "ours"));
        ASSERT_TRUE(files.write_if_changed(folder() / "Corvex Race Dry 24C.json", "ours too"));
        save("Corvex Race Dry 24C.json", "saved over");
        for (const char* name :
             {"Corvex Race Dry 18C mine.json", "Corvex-Best Race Dry 18C.json", "my race.json"})
            save(name, name);
    }
    // Cuts the list off in the middle of its JSON. `files` is built anew because the object from
    // before may still know the good list.
    void lose_list() {
        write(data / "written_setups.json", "{\"cut");
        files = ExportFiles(data, {place.setups_dir}, true);
    }
    // Returns the texts and not the names, so that tests need not know how a copy is called. The
    // multiset keeps two copies with equal text apart.
    [[nodiscard]] std::multiset<std::string> kept() const {
        std::multiset<std::string> texts;
        for (const std::string& name : names_in(data / "kept_setups"))
            texts.insert(text_of(data / "kept_setups" / name));
        return texts;
    }
};

TEST_F(Exports, NoFileOfTheDriverIsLostOrChanged) {
    fill_folder();
    State before = state();
    ASSERT_TRUE(export_setup());
    State after = state();
    EXPECT_THAT(after["Corvex Race Dry 24C.json"].first, HasSubstr("carName"));
    EXPECT_EQ(text_of(folder() / "Corvex Race Dry 24C mine.json"), "saved over")
        << "where the garage lists it";
    EXPECT_TRUE(log.has("is the driver's: it is kept as"));
    // What may differ is taken out first: 18C was ours and unchanged, so it was cleared away; "24C
    // mine" is new; 24C has a new text. All the rest must match down to the write time.
    before.erase("Corvex Race Dry 18C.json");
    after.erase("Corvex Race Dry 24C mine.json");
    for (State* each : {&before, &after}) each->erase("Corvex Race Dry 24C.json");
    EXPECT_EQ(after, before);

    // Here the driver's text is met by the cleanup after the export of 25C, not by a write to the
    // same name. "mine" is taken, so the file becomes "mine 2". The export of 26C then shows that
    // neither renamed file is mistaken for an old export.
    save("Corvex Race Dry 24C.json", "saved over again");
    ASSERT_TRUE(export_setup(race_dry, 25));
    ASSERT_TRUE(export_setup(race_dry, 26));
    EXPECT_EQ(text_of(folder() / "Corvex Race Dry 24C mine.json"), "saved over");
    EXPECT_EQ(text_of(folder() / "Corvex Race Dry 24C mine 2.json"), "saved over again");
    EXPECT_TRUE(kept().empty());
}

TEST_F(Exports, HisSetupStaysInTheGarageWhenHisDocumentsMove) {
    ASSERT_TRUE(files.write_if_changed(*exported_setup_path(place, "Corvex Race Dry 24C"), "ours"));
    ASSERT_TRUE(files.write_if_changed(folder() / "Corvex Race Dry 25C.json", "ours too"));
    for (const char* name : {"Corvex Race Dry 24C.json", "Corvex Race Dry 25C.json"})
        save(name, "saved over");
    // Moves the whole car folder to a place that `files` was not built with. The new parent is
    // created first, since a rename creates no folders.
    const Path moved = home / "OneDrive", track = moved / "porsche_992_gt3_r/Spa";
    fs::create_directories(moved);
    fs::rename(folder().parent_path(), track.parent_path());
    // The saved-over files must still be told from ours at their new path, and be renamed there
    // rather than copied to kept_setups.
    for (const char* name : {"Corvex Race Dry 24C", "Corvex Race Dry 25C"}) {
        ASSERT_TRUE(files.write_if_changed(track / (std::string(name) + ".json"), "new"));
        EXPECT_EQ(text_of(track / (std::string(name) + " mine.json")), "saved over");
    }
    EXPECT_TRUE(kept().empty());
}

TEST_F(Exports, WithoutACopyNothingIsReplacedOrRemoved) {
    fill_folder();
    lose_list();
    // A plain file where the folder of copies belongs makes it impossible to keep a copy.
    write(data / "kept_setups", "in the way");
    const State before = state();
    // The default export wants the name 24C, which is occupied by a file that needs a copy first.
    // It has to give up before it touches anything.
    EXPECT_THAT(export_setup().error().text, HasSubstr("no copy could be kept"));
    EXPECT_EQ(state(), before);

    // 30C is a free name, so the export succeeds. Only the cleanup after it needs copies; its
    // failure is logged and does not fail the export.
    EXPECT_TRUE(export_setup(race_dry, 30));
    EXPECT_EQ(text_of(folder() / "Corvex Race Dry 24C.json"), "saved over");
    EXPECT_TRUE(log.has("Failed to cleanup old ACC race setups"));
}

TEST_F(Exports, AFriendsFileUnderANameOfOursStaysInTheGarage) {
    files = ExportFiles(data);
    // Neither file was written by us, although both names are ours. 22C stands where the export
    // has to go and 25C is met by the cleanup, so both ways to a file are covered.
    save("Corvex Practice Dry 22C.json", "a friend's");
    save("Corvex Practice Dry 25C.json", "another's");
    ASSERT_TRUE(export_setup(practice_dry, 22));
    EXPECT_THAT(names_in(folder()),
                ElementsAre("Corvex Practice Dry 22C mine.json", "Corvex Practice Dry 22C.json",
                            "Corvex Practice Dry 25C mine.json"));
    EXPECT_EQ(text_of(folder() / "Corvex Practice Dry 22C mine.json"), "a friend's");
    EXPECT_TRUE(kept().empty());
}

TEST_F(Exports, AnotherComputersFileIsOursInSharedDocuments) {
    // Gives each computer a data folder of its own while all of them share the setups folder.
    // front_arb changes each time, so that the text differs and the file really has to be
    // replaced.
    const auto export_on = [&](const char* computer) {
        std::filesystem::create_directories(home / computer);
        files = ExportFiles(home / computer, {place.setups_dir});
        ++setup.values.front_arb;
        return export_setup(practice_dry, 22).has_value();
    };
    ASSERT_TRUE(export_on("one"));
    // All rounds run on one machine, so the list that "one" leaves beside the setups folder is
    // renamed to pass for another computer's.
    const Path beside = place.setups_dir.parent_path();
    for (const std::string& name : names_in(beside))  // each computer's has a name of its own
        if (name.ends_with(".json"))
            std::filesystem::rename(beside / name, beside / "corvex_setups_one.json");
    // "one" comes back last, and must accept a file that "two" and "three" have replaced since its
    // own export.
    for (const char* computer : {"two", "three", "one"}) ASSERT_TRUE(export_on(computer));
    EXPECT_THAT(names_in(folder()), ElementsAre("Corvex Practice Dry 22C.json"));

    // Sharing must not go so far that any text under our name passes as ours.
    save("Corvex Practice Dry 22C.json", "saved over");
    ASSERT_TRUE(export_on("two"));
    EXPECT_EQ(text_of(folder() / "Corvex Practice Dry 22C mine.json"), "saved over");
}

TEST_F(Exports, WithADamagedListEveryFileIsTheDrivers) {
    ASSERT_TRUE(export_setup(race_dry, 18));
    ASSERT_TRUE(export_setup(race_dry, 19));
    // 18C was replaced by 19C while the list was good, so it went without a copy.
    EXPECT_TRUE(kept().empty());
    lose_list();
    ++setup.values.front_arb;
    ASSERT_TRUE(export_setup(race_dry, 20));
    // 19C was ours too, but nothing proves it any longer: it is copied before the cleanup for 20C
    // may take it.
    EXPECT_EQ(kept().size(), 1U);
}

TEST_F(Exports, TheCallerNamesTheFilesThatStay) {
    ASSERT_TRUE(export_setup(race_dry, 18));
    ASSERT_TRUE(export_setup(qualifying_dry, 18));
    std::vector<Path> both;
    for (const VariantKey variant : {race_dry, race_wet}) {
        both.push_back(*exported_setup_path(place, export_label(variant, -2, 1)));
        ASSERT_TRUE(build_setup_file(files, both.back(), {ACC, setup, variant}));
    }
    // Both files are race exports and would clear each other away if only one could be named. 18C
    // of the race goes, while 18C of qualifying belongs to another kind of session and stays.
    files.remove_old_exports(place, SessionKind::race, both);
    EXPECT_THAT(names_in(folder()),
                ElementsAre("Corvex Qualifying Dry 18C.json", "Corvex Race Dry -2C 1-Stop.json",
                            "Corvex Race Wet -2C 1-Stop.json"));
}

TEST_F(Exports, NoLinkOrFolderUnderOurNameIsFollowedOrRemoved) {
    const Path target = save("target", "the driver's");
    // The link and the folder carry names that an export would write to, and that the cleanup
    // after 26C would otherwise remove.
    fs::create_symlink(target, folder() / "Corvex Race Dry 24C.json");
    fs::create_directory(folder() / "Corvex Race Dry 25C.json");
    save(".corvex-writing.tmp", "left by an exit");
    EXPECT_FALSE(export_setup(race_dry, 24));
    EXPECT_FALSE(export_setup(race_dry, 25));
    EXPECT_TRUE(export_setup(race_dry, 26));
    // The temporary file left by an earlier run is gone, while the link and the folder have
    // outlived the cleanup.
    EXPECT_THAT(names_in(folder()), ElementsAre("Corvex Race Dry 24C.json", "Corvex Race Dry 25C.json",
                                                "Corvex Race Dry 26C.json", "target"));
    EXPECT_EQ(text_of(target), "the driver's");
}

TEST_F(Exports, ANameThatIsAPathCreatesNothingAnywhere) {
    // Counts everything below `home` and not just the setups folder, as "../../monza" would create
    // its folder further up.
    const auto entries = [&] { return std::distance(fs::recursive_directory_iterator(home), {}); };
    const auto before = entries();
    // Climbing, empty and absolute names, both kinds of slash and a control character: each must
    // be refused and logged, hence the count of 6.
    for (const char* track : {"../../monza", "..", "", "/tmp/monza", "a\\b", "a\nb"}) {
        place.track = track;
        EXPECT_FALSE(exported_setup_path(place, "Corvex Race Dry 24C")) << track;
    }
    EXPECT_EQ(entries(), before);
    EXPECT_EQ(log.count("is not the name of a folder"), 6U);
}

TEST_F(Exports, FoldersAreFoundInAnySpelling) {
    const Path documents = place.setups_dir.parent_path().parent_path();
    // Every part below `documents` is spelt differently from what the export would use: the game's
    // folder, "SETUPS" and "spa". The existing folders must be used, not doubled.
    fs::create_directories(documents / "assetto corsa competizione/SETUPS/porsche_992_gt3_r/spa");
    place.setups_dir = *setup_dir_for_game(home, ACC);
    EXPECT_EQ(export_setup()->path.parent_path(),
              documents / "assetto corsa competizione/SETUPS/porsche_992_gt3_r/spa");
    EXPECT_EQ(setup_dir_for_game(home, AC), std::nullopt) << "never started";
    EXPECT_EQ(setup_dir_for_game(home, IRacing), std::nullopt);
}

TEST(ExportNames, OnlyAWholeNameOfOursIsAnOldExport) {
    struct Case {
        names::GameKind game;
        const char* name;
        bool is_old;
    };
    // The game decides how strictly a name is read: ACC names match in any case, AC names do not,
    // and RaceRoom names need this very car in front. Words after the label, a missing number or
    // another kind of session make it a name that is not an old race export.
    for (const Case& c :
         {Case{ACC, "Corvex Race Wet 9C.json", true}, Case{ACC, "corvex race dry -3c 2-stop.JSON", true},
          Case{ACC, "corvex_race_dry.json", true}, Case{ACC, "corvex_race_mine.json", false},
          Case{ACC, "Corvex Race Dry 24C mine.json", false}, Case{ACC, "Corvex Race Dry C.json", false},
          Case{ACC, "Corvex Qualifying Dry 20C.json", false}, Case{AC, "Corvex Race Wet 20C.ini", true},
          Case{AC, "corvex race wet 20C.ini", false}, Case{AC, "Corvex Race Wet 20C.sp", false},
          Case{RaceRoom, "Formula RaceRoom 90 V8_Corvex Race Dry 20C.svm", true},
          Case{RaceRoom, "Formula RaceRoom 90 V8_Corvex Practice Dry 20C.svm", false},
          Case{RaceRoom, "Another Car_Corvex Race Dry 20C.svm", false}})
        EXPECT_EQ(
            is_export_name({.game = c.game, .car = "Formula RaceRoom 90 V8"}, SessionKind::race, c.name),
            c.is_old)
            << c.name;
}

TEST_F(Exports, LmusTracksHaveFoldersOfTheirOwn) {
    for (const char* name :
         {"Spa", "Lemans", "Bahrain", "Portimao", "CircuitOfTheAmericas", "Imola", "Qatar"})
        fs::create_directories(home / "lmu" / name);
    // Fuji Speedway has no folder yet, so its own name comes back unchanged. The other names must
    // lead to a folder that exists, whatever their case, accents or sponsor-free long form.
    for (const auto& [track, folder] :
         std::map<std::string, std::string>{{"Circuit de Spa-Francorchamps", "Spa"},
                                            {"Circuit de la Sarthe", "Lemans"},
                                            {"Bahrain Outer Circuit", "Bahrain"},
                                            {"PORTIMÃO", "Portimao"},
                                            {"Algarve International Circuit", "Portimao"},
                                            {"Circuit of the Americas", "CircuitOfTheAmericas"},
                                            {"Autodromo Enzo e Dino Ferrari", "Imola"},
                                            {"Lusail International Circuit", "Qatar"},
                                            {"Fuji Speedway", "Fuji Speedway"}})
        EXPECT_EQ(resolve_lmu_track_folder(home / "lmu", track), folder);

    // A folder that holds nothing but our exports does not prove that the game uses it, so "Fuji"
    // wins as soon as it exists. A setup of the driver's own in "Fuji Speedway" does prove it and
    // turns the choice round.
    write(home / "lmu/Fuji Speedway/Corvex Race Dry 20C.svm", "from before the game had a folder");
    EXPECT_EQ(resolve_lmu_track_folder(home / "lmu", "Fuji Speedway"), "Fuji Speedway");
    fs::create_directories(home / "lmu/Fuji");
    EXPECT_EQ(resolve_lmu_track_folder(home / "lmu", "Fuji Speedway"), "Fuji");
    write(home / "lmu/Fuji Speedway/mine.svm", "so the game lists this folder");
    EXPECT_EQ(resolve_lmu_track_folder(home / "lmu", "Fuji Speedway"), "Fuji Speedway");
}

}
}

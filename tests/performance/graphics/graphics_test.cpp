/*
 * Checks how the graphics files of several racing games are read into one common settings record.
 * The files are written into a made-up Steam library, in the folders where the reader looks for
 * them. A test hands a list of cases to expect_all, which writes each text to the same file and
 * lets expect read the game's settings and compare. Files stay in place between the cases and
 * calls of a test, so a later call also runs with what earlier ones wrote.
 */
#include "base/record/json_tree.h"
#include "performance/graphics/read_graphics.h"
#include "performance/made_up_steam.h"

#include <gmock/gmock.h>

namespace {

namespace fs = std::filesystem;
using testing::StartsWith;

// A file, and some of the fields that it gives; or how its error begins.
struct Case {
    // An expected text that begins with "{" is a JSON object of fields; otherwise it is the
    // beginning of an error.
    std::string text, expected;
};

class Graphics : public MadeUpSteam {
protected:
    // Read through a lambda at the time of the call, so a test can change it between two calls of
    // expect.
    bool has_acc = false;

    // Under Proton each game has its own Windows drive, kept below compatdata in a folder named by
    // its Steam id. This is the user's home folder on that drive.
    [[nodiscard]] Path profile(const std::string& steam_id) const {
        return steamapps / "compatdata" / steam_id / "pfx/drive_c/users/steamuser";
    }

    void expect(const std::string& game, const std::string& expected) {
        const auto settings = performance::read_graphics_settings(game, {home, [this] { return has_acc; }});
        if (!expected.starts_with('{')) {
            // If reading succeeds where an error was expected, "no error" is compared instead, so
            // the test fails without touching a missing error.
            EXPECT_THAT(settings ? "no error" : settings.error().text, StartsWith(expected));
            return;
        }
        // ASSERT leaves this helper only; the calling test goes on with its next case.
        ASSERT_TRUE(settings) << settings.error().text;
        const Json found = to_json_tree(*settings), wanted = Json::parse(expected);
        // Fields that the case does not name are not compared, but a named one has to match as a
        // whole, so "raw_settings":{} means that nothing was left over.
        for (const auto& [field, value] : wanted.items()) EXPECT_EQ(found.at(field), value) << field;
    }

    void expect_all(const std::string& game, const Path& file, const std::vector<Case>& cases) {
        for (const auto& [text, expected] : cases) {
            // Names the failing case by its text, cut short because some of the logs are longer
            // than 65,000 characters.
            SCOPED_TRACE(text.substr(0, 200));
            write(file, text);
            expect(game, expected);
        }
    }
};

TEST_F(Graphics, says_what_is_missing) {
    expect("ACC", "Config not found: ACC menuSettings.json not found");
    expect("AC", "Config not found: AC video.ini not found");
    expect("AC_EVO", "Config not found: AC Evo logs directory not found");
    expect("LMU", "Config not found: LMU Settings.JSON not found");
    expect("IRACING", "Config not found: iRacing renderer INI not found");
    expect("RACEROOM", "Config not found: RaceRoom graphics_options.xml not found");
    expect("F1", "Config not found: F1 hardware_settings_config.xml not found");
    expect("AMS2", "Config not found: AMS2 graphics config not found");
    // Names are matched by exact case: IRACING is known above, iRacing is not.
    expect("iRacing", "Graphics parsing not supported for game: iRacing");

    // From here on the games count as installed while their settings files are still absent, which
    // has to change the message.
    has_acc = true;
    write_manifest("244210", "assettocorsa");
    write(steamapps / "common/assettocorsa/acs.exe", "");
    write_manifest("2399420", "../..");
    write(lmu / "Le Mans Ultimate.exe", "");
    for (const std::string game : {"ACC", "AC", "LMU"})
        expect(game, "Config not found: " + game + " is installed but");
}

// The two groups of options can hold the same field. With gfxPreset 4 in graphicOptions the custom
// value wins, so shadowQuality 3 against 0 gives Low, and an unusable "x" falls back to the other
// group. With preset 2 the order is reversed: aMDFSREnable 0 beats the custom 1, and frameLimit 90
// is still taken from the custom group because the other has none. If both upscalers are on, DLSS
// wins.
TEST_F(Graphics, of_acc) {
    // Odd values are converted or replaced, rarely refused. "+3" counts as 3, but 3.0 and " 0" do
    // not count as levels. The frame limit 4294967301 is 2^32 + 5 and comes out as 5. "nan"
    // becomes null, and a resolution without y keeps 1080. Wrong structure is an error instead: a
    // list as resolution, a field given twice, or options that are null. A file that is not UTF-8
    // is reported as not found, with its path.
    expect_all(
        "ACC", profile("805550") / "Documents/Assetto Corsa Competizione/config/menuSettings.json",
        {{R"({"graphicOptions":{}})",
          R"({"game":"ACC","resolution_x":1920,"fullscreen_mode":"Borderless","textures":"High","anti_aliasing":"Taa",
             "temporal_aa":true,"upscaler":"None","mirror_fps_cap":30,"mirror_distance":300,"max_visible_cars":20,
             "car_lod":50,"bloom_level":0.5,"preset_level":null,"raw_settings":{}})"},
         {R"({"graphicOptions":{"shadowQuality":"+3","textureQuality":3.0,"effectsQuality":-1,"foliageQuality":" 0",
             "materialsQuality":false,"frameLimit":4294967301,"useFullscreen":" TRUE ","useTripleScreen":"yes",
             "pixelDensity":"nan","bloomLevel":true,"resolution":{"x":2560},"isAATemporal":0,"antiAliasingQuality":1}})",
          R"({"shadows":"Epic","textures":"High","effects":"Medium","foliage":"High","materials":"Low","frame_limit":5,
             "fullscreen_mode":"Fullscreen","is_triple_screen":false,"pixel_density":null,"bloom_level":1,
             "resolution_x":2560,"resolution_y":1080,"temporal_aa":false,"anti_aliasing":"Fxaa"})"},
         {R"({"graphicOptions":{"gfxPreset":4,"shadowQuality":3,"textureQuality":0},
             "customGraphicOptions":{"shadowQuality":0,"textureQuality":"x","dLSSEnable":1,"aMDFSREnable":1,"dLSSQuality":3}})",
          R"({"shadows":"Low","textures":"Low","upscaler":"DlssUltraPerformance","raw_settings":{"gfxPreset":4}})"},
         {R"({"graphicOptions":{"gfxPreset":2,"aMDFSREnable":0},
             "customGraphicOptions":{"gfxPreset":4,"aMDFSREnable":1,"aMDFSRQuality":1,"frameLimit":90}})",
          R"({"preset_level":2,"upscaler":"None","upscaler_quality":1,"frame_limit":90})"},
         {R"({"customGraphicOptions":{"aMDFSREnable":1}})", R"({"upscaler":"FsrPerformance"})"},
         {R"({"graphicOptions":{"resolution":[1,2]}})", "Parse error: invalid type"},
         {R"({"graphicOptions":{"frameLimit":1,"frameLimit":2}})",
          "Parse error: duplicate field `frameLimit`"},
         {R"({"graphicOptions":null})", "Parse error: No graphics options found"},
         {R"({"graphicOptions":{)", "Parse error: "},
         {"\xFF", "Config not found: /"}});
}

// Sections and keys are matched without regard to case, and the last of two equal keys wins:
// WIDTH=wide replaces width=2560, and since it is no number the result is the default 1920. A
// byte-order mark, CRLF, spaces around "=" and comments after "#" or ";" are accepted. An empty
// file gives defaults, not an error.
TEST_F(Graphics, of_ac) {
    // Several values are derived. A mirror SIZE of 0.7 is a factor of 1000 and gives 700, while
    // 512 gives a distance of 0. FPS_CAP_MS is a frame time, so 1000 / 16.666667 gives 60, and 0
    // gives a limit of 0 instead of a division by zero. FXAA=on outranks AASAMPLES=16. Keys also
    // occur in a second spelling, such as SHADOW_MAP_SIZE for SHADOWMAPSIZE.
    expect_all(
        "AC", profile("244210") / "Documents/Assetto Corsa/cfg/video.ini",
        {{"",
          R"({"game":"AC","fullscreen_mode":"Windowed","shadows":"High","textures":"Medium","effects":"Medium",
                 "post_process":"High","mirror_quality":"Medium","mirror_distance":400,"max_visible_cars":24})"},
         {"\xEF\xBB\xBF[video]\r\nwidth=2560\r\nWIDTH=wide\r\nHEIGHT = "
          "+1440\r\nFullScreen=Yes\r\nFPSCAPLIMIT=90\r\n"
          "[QUALITY]\nSHADOWMAPSIZE=1024\nANISOTROPIC=8\nAASAMPLES=16\nFXAA=on\nWORLDDETAIL=-1\n"
          "[MIRROR]\nSIZE=0.7\n[CUBEMAP]\nFACESPERFRAME=3\n[ASSETTO_CORSA]\nCAMERAMODE=triple\n#CAMERAMODE=x",
          R"({"resolution_x":1920,"resolution_y":1440,"fullscreen_mode":"Fullscreen","frame_limit":90,"shadows":"Medium",
             "materials":"High","anti_aliasing":"Fxaa","foliage":"Epic","mirror_distance":700,"mirror_quality":"High",
             "effects":"High","is_triple_screen":true,
             "raw_settings":{"anisotropic":8,"cubemapFacesPerFrame":3,"cameraMode":"triple"}})"},
         {"[MIRROR]\nSIZE=0.3\nHQ=1",
          R"({"mirror_quality":"Epic","mirror_resolution":"High","mirror_distance":300})"},
         {"[VIDEO]\nSHADOW_MAP_SIZE=4096\nFPS_CAP_MS=16.666667\nAASAMPLES=4\n[CAMERA]\nMODE=TRIPLE ; DEFAULT "
          "| TRIPLE\n"
          "[MIRROR]\nSIZE=512\n[POST_PROCESS]\nENABLED=0\n[EFFECTS]\nMOTION_BLUR=6\n[ASSETTOCORSA]\nWORLD_"
          "DETAIL=1",
          R"({"shadows":"Epic","frame_limit":60,"anti_aliasing":"Msaa4x","is_triple_screen":true,"mirror_distance":0,
             "mirror_quality":"Low","post_process":"Low","motion_blur":true,"view_distance":"Medium"})"},
         {"[VIDEO]\nFPS_CAP_MS=0", R"({"frame_limit":0})"},
         {"\xFF\xFE[", "Parse error: Failed to read AC video.ini: "}});
}

// Puts each message on a log line of its own, so the reader has to strip the prefix and the CRLF
// to get at the settings.
std::string evo_log(std::initializer_list<std::string> messages) {
    std::string log;
    for (const std::string& message : messages)
        log += "[12:00:00.000] [rendering] [info] " + message + "\r\n";
    return log;
}

TEST_F(Graphics, of_ac_evo) {
    const Path logs = profile("3058630") / "Saved Games/ACE/Logs";
    // The folder now exists but holds no log, which is a different error from a missing folder.
    write(logs / "notes.txt", "");
    expect("AC_EVO", "Config not found: No log-*.txt files in \"/");
    write(logs / "log-9.txt", evo_log({"Video Settings"}));
    // log-9 sorts after log-1 but is made an hour older, so the cases below pass only if the log
    // is chosen by its time and not by its name.
    fs::last_write_time(home / logs / "log-9.txt", fs::file_time_type::clock::now() - std::chrono::hours(1));

    // The dump is spread over log lines and is not valid JSON as a whole: commas are missing and
    // there is no outer brace.
    const std::string block =
        evo_log({"Video Settings", R"("display": {)", R"(  "child_width": 2560,)",
                 R"(  "render_width": 1920,)", R"(  "is_fullscreen": false,)", R"(  "v_sync": "On")", "},",
                 R"("graphics": {)", R"("overallGraphics": "videoOptionEpic",)",
                 R"("grass": "Grass_VeryHigh",)", R"("depthOfField": "Dof_high",)", R"("upscaling": {)",
                 R"("mode": "Upscaling_FSR3",)", R"("fsr3_preset": "FSR3_Balanced")", "}",
                 R"("volumetricsQuality": "V_High")", "}", "Video Settings - Display", R"("late": 1)"});
    // render_scale is 1920 / 2560 = 75 percent, and preset level 4 comes from videoOptionEpic.
    const std::string fields =
        R"({"game":"AC_EVO","resolution_x":2560,"render_scale":75,"fullscreen_mode":"Windowed","vsync":true,
            "preset_level":4,"foliage":"Epic","post_process":"Medium","upscaler":"FsrBalanced","upscaler_quality":2,
            "anti_aliasing":"Fsr","volumetric_fog":2,"max_visible_cars":20,"motion_blur":false})";
    // The heading has to match the whole message, so "Video Settings loaded" starts no block. In
    // the second case the block after the first one does not change the width. In the third an
    // invalid byte turns into U+FFFD, and the memory message ends the block, so "b" is not among
    // the raw settings.
    expect_all("AC_EVO", logs / "log-1.txt",
               {{evo_log({"Video Settings loaded"}), "Parse error: No 'Video Settings' block found"},
                {evo_log({"Video Settings loaded"}) + block
                     + evo_log({"Video Settings", R"("display.child_width": 1)"}),
                 fields},
                {evo_log({"Video Settings", "\"a\": \"\xFF\"", "QueryVideoMemoryInfo", R"("b": 2)"}),
                 R"({"fullscreen_mode":"Fullscreen","raw_settings":{"a":"\ufffd"}})"}});
    // The heading line is 50 bytes long. Starting it at 65,484 to 65,523 moves the cut at 65,536
    // from two bytes past its end back into its timestamp, passing between CR and LF on the way.
    for (std::size_t before = 65'536 - 52; before < 65'536 - 12; ++before)  // across two pieces
        expect_all("AC_EVO", logs / "log-1.txt", {{std::string(before, '\n') + block, fields}});
}

TEST_F(Graphics, of_lmu) {
    write_manifest("2399420", "LMU");
    const Path data = steamapps / "common/LMU/UserData";
    // Keys count with or without a section, and lines after "//" are skipped. RenderScale 0.58 is
    // turned into 58 percent. WindowedMode=1 means Windowed unless Borderless=1 is there too.
    expect_all(
        "LMU", data / "Config_DX11.ini",
        {{"VideoResW=2560\nWindowedMode=1\nBorderless=1\nUpscaleMethod=1\nRenderScale=0.58\n//VideoResW=1",
          R"({"game":"LMU","source_file":null,"resolution_x":2560,"fullscreen_mode":"Borderless","render_scale":58,
             "upscaler":"FsrBalanced","shadows":"High","max_visible_cars":12,"mirror_distance":150,"raw_settings":{}})"},
         {"[COMPONENTS]\nWindowedMode=1\nMSAA=2\nVSyncMode=2\nEPostProcessingSettings=1",
          R"({"fullscreen_mode":"Windowed","anti_aliasing":"Msaa2x","vsync":true,"post_process":"Medium"})"}});
    // The ini file from above is still there, but the JSON file now decides. Its two layouts use
    // different scales: Shadows 3 is Epic at the top level and High inside "Graphic Options". A
    // whole number written as 90.0 is accepted, while 3.5 as a level and a key given twice are
    // parse errors.
    expect_all(
        "LMU", data / "player/settings.json",
        {{R"({"Shadows":3,"Track Detail":-1,"MSAA":3,"UseFXAA":1,"Rearview_Back_Clip":201,"Opponent Detail":5,
             "Motion Blur":2,"Screen Space Ambient Occlusion":true})",
          R"({"shadows":"Epic","foliage":"Epic","anti_aliasing":"Fxaa","mirror_quality":"Epic","car_lod":5,
             "motion_blur":false,"raw_settings":{"ssao":true}})"},
         {R"({"Graphic Options":{"Shadows":3,"Special FX":0,"Max Framerate":90.0,"Rearview_Back_Clip":0.0,
             "Max Visible Vehicles":"all"}})",
          R"({"shadows":"High","effects":"Low","frame_limit":90,"anti_aliasing":"Msaa2x","mirror_quality":"Medium",
             "mirror_distance":150,"max_visible_cars":12})"},
         {R"({"Shadows":3.5})", "Parse error: LMU Settings.JSON: "},
         {R"({"Shadows":1,"Shadows":1})", "Parse error: LMU Settings.JSON: "}});
}

TEST_F(Graphics, of_iracing) {
    const Path folder = profile("266410") / "Documents/iRacing";
    // Of the two limits FPSMax is used and not MaxFPS. Mirrors=off outranks MirrorDetail=3, and an
    // infinite DrawDistance is kept as null, since JSON has no infinity.
    expect_all(
        "IRACING", folder / "rendererDX11OpenVR.ini",
        {{"[A]\nMaxFPS=60\nFPSMax=144 ; "
          "fast\nFullScreen=1\nFullScreen=enabled\nBorder=On\nFSR=1\nFXAA=1\nshadowdetail=0\n"
          "[B]\nShadowResolution=4096\nMirrors=off\nMirrorDetail=3\nDrawDistance=inf\nBloom=yes",
          R"({"game":"iRacing","frame_limit":144,"fullscreen_mode":"Borderless","anti_aliasing":"Fsr","shadows":"High",
             "upscaler":"FsrBalanced","shadow_distance":"Epic","mirror_quality":"Low","max_visible_cars":63,
             "bloom_level":1,"raw_settings":{"drawDistance":null}})"}});
    // The monitor file is read although the OpenVR one still exists. The width follows the mode:
    // windowedWidth when fullScreen is 0, fullScreenWidth when it is 1. LimitFrameRate=0 gives a
    // limit of 0 whatever DesiredFPSLimit says. Values under [Replay Graphics] must not leak in,
    // so the car count stays 64 and there is no upscaler, yet the same ResolutionScaling=2 outside
    // that section gives one.
    expect_all(
        "IRACING", folder / "rendererDX11Monitor.ini",
        {{"[Display]\nfullScreen=0\nborder=0\nfullScreenWidth=1920\nwindowedWidth=7680\n[MonitorSetup]"
          "\nNumMonitors=3\n"
          "[Graphics Options]\nMaxCarsToDraw=64  \t; "
          "cars\nDesiredFPSLimit=84\nLimitFrameRate=1\nAASamples=4\n"
          "MotionBlurStrength=2\nWeekendDetail=1\n[Replay Graphics]\nMaxCarsToDraw=40\nResolutionScaling=2",
          R"({"fullscreen_mode":"Borderless","resolution_x":7680,"is_triple_screen":true,"max_visible_cars":64,
             "frame_limit":84,"anti_aliasing":"Msaa4x","motion_blur":true,"foliage":"Medium","upscaler":"None"})"},
         {"fullScreen=1\nfullScreenWidth=2560\nDesiredFPSLimit=84\nLimitFrameRate=0\nResolutionScaling=2",
          R"({"fullscreen_mode":"Fullscreen","resolution_x":2560,"frame_limit":0,"upscaler":"FsrBalanced"})"},
         {"border=1", R"({"fullscreen_mode":"Windowed"})"}});
}

TEST_F(Graphics, of_raceroom) {
    const Path folder = profile("211500") / "Documents/My Games/SimBin/RaceRoom Racing Experience/UserData";
    // An empty file gives defaults, but tags that do not match are an error. The second, empty
    // screenWidth does not erase the 2560 before it, whose spaces are trimmed. msaa 16 is held to
    // Msaa8x. The 5 in visibleCars follows a child element and is not taken, so 20 remains.
    expect_all(
        "RACEROOM", folder / "graphics_options.xml",
        {{"", R"({"game":"RaceRoom","fullscreen_mode":"Borderless","shadows":"Medium","textures":"High",
                 "effects":"Medium","mirror_quality":"Medium","car_lod":0,"raw_settings":{}})"},
         {R"(<?xml version="1.0"?><o><screenWidth type="uint32"> 2560 </screenWidth><screenWidth/><windowMode>1</windowMode>
            <shadows>1</shadows><msaa>16</msaa><trackLod>3</trackLod><carTextureQuality>1</carTextureQuality>
            <trackTextureQuality>3</trackTextureQuality><mirrorQuality>5</mirrorQuality><tripleScreen>TRUE</tripleScreen>
            <visibleCars><x/>5</visibleCars><sharpening>0.25</sharpening><specular>0</specular></o>)",
          R"({"resolution_x":2560,"fullscreen_mode":"Fullscreen","shadows":"Low","anti_aliasing":"Msaa8x","foliage":"Epic",
             "textures":"Epic","materials":"Medium","mirror_quality":"High","is_triple_screen":true,"max_visible_cars":20,
             "raw_settings":{"sharpening":0.25,"specular":false}})"},
         {"<a></b>", "Parse error: RaceRoom XML parse error: "}});
}

TEST_F(Graphics, of_f1) {
    // The year serves both as Steam id and in the folder name, so the file is found without the
    // game's real id.
    const auto file = [&](const std::string& year) {
        return profile(year) / ("Documents/My Games/F1 " + year)
               / "hardwaresettings/hardware_settings_config.xml";
    };
    // DLSS wins over TAA when both are on. A switched-off limiter gives 0 although its value still
    // says 120, and the element is found even when it is the root.
    expect_all(
        "F1", file("24"),
        {{R"(<c><resolution width="2560" vsync="true" frameRateLimiterEnabled="true" frameRateLimiterValue="120"/>
            <antialiasing taa="true" dlss="true" fsr3="0" xess="false"/></c>)",
          R"({"game":"F1","resolution_x":2560,"fullscreen_mode":"Fullscreen","vsync":true,"frame_limit":120,
             "upscaler":"DlssBalanced","anti_aliasing":"Dlss"})"},
         {R"(<resolution frameRateLimiterEnabled="false" frameRateLimiterValue="120"/>)",
          R"({"frame_limit":0})"}});
    // The file for 24 is still there, but the one for 25 is read. It names things differently:
    // frameLimit sits on directx, and fsr is kept under fsr3 in the raw settings. The case of
    // graphicsSettings does not matter.
    expect_all(
        "F1", file("25"),
        {{R"(<c><directx fullScreen="false" frameLimit="60"/><graphicssettings dlss="0" fsr="7" casSharpening="0.5"/></c>)",
          R"({"fullscreen_mode":"Borderless","frame_limit":60,"upscaler":"FsrBalanced","upscaler_quality":7,
             "raw_settings":{"dlss":0,"fsr3":7,"casSharpening":0.5}})"},
         {R"(<graphicsSettings xess="4" taa="0"/>)",
          R"({"upscaler":"XessUltraPerformance","anti_aliasing":"Taa","temporal_aa":false})"},
         {R"(<graphicsSettings taa="false"/>)", R"({"anti_aliasing":"Off"})"},
         {"<c a=", "Parse error: XML parse error: "}});
}

TEST_F(Graphics, of_ams2) {
    // Properties are found by their name whatever the order of the attributes, and one without a
    // name is passed over. 4294969856 is 2^32 + 2560 and comes out as 2560. A level of -1 gives
    // Low here, while the same number for the world detail of AC gives Epic, so the readers cannot
    // share one rule for it. MSAA and Anti Alias 3 can both be on: the first sets the method, the
    // second temporal_aa.
    expect_all(
        "AMS2", profile("1066890") / "Documents/Automobilista 2/graphicsconfigopenvrdx11.xml",
        {{R"(<c><prop name="Resolution X" int="4294969856"/><prop int="2" name="Full Screen"/><prop name="MSAA" int="4"/>
            <prop name="Anti Alias" int="3"/><prop name="Shadow Detail" int="-1"/><prop name="Grass" int="5"/>
            <prop name="V Cars" int="30"/><prop name="V Cars" float="31"/><prop int="1"/></c>)",
          R"({"game":"AMS2","resolution_x":2560,"fullscreen_mode":"Borderless","anti_aliasing":"Msaa4x","temporal_aa":true,
             "shadows":"Low","foliage":"Epic","effects":"High","max_visible_cars":20,"raw_settings":{"grass":5}})"},
         {R"(<prop name="Anti Alias" int="2"/>)", R"({"anti_aliasing":"Fxaa","foliage":"Medium"})"},
         {"<a></b>", "Parse error: AMS2 XML parse error at position "}});
}

}

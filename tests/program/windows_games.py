"""The games where they lie on a real Windows: installed by a Steam that has a second library on another drive, with the
user's documents in OneDrive and his saved games moved as well. `./test windows` runs it."""
import json
import unittest

import under_wine
from program import Program, wait_until
from test_driving import tell
from test_game import simulator

DOCUMENTS, SAVED_GAMES = "OneDrive/Documents", "Elsewhere"
SHELL_FOLDERS = r"HKCU\Software\Microsoft\Windows\CurrentVersion\Explorer\User Shell Folders"
LIBRARY = "rFactor2SharedMemoryMapPlugin64.dll"
# Its program, its car, and where the setup for that appears. AC EVO gets none without the game's own data.
GARAGES = {
    "acc": ("AC2-Win64-Shipping.exe", None,
            f"{DOCUMENTS}/Assetto Corsa Competizione/Setups/porsche_992_gt3_r/Spa/Corvex Practice Dry *.json"),
    "ac": ("acs.exe", None, f"{DOCUMENTS}/Assetto Corsa/setups/*/spa/Corvex Practice Dry *.ini"),
    "raceroom": ("RRRE64.exe", "BMW M4 GT3", f"{DOCUMENTS}/My Games/SimBin/RaceRoom Racing Experience/UserData/CarSetups/"
                 "Spa-Francorchamps/Grand Prix/BMW M4 GT3_Corvex Practice Dry *.svm"),
    "lmu": ("Le Mans Ultimate.exe", None, "Le Mans Ultimate/UserData/player/Settings/*/Corvex Practice Dry *.svm"),
}
# Each game's own file, with as little in it as it takes
GRAPHICS = {
    "ACC": (f"{DOCUMENTS}/Assetto Corsa Competizione/Config/menuSettings.json", '{"graphicOptions":{}}'),
    "AC": (f"{DOCUMENTS}/Assetto Corsa/cfg/video.ini", ""),
    "AC_EVO": (f"{SAVED_GAMES}/ACE/Logs/log-1.txt", "[12:00:00.000] [rendering] [info] Video Settings\n" * 2),
    "IRACING": (f"{DOCUMENTS}/iRacing/rendererDX11Monitor.ini", ""),
    "AMS2": (f"{DOCUMENTS}/Automobilista 2/graphicsconfigdx11.xml", "<Data/>"),
    "F1": (f"{DOCUMENTS}/My Games/F1 25/hardwaresettings/hardware_settings_config.xml", "<hardware_settings_config/>"),
    "RACEROOM": (f"{DOCUMENTS}/My Games/SimBin/RaceRoom Racing Experience/UserData/graphics_options.xml", "<options/>"),
    "LMU": ("Le Mans Ultimate/UserData/player/Settings.JSON", "{}"),
}


class Games(unittest.TestCase):
    @classmethod
    def setUpClass(cls):
        cls.installed = under_wine.install_steam()
        for name, folder in ("Personal", DOCUMENTS), ("{4C5C32FF-BB9D-43B0-B5B4-2D72E54EAAA4}", SAVED_GAMES):
            windows_path = folder.replace("/", "\\")
            under_wine.run("reg", "add", SHELL_FOLDERS, "/v", name, "/t", "REG_EXPAND_SZ", "/d",
                           rf"%USERPROFILE%\{windows_path}", "/f")
            (under_wine.user_folder() / folder).mkdir(parents=True, exist_ok=True)

    def folder_of(self, place):
        return self.installed if place.startswith("Le Mans") else under_wine.user_folder()

    def test_setups_lie_where_each_game_looks(self):
        for game, (program_name, car, place) in GARAGES.items():
            with self.subTest(game), Program() as program:
                program.wait_for_log("Main window shown")
                driving = self.enterContext(simulator(game, "--kind", "practice", "--cars", "2", *(["--car", car] if car else []),
                                                      named=program_name))
                self.addCleanup(driving.kill)
                tell(driving, "box")
                program.connect(game)
                wait_until(lambda: next(self.folder_of(place).glob(place), None), 60, place)
                driving.kill()

    def test_graphics_are_read_and_the_plug_in_gets_into_its_game(self):
        for place, text in GRAPHICS.values():
            file = self.folder_of(place) / place
            file.parent.mkdir(parents=True, exist_ok=True)
            file.write_text(text)
        game = self.installed / "Le Mans Ultimate"
        with Program() as program:
            for code, (place, _) in GRAPHICS.items():
                read = program.command("get_graphics_settings", game=code)
                self.assertTrue(read["source_file"].replace("\\", "/").endswith(place), (code, read["source_file"]))
            self.assertEqual(program.command("get_acc_hook_status"), "not_installed")

            status = program.command("check_lmu_plugin_status")
            self.assertEqual(status["game_path"], r"D:\SteamLibrary\steamapps\common\Le Mans Ultimate")
            self.assertFalse(status["dll_installed"])
            (game / "Plugins").mkdir()
            (game / "Plugins" / LIBRARY).write_text("the driver's own")
            self.assertTrue(program.command("install_lmu_plugin")["success"])
            plugins = json.loads((game / "UserData/player/CustomPluginVariables.JSON").read_text())
            self.assertEqual(plugins[LIBRARY][" Enabled"], 1)


if __name__ == "__main__":
    unittest.main()

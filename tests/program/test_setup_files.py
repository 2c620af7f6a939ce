import json
import pathlib
import tempfile
import time
import unittest

from program import Program, wait_until
from test_driving import drive, tell
from test_game import simulator
from test_setup_findings import ACC, rows


def make_steam_library(home):
    """With the five games that setup files are written for."""
    steam = home / ".steam/steam/steamapps"
    (steam / "common/Le Mans Ultimate").mkdir(parents=True)
    for game in "805550", "244210", "3058630", "2399420", "211500":
        for folder in "Documents", "Saved Games":
            (steam / "compatdata" / game / "pfx/drive_c/users/steamuser" / folder).mkdir(parents=True)


class SetupFiles(unittest.TestCase):
    """The real program, with a Steam library in which each game has been started once."""

    def setUp(self):
        self.home = pathlib.Path(tempfile.mkdtemp())
        make_steam_library(self.home)
        self.program = self.enterContext(Program(data=tempfile.mkdtemp(), HOME=str(self.home)))

    def start(self, game, *lines):
        self.enterContext(game)
        self.addCleanup(game.kill)
        for line in lines:
            tell(game, line)
        return game

    def file(self, pattern):
        return wait_until(lambda: next(self.home.glob(f".steam/**/{pattern}"), None), 120, pattern)

    def offered(self, words):
        return len(rows(self.program, f"SELECT 1 FROM coaching_tips WHERE text LIKE '%{words}%'"))

    def test_hot_brakes_in_one_session_open_the_ducts_for_the_next(self):
        def duct():
            return json.loads(file.read_text())["advancedSetup"]["aeroBalance"]["brakeDuct"][0]

        practice = "--kind", "practice", "--laps", "60"
        game = self.start(drive("acc", *practice, named=ACC), "box", "set front_brakes 760")
        file = self.file("porsche_992_gt3_r/Spa/Corvex Practice Dry 22C.json")
        self.assertEqual(wait_until(lambda: self.program.command("get_garage_setup"), what="its name"), file.stem)
        before = duct()
        wait_until(lambda: self.offered("Load the Corvex setup"), what="the ready line")
        tell(game, "go")
        wait_until(lambda: rows(self.program, "SELECT 1 FROM setup_issues WHERE issue_type = "
                                              "'brake_ducts_too_restricted' AND lap_number > 5"), 180, "five laps")
        tell(game, "quit")
        game.communicate()  # the next one wants its ports
        self.program.wait_for_log("Disconnected from acc")

        self.start(drive("acc", *practice, named=ACC), "box")
        wait_until(lambda: duct() == before + 1, 120, "the wider duct")
        change = wait_until(lambda: next((each for each in self.program.command("get_applied_setup_changes")
                                          if each["applied_parameter"] == "brake_duct_front"), None), what="the change")
        self.assertEqual((change["applied_before"], change["applied_after"]), (before, before + 1))

    def test_files_follow_the_switch_the_weather_and_the_session(self):
        def fuel(weather):
            setup = json.loads(self.file(f"Spa/Corvex Race {weather} *.json").read_text())
            return setup["basicSetup"]["strategy"]["fuel"]

        def new_session(kind, *lines):
            known = self.program.log().count("Session change detected")
            for line in f"new-session {kind}", *lines:
                tell(game, line)
            wait_until(lambda: self.program.log().count("Session change detected") > known, what=f"the {kind}")

        def switch(on):
            self.program.command("update_config", updates={"setup_engineer": {"auto_apply_enabled": on}})

        wet, dry = ("set rain 3", "set water 3"), ("set rain 0", "set water 0")
        switch(on=False)
        game = self.start(simulator("acc", "--kind", "practice", "--cars", "1", "--laps", "10", named=ACC), "box")
        self.program.wait_for_log("Session change detected")
        new_session("race", *wet)
        new_session("practice", *dry, "set air 0")
        time.sleep(10)
        self.assertEqual(list(self.home.glob(".steam/**/*.json")), [])

        switch(on=True)
        time.sleep(10)
        self.assertEqual(list(self.home.glob(".steam/**/*.json")), [], "the game tells no temperature yet")
        tell(game, "set air 22")
        self.file("Corvex Practice Dry 22C.json")
        self.assertEqual(self.program.log().count("Session change detected"), 3)
        for line in wet:
            tell(game, line)
        self.file("Corvex Practice Wet 22C.json")

        new_session("qualifying", *dry)
        new_session("race")
        self.assertEqual((fuel("Dry"), fuel("Wet")), (46, 46), "by the thirst that the baseline knows; the file counts from 2 l")
        for line in wet:
            tell(game, line)
        self.program.wait_for_log("CVX-2504")
        new_session("race", *dry, "set time_left 200")
        self.program.wait_for_log("Skipping race fuel auto-export")
        wait_until(lambda: fuel("Dry") == 68, what="the usual fuel")

    def test_le_mans_ultimate_keeps_the_clicks_of_its_garage(self):
        self.start(simulator("lmu", "--kind", "practice", "--cars", "1", named="Le Mans Ultimate.exe"), "box")
        self.program.connect("lmu")
        for kind in "Practice", "Race":
            file = self.file(f"Corvex {kind} Dry *.svm").read_text()
            for line in ("RideHeightSetting=3", "SpringSetting=13", "SlowBumpSetting=19", "FastReboundSetting=36",
                         "FrontAntiSwaySetting=9", "DiffPreloadSetting=3", "RWSetting=5"):
                self.assertIn(f"\n{line}\n", file, kind)

    def test_raceroom_gets_a_file_from_its_menus_and_another_for_the_race(self):
        game = self.start(simulator("raceroom", "--cars", "2", "--car", "Porsche 911 GT3 R", named="RRRE64.exe"), "menu")
        self.program.connect("raceroom")
        self.file("Porsche 911 GT3 R_Corvex Practice Dry 20C.svm")
        tell(game, "resume")
        self.file("Porsche 911 GT3 R_Corvex Race Dry *")

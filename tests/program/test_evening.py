"""A driver's first evening in short, and how the next one opens. What each part does is tested elsewhere; here they
work at the same time, and hand on to each other."""
import itertools
import json
import pathlib
import tempfile
import unittest

from hub import Hub
from program import wait_until
from test_driving import drive, store, tell
from test_overlays import shown
from test_game import simulator
from test_questions import FUEL, Listening
from test_voice import Speaking

VOICE = 1  # how far the stand-in's usual voice is off the letters


class Evening(unittest.TestCase):
    def practise(self):
        game = self.enterContext(drive("acc", "--kind", "practice", "--laps", "99", named="AC2-Win64-Shipping.exe"))
        self.addCleanup(game.kill)
        return game

    def lose_time_at_la_source(self, program):
        """As the coach would have noted it, had it seen the laps at their real speed."""
        with store(program) as db:
            session = db.execute("SELECT session_id, car_name, track_name FROM sessions").fetchone()
            db.execute("DELETE FROM coaching_session_cause_losses")
            db.execute("DELETE FROM coaching_session_loss_contexts")
            db.execute("INSERT INTO coaching_session_loss_contexts (session_id, car, track) VALUES (?, ?, ?)", session)
            db.execute("INSERT INTO coaching_session_cause_losses (session_id, car, track, segment, corner_name, cause_kind, "
                       "measured_loss_s, pass_count, ranked_first_count, source, action_args_json, geometry_epoch) VALUES "
                       "(?, ?, ?, 1, 'La Source', 'loop.action.brake_later', 2, 4, 4, 'delta', '{\"m\":\"30\"}', "
                       "(SELECT MAX(learned_at) FROM learned_corners))", session)

    def test_from_an_empty_folder_to_the_next_days_briefing(self):
        home = pathlib.Path(tempfile.mkdtemp())
        (home / ".steam/steam/steamapps/compatdata/805550/pfx/drive_c/users/steamuser/Documents").mkdir(parents=True)
        with Hub() as hub, Listening(new=True, model=False, HOME=str(home), **hub.environment()) as program:
            program.go_through_first_start()
            program.command("set_overlay_enabled", overlayName="fuel", enabled=True)

            game = self.practise()
            program.hears("I'm Tev", offset=VOICE)
            wait_until(lambda: next(home.glob(".steam/**/Spa/Corvex Practice Dry *.json"), None), what="the setup")
            wait_until(lambda: shown("Fuel Monitor"), what="the overlay")
            program.radio(FUEL)
            program.hears_one_of("liters|one more lap", offset=VOICE)
            laps = (told["time_ms"] / 1000 for told in map(json.loads, game.stdout) if told["what"] == "lap")
            third, _ = itertools.islice(laps, 2, 4)
            tell(game, "quit")
            program.wait_for_log("Disconnected from acc")
            program.click("a[href='/review/sessions']")
            program.wait_for_page("Spa-Francorchamps", f"{third // 60:.0f}:{third % 60:06.3f}", "I'm Tev")

            program.stop()
            self.lose_time_at_la_source(program)
            game = self.practise()
            next(told for told in map(json.loads, game.stdout) if told["what"] == "sector")
            for line in "box", "set speed_up 2":
                tell(game, line)
            program.start()
            wait_until(lambda: program.command("get_telemetry"), what="a frame")
            tell(game, "go")  # on an out-lap
            program.hears_one_of("(?i)last time, .*La Source", 90, offset=VOICE)

    def test_in_iracing_the_garage_and_the_green_light_begin_no_session(self):
        self.practise_and_race("iracing", "iRacingSim64DX11.exe")

    def test_in_raceroom_a_lap_is_told_by_its_last_sector(self):
        self.practise_and_race("raceroom", "RRRE64.exe")

    def practise_and_race(self, name, program_name):
        """Two runs with a look at the setup in between, then a race from the grid to its result."""
        own_car = 3

        def wait_for_lap(number):
            """Its time, s"""
            for told in map(json.loads, game.stdout):
                if (told["what"], told.get("car"), told.get("lap")) == ("lap", own_car, number):
                    return told["time_ms"] / 1000

        with Speaking() as program:
            game = self.enterContext(simulator(name, "--kind", "practice", "--cars", "4", "--runs", "2,1", "--speed-up", "20",
                                               named=program_name))
            self.addCleanup(game.kill)
            driven = [wait_for_lap(1), wait_for_lap(2)]
            wait_for_lap(3)  # into the pits
            tell(game, "menu")
            wait_until(lambda: program.command("get_telemetry"), what="a frame")
            tell(game, "resume")
            driven.append(wait_for_lap(4))
            wait_for_lap(5)
            tell(game, "set speed_up 8")  # of a race that lasts less than a minute no result is said
            tell(game, "new-session --kind race --cars 4 --laps 4 --formation-lap 1")
            wait_for_lap(4)
            program.wait_for_log("Race finish announced")
            self.assertEqual(program.log().count("[SESSION_INTRO] Playing"), 2)
            with store(program) as db:
                practice, race = db.execute("SELECT session_id FROM sessions ORDER BY session_id").fetchall()
                laps = [time for time, in db.execute("SELECT lap_time FROM laps WHERE session_id = ? AND lap_time > 0", practice)]
            for true in driven:
                self.assertTrue(any(abs(stored - true) < 0.002 for stored in laps), (true, laps))


if __name__ == "__main__":
    unittest.main()

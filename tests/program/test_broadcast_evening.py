"""A broadcaster's evening in short. What each part does is tested elsewhere; here they work at the same time, and the
pages tell of one race."""
import unittest

from booth import Booth
from program import wait_until
from studio import FIRST_CAR, PIN
from test_models import WRITER
from test_served_pages import REMEMBER

ON_AIR = "timing_tower", "broadcast_marquee", "focus_driver", "replay_indicator", "penalty_announcement"
CAMERAS, STEWARDS = "/broadcast/camera_control", "/broadcast/race_control"
RUNNING = 5  # telemetry::session_phase


@unittest.skipUnless(WRITER.exists(), "the commentary runs only with a language model")
class BroadcastEvening(Booth):
    def wait_for_call(self, driver, *variants):
        """By the lead commentator."""
        def is_called():
            return any(line["variant"] in variants and driver in line["text"] for line in self.transcript())
        wait_until(is_called, what=f"a call of {variants} that names {driver}")

    def shows(self, page, words):
        wait_until(lambda: words in self.page(page, "run", "shown"), what=f"{words!r} on {page}")

    def test_a_race_of_sixty_cars(self):
        self.share()
        self.go_live(speakAloud=True)
        game = self.start_game("--cars", 60, "--until-green", 8, "--run-out", 300, laps=1)
        self.join("viewer")
        cars = self.wait_for_cars("viewer", 60)
        for name in ON_AIR:
            self.open(name, f"/spectator/{name}", size={"width": 1900, "height": 1375})
        for desk in CAMERAS, STEWARDS:
            self.open(desk, desk)
        self.wait_for_text(STEWARDS, "Race control PIN")
        self.page(STEWARDS, "type", PIN)
        self.click(STEWARDS, "Unlock")
        for name in "replay_indicator", "penalty_announcement":
            self.page(name, "run", REMEMBER)

        wait_until(lambda: self.feed("viewer", "timing_tower")["session_phase"] == RUNNING, what="the green light")
        game.tell("accident 9")
        self.click(CAMERAS, "Incident", ".events button")
        self.shows("replay_indicator", "REPLAY")
        self.wait_for_text("focus_driver", "Jonas Jansen")
        self.wait_for_call("Jonas Jansen", "accident", "replay")

        self.click(STEWARDS, "Deploy the VSC")
        self.wait_for_text("penalty_announcement", "Virtual safety car")
        self.click(STEWARDS, "End the VSC")
        for words in "Bruno Bergström", "Causing a collision":
            self.click(STEWARDS, words)
        self.click(STEWARDS, "DT", ".verdicts button")
        self.shows("penalty_announcement", "Drive-through penalty")
        self.wait_for_text(CAMERAS, "2 PP | DT")

        game.tell("pause")  # or the pages would show one moment after the other
        names = [car["name"] for car in cars]
        in_order = lambda text: sorted((name for name in names if name in text), key=text.index)[:20]
        orders = lambda: [in_order(self.page(page, "text")) for page in ("timing_tower", "broadcast_marquee", CAMERAS, STEWARDS)]
        wait_until(lambda: len((found := orders())[0]) == 20 and found.count(found[0]) == len(found), 30, "one order on all pages")
        game.tell("resume")
        self.wait_for_call("Bruno Bergström", "penalty")

        game.tell("set speed_up 4")  # more, and the winner's call is stale before the one on air is over
        winner = wait_until(lambda: [told["car"] for told in game.happenings if told["what"] == "lap"], what="the finish")[0]
        self.wait_for_call(next(car["name"] for car in cars if car["id"] - FIRST_CAR == winner), "finisher", "race_finish")
        for page in *ON_AIR, CAMERAS, STEWARDS:
            self.assertEqual(self.outside("return kept[given[0]].faults", page), [], page)
        self.assertNotRegex(self.program.log(), r"\b(WARN|ERROR)\b")


if __name__ == "__main__":
    unittest.main()

"""The booth calls a race in the real program, with stand-ins for the game, the voice, the language model and the service."""
import itertools
import time
import unittest

from booth import Booth
from hub import held
from program import Refused, wait_until
from studio import FIRST_CAR, PIN
from test_models import WRITER, go_to, install_language_model, press, wait_for_words

MARKUP = "<img src=x onerror=alert(1)>"


@unittest.skipUnless(WRITER.exists(), "the commentary runs only with a language model")
class Commentary(Booth):
    def start_race(self, *arguments, **options):
        race = super().start_race(*arguments, **options)
        self.lines, self.began = {}, time.time() * 1000
        return race

    def calls(self, variant=None):
        """The lead commentator's, without his last words: the transcript itself forgets. Ask often."""
        for line in self.transcript():
            if line["created_at_ms"] < self.began:
                continue
            self.lines.setdefault((line["variant"], line["event_time_ms"], line["speaker"]), line)
        return [line for line in self.lines.values() if line["speaker"] == "lead" and variant in (None, line["variant"])]

    def wait_for_call(self, variant, seconds=120, **of):
        def called():
            return [line for line in self.calls(variant) if of.items() <= line.items()]
        try:
            return wait_until(called, seconds, f"a call of {variant} {of}")[0]
        except TimeoutError as error:
            said = "\n".join(f"{line['variant']}: {line['text']}" for line in self.lines.values())
            raise TimeoutError(f"{error}; said was:\n{said}") from None

    def test_a_whole_race(self):
        self.go_live()
        game, cars = self.start_race("--speed-up", 8, "--until-green", 90, "--run-out", 240, laps=3)
        self.wait_for_call("race_start")
        game.tell("accident 9")
        self.assertIn(cars[9]["name"], self.wait_for_call("accident")["text"])
        self.wait_for_call("race_finish", 300)
        # The order behind the podium is read out only as far as nobody called it at the flag
        wait_until(lambda: self.calls("finishing_order") or len(self.calls("finisher")) >= 10, 120, "the first ten")

        winner = next(told["car"] for told in game.happenings if told["what"] == "lap" and told["lap"] == 3)
        first = self.calls("finisher")[0]
        self.assertEqual(first["car_index"] - FIRST_CAR, winner)
        self.assertIn(cars[winner]["name"], first["text"])
        order = [line["variant"] for line in self.calls()]
        self.assertEqual(order[:3], ["starting_grid", "formation_lap", "race_start"])
        # Much happens at once, so it is chance which of the lesser calls are made before they are stale.
        self.assertTrue({"pit_entry", "pit_exit", "fastest_lap"} & set(order))
        self.assertTrue({"overtake", "batched_overtakes"} & set(order))
        for once in "starting_grid", "formation_lap", "race_start", "race_finish":
            self.assertEqual(order.count(once), 1, once)
        finishers = [line["car_index"] for line in self.calls("finisher")]
        self.assertEqual(len(finishers), len(set(finishers)))

    def test_games_that_report_nothing(self):
        """They tell only where the cars are, and the camera cuts all the while: also from the second lap to a car that is
        still on its first, and behind the flag to one that still races."""
        self.join("viewer")
        self.go_live()
        for name, program in ("raceroom", "RRRE64.exe"), ("iracing", "iRacingSim64DX11.exe"), ("ams2", "AMS2AVX.exe"):
            with self.subTest(name):
                game = self.start_game("--kind", "practice", "--cars", 3, "--players-pace", 1.6, "--speed-up", 10, "--until-green", 40,
                                       "--run-out", 1000, game=name, named=program, laps=2)
                self.program.connect(name)
                driven_before = len(game.happenings)
                game.tell("new-session race")
                self.lines, self.began = {}, time.time() * 1000
                cameras = itertools.cycle(range(3))
                towers = []

                def told(what):
                    return [each for each in game.happenings[driven_before:] if each["what"] == what]

                def home():
                    return [each["car"] for each in told("lap") if each["lap"] == 2]

                def watch_until(condition, what):
                    def look():
                        game.tell(f"watch {next(cameras)}")
                        time.sleep(0.3)
                        towers.append(self.feed("viewer", "timing_tower")["entries"])
                        return condition()
                    return wait_until(look, 60, what)

                watch_until(lambda: self.calls("race_start"), "the start")
                self.program.command("set_always_display_overlays", enabled=True)
                watch_until(lambda: len(told("lap")) > 1 and towers[-1][0]["lap_distance"] < 0.8, "the second lap")
                watch_until(lambda: towers[-1][0]["lap_distance"] > 0.8, "the last sector")
                game.tell("set speed_up 1")  # or all of them cross the line in one tick
                first = watch_until(lambda: self.calls("finisher"), "the winner")[0]
                self.assertEqual(first["car_index"], home()[0])
                game.tell("set speed_up 10")
                watch_until(lambda: self.calls("race_finish"), "the result")
                self.assertEqual(len(home()), 3, "the result, while somebody still raced")

                self.assertTrue(self.program.command("get_config")["ui"]["always_display_overlays"])
                self.assertTrue(any(all(car["gap_ms"] and car["delta_to_leader_ms"] for car in tower[1:]) for tower in towers))
                order = [line["variant"] for line in self.calls()]
                self.assertEqual([order.count(once) for once in ("race_start", "race_finish")], [1, 1], order)
                called = [line["car_index"] for line in self.calls("finisher")]
                self.assertEqual(called, home()[:len(called)])
                game.kill()

    def test_a_penalty_is_called_and_so_is_the_stop_that_serves_it(self):
        self.share()
        self.go_live()
        _, cars = self.start_race("--speed-up", 4, field=1, laps=5)  # nobody's pass is more important than a stop
        self.wait_for_call("race_start")
        time.sleep(3)  # twelve seconds of the race: the booth leaves a pause behind each call
        drive_through = {"id": "1", "ts_ms": 0, "race_number": cars[0]["car_number"], "command": "drive_through",
                         "label": "DT", "label_long": "Drive-through penalty", "reason": "Causing a collision"}
        self.assertTrue(self.answer("/api/race-control/publish-penalty", drive_through, pin=PIN)["ok"])
        self.assertRegex(self.wait_for_call("penalty")["text"], "(?i)drive-through")
        stop = wait_until(lambda: self.calls("pit_entry") + self.calls("pit_exit"), 300, "the stop")
        self.assertRegex(stop[0]["text"], "(?i)drive-through")

        self.join("viewer")
        disqualified = drive_through | {"id": "2", "command": "disqualified", "label": "DSQ", "label_long": "Disqualified"}
        self.assertTrue(self.answer("/api/race-control/publish-penalty", disqualified, pin=PIN)["ok"])
        self.wait_for_cars("viewer", 1)
        wait_until(lambda: self.feed("viewer", "timing_tower")["entries"][0]["is_disqualified"], what="his mark on the leaderboard")

    def test_what_is_heard(self):
        program = self.program
        self.assertEqual(program.command("commentary_test_voice", speaker="lead"), 1.76)
        program.command("commentary_set_booth", analystVoice="M13")
        self.assertEqual(program.command("commentary_test_voice", speaker="analyst"), 1.84)
        self.assertEqual(self.status()["analyst_voice"], "M2")
        for wrong in {"banter": "loud"}, {"carNaming": "colours"}, {"analystVoice": "../M1"}:
            with self.assertRaises(Refused):
                program.command("commentary_set_booth", **wrong)

        program.command("commentary_set_booth", speakAloud=True)
        self.go_live()
        game, _ = self.start_race("--until-green", 6, laps=3)
        self.wait_for_call("race_start")
        program.command("commentary_set_booth", carNaming="numbers")
        game.tell("accident 0")
        self.assertIn("car seven", self.wait_for_call("accident")["text"].lower())
        program.command("commentary_go_off_air")
        played, written = len(program.heard()), self.transcript()
        self.assertEqual(self.status()["status"], "idle")
        tenth = 17_640  # bytes of a tenth of a second
        silence = wait_until(lambda: program.heard()[played + tenth:][:10 * tenth], what="what came after")
        self.assertEqual(silence.strip(b"\0"), b"")
        self.assertEqual(self.transcript(), written)

    def test_live_twice_and_without_a_model(self):
        file = install_language_model(self.program)
        with held(file) as wait_for_load:
            self.program.command("commentary_go_live")
            wait_for_load()
            self.program.command("commentary_go_live")
            self.assertEqual(self.status()["status"], "loading_model")
        self.wait_for_silence(120)
        log = self.program.log()
        self.assertEqual([log.count(line) for line in ("ModelManager loaded model in", "Model unloaded successfully")], [2, 1])

        file.unlink()
        go_to(self.program, "/broadcast/commentary")
        press(self.program, "Go off air")
        press(self.program, "Go live")
        wait_for_words(self.program, "Download the language model first")
        status = self.status()
        self.assertEqual([status[key] for key in ("go_live", "status", "last_error")], [False, "error", "model_load_failed"])

    def test_the_stream_s_pages(self):
        self.program.set_audio(voice_language="de")
        for name in "/spectator/commentary", "/broadcast/camera_control":
            self.open(name, name)
        self.wait_for_text("/spectator/commentary", "Live-Kommentar")
        self.assertNotIn("KI-Kommentar", self.page("/spectator/commentary", "text"))
        self.go_live()
        self.wait_for_text("/spectator/commentary", "KI-Kommentar")
        game, _ = self.start_race("--until-green", 6, "--first-driver", MARKUP, laps=3)
        self.wait_for_text("/broadcast/camera_control", "Lead")
        self.wait_for_call("race_start")
        self.click("/broadcast/camera_control", "Speak aloud")
        wait_until(lambda: self.status()["speak_aloud"], what="the switch")
        game.tell("accident 0")
        said = self.wait_for_call("accident")
        self.assertEqual(said["voice"], "M13")
        self.program.wait_for_log("[COMMENTARY] spoke (accident")
        self.wait_for_text("/broadcast/camera_control", said["text"])
        self.program.command("commentary_go_off_air")
        wait_until(lambda: "KI-Kommentar" not in self.page("/spectator/commentary", "text"), what="the end of the marker")


if __name__ == "__main__":
    unittest.main()

"""The analyst of the commentary in the real program. The stand-in voice spells, so that it can be read what was
heard, and in whose voice."""
import re
import signal
import time
import unittest

from booth import Booth
from program import wait_until
from test_models import WRITER, install_language_model
from test_voice import read

REPLAY = "/api/camera/replay"
LEAD, ANALYST = 0, 1  # what the voices M13 and M2 add to each letter


@unittest.skipUnless(WRITER.exists(), "built without llama.cpp")
class SecondVoice(Booth):
    def go_live(self, reply="Yes.", *how):
        """`how` "endless": the model repeats its reply for as long as it may."""
        install_language_model(self.program, reply, *how)
        super().go_live(speakAloud=True, banter="high")

    def line(self, *, after=(), **like):
        """The first that is so, after those."""
        def found():
            return next((line for line in self.transcript() if line not in after
                         and all(line[key] == value for key, value in like.items())), None)
        return wait_until(found, 120, f"a line with {like}")

    def hears(self, line):
        wait_until(lambda: self.has_heard(line), 30, f"the sound of {line}")

    def has_heard(self, line):
        """Its longest stretch of plain letters: figures are spoken as words, and each sentence by itself."""
        words = max(re.split("[^A-Za-z ]", line["text"]), key=len).strip()
        return words in read(self.program.heard(), ANALYST if line["speaker"] == "analyst" else LEAD)

    def test_a_sentence_of_the_language_model_is_heard_when_nothing_happens(self):
        self.go_live('Commentator: "What a fine race this is."')
        self.start_game("--cars", 2, "--speed-up", 3, laps=20)
        line = self.line(text="What a fine race this is.")
        self.assertEqual((line["speaker"], line["voice"], line["variant"]), ("analyst", "M2", "discussion"))
        self.hears(line)

    def test_a_stranger_is_never_named(self):
        self.go_live("How Schumacher would love this race.")
        self.start_game("--cars", 2, "--speed-up", 3, laps=20)
        self.program.wait_for_log("[COMMENTARY] colour line dropped: colour line word Schumacher is not in the facts", 120)
        self.assertNotIn("Schumacher", str(self.transcript()) + read(self.program.heard(), ANALYST))

    def test_a_replay_is_introduced_if_there_is_time(self):
        self.go_live()
        game, _ = self.start_race(field=4, laps=10)
        self.line(variant="race_start")
        self.open("director", "/broadcast/camera_control")
        game.tell("accident 1")
        crash = self.line(variant="accident")
        self.click("director", "Incident", ".events button")
        intro = self.line(variant="replay")
        self.assertEqual((intro["speaker"], intro["car_index"]), ("lead", crash["car_index"]))
        self.hears(intro)
        self.program.wait_for_log("[COMMENTARY] spoke (replay")

        def ask_again(milliseconds):
            wait_until(lambda: self.answer(REPLAY, {
                "start_session_time": crash["event_time_ms"], "duration_ms": milliseconds, "event_time_ms": crash["event_time_ms"],
                "initial_car_index": crash["car_index"]})["success"], what="the replay before to end")

        ask_again(1000)
        self.program.wait_for_log("lead turn skipped: Commentary does not fit the remaining replay segment")
        time.sleep(2)
        game.process.send_signal(signal.SIGSTOP)
        ask_again(10_000)
        time.sleep(1.6)
        game.process.send_signal(signal.SIGCONT)
        time.sleep(6)
        self.assertEqual([line for line in self.transcript() if line["variant"] == "replay" and line["speaker"] == "lead"], [intro])

    def test_a_crash_cuts_the_last_word_and_waits_for_the_answer(self):
        self.go_live()
        game, _ = self.start_race("--first-driver", "Longname " * 7, field=4, laps=10)
        self.line(variant="race_start")

        def crash_during(*speakers):
            """The line that was on air, after a penalty that these have spoken about."""
            self.wait_for_silence()
            time.sleep(9)  # between two calls are eight seconds
            known = self.transcript()
            game.tell("penalty 0")
            new = wait_until(lambda: len(lines := [line for line in self.transcript() if line not in known]) >= len(speakers) and lines,
                             what="the penalty")
            self.assertEqual([line["speaker"] for line in new], list(speakers))
            game.tell("accident 2")
            crash = self.line(after=known + new)
            self.assertEqual(crash["variant"], "accident")
            return new[-1]

        answer = crash_during("lead", "analyst")
        wait_until(lambda: self.has_heard(answer), 5, "the answer, to its end")  # the file is a moment behind
        for _ in range(5):  # one of two words may be over, or all but over, before the crash is seen
            last_word = crash_during("lead", "analyst", "lead")
            time.sleep(1)
            if not self.has_heard(last_word):
                return self.assertIn("turn superseded while on air (penalty)", self.program.log())
        self.fail("no last word was cut")

    def test_a_crash_stops_the_model(self):
        self.go_live(" And on it goes", "endless")
        game, _ = self.start_race("--speed-up", 3, field=3, laps=20)
        self.line(variant="race_start")

        def count(line):
            return self.program.log().count(line)

        generated, cancelled = "Generating up to 60 tokens", "[COMMENTARY] colour line dropped: Commentary cancelled"
        before = count(generated)
        wait_until(lambda: count(generated) > before, 120, "the model at work")
        before = count(cancelled)
        game.tell("accident 2")
        wait_until(lambda: count(cancelled) > before, what="its end")
        self.hears(self.line(variant="accident"))


if __name__ == "__main__":
    unittest.main()

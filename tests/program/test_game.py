import subprocess
import unittest

from program import BUILD, Program, Refused, wait_until


def simulator(game, *arguments, named="simulator"):
    """The stand-in simulator, running under the name of the real game's program."""
    program = BUILD / "simulator"
    return subprocess.Popen([named, "--game", game, *arguments], executable=program, stdin=subprocess.PIPE,
                            stdout=subprocess.PIPE, text=True)


class Game(unittest.TestCase):
    def start(self, *arguments, **options):
        game = self.enterContext(simulator(*arguments, **options))
        self.addCleanup(game.kill)
        return game

    def test_a_game_starts_is_driven_crashes_and_comes_back(self):
        with Program() as program:
            self.assertIsNone(program.command("detect_running_game"))
            self.assertIsNone(program.command("get_telemetry"))
            with self.assertRaisesRegex(Refused, "Unknown game type: ACC"):
                program.command("connect_to_game", gameId="ACC")

            game = self.start("acc", "--kind", "practice", "--cars", "8", named="AC2-Win64-Shipping.exe")
            frame = wait_until(lambda: program.command("get_telemetry"), what="a frame")
            self.assertEqual((frame["track"], frame["opponents"]["total_cars"]), ("Spa", 8))
            self.assertEqual(program.command("detect_running_game"), "acc")
            program.wait_for_log("Connected to Assetto Corsa Competizione")
            program.wait_for_log("[TEV_INTRO] Generated: FirstEver")

            game.kill()
            game.communicate()
            program.wait_for_log("Assetto Corsa Competizione disconnected (stale data detected)")
            wait_until(lambda: program.command("detect_running_game") is None and program.command("get_telemetry") is None,
                       what="the game's end")

            self.start("acc", named="AC2-Win64-Shipping.exe")
            program.wait_for_log("Successfully connected to Assetto Corsa Competizione after")
            self.assertTrue(wait_until(lambda: program.command("get_telemetry"), what="a frame"))

    def test_the_sister_game_is_told_apart(self):
        with Program() as program:
            self.start("ac", "--cars", "4", named="acs.exe")
            program.wait_for_log("Attempting Assetto Corsa Competizione connection")
            wait_until(lambda: program.command("detect_running_game") == "ac", what="the detection")
            self.assertIsNone(program.command("get_telemetry"))
            program.connect("ac")
            self.assertTrue(wait_until(lambda: program.command("get_telemetry"), what="a frame"))
            with self.assertRaisesRegex(Refused, "Failed to connect to lmu: "):
                program.command("connect_to_game", gameId="lmu")
            self.assertEqual(program.command("get_config")["telemetry"]["selected_game"], "lmu")
            program.wait_for_log("Attempting Le Mans Ultimate connection")
            program.wait_for_log("[BASELINE] Loaded 924 baseline setups for 33 cars")

    def test_le_mans_is_asked_for_what_its_memory_does_not_hold(self):
        with Program() as program:
            self.start("lmu", "--kind", "race", "--cars", "20")
            program.connect("lmu")
            program.wait_for_log("[LMU_API] live poller started for")
            frame = wait_until(lambda: (frame := program.command("get_telemetry")) and frame["session"]["ve_fraction"]
                               and frame, what="a frame with virtual energy")
            standings = frame["opponents"]
            self.assertEqual(standings["total_cars"], 20)
            self.assertEqual(len({car["car_class"] for car in standings["opponents"]}), 3)


if __name__ == "__main__":
    unittest.main()

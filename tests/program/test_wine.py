"""Games as they really run: Windows programs under Wine, whose memory blocks exist only inside their prefix."""
import contextlib
import json
import os
import pathlib
import shutil
import signal
import subprocess
import tempfile
import unittest

from program import BUILD, Program, wait_until
from test_driving import store, tell
from test_game import simulator

WINE = pathlib.Path("/usr/lib/wine")
ACC, BRIDGE = "AC2-Win64-Shipping.exe", "corvex-bridge.exe"
GAMES = {"acc": ACC, "ac": "acs.exe", "ac_evo": "AssettoCorsaEVO.exe", "lmu": "Le Mans Ultimate.exe",
         "iracing": "iRacingSim64DX11.exe", "ams2": "AMS2AVX.exe", "raceroom": "RRRE64.exe"}


class Wine(unittest.TestCase):
    @classmethod
    def setUpClass(cls):
        cls.folder = pathlib.Path(cls.enterClassContext(tempfile.TemporaryDirectory()))
        cls.prefix, cls.temporary = cls.folder / "prefix", cls.folder / "temporary"
        cls.temporary.mkdir()
        cls.environment = {"WINEPREFIX": str(cls.prefix), "TMPDIR": str(cls.temporary), "HOME": str(cls.folder),
                           "PATH": os.environ["PATH"], "WINEDEBUG": "-all", "WINEDLLOVERRIDES": "mscoree,mshtml="}
        cls.wine("wine64", "wineboot", "-i").check_returncode()
        cls.wine("wineserver64", "-w")
        for name in (*GAMES.values(), "other.exe"):
            shutil.copy(BUILD / "wine/game.exe", cls.prefix / "drive_c" / name)

    @classmethod
    def wine(cls, program, *arguments):
        return subprocess.run([WINE / program, *arguments], env=cls.environment, stdout=subprocess.PIPE,
                              stderr=subprocess.DEVNULL, text=True, timeout=300)

    def tearDown(self):
        self.wine("wineserver64", "-k")
        self.wine("wineserver64", "-w")

    def processes(self, name):
        """The ids of those in our prefix that are called so."""
        found = []
        for process in pathlib.Path("/proc").glob("[0-9]*"):
            with contextlib.suppress(OSError):
                called = (process / "cmdline").read_text(errors="replace").split("\0")[0]
                if called.endswith(name) and f"={self.prefix}\0".encode() in (process / "environ").read_bytes():
                    found.append(int(process.name))
        return found

    def kill(self, name):
        process, = self.processes(name)
        os.kill(process, signal.SIGKILL)
        return process

    def start(self, process):
        self.enterContext(process)
        self.addCleanup(process.kill)
        return process

    def drive(self, game, *arguments):
        """The stand-in, writing into a folder that the program knows nothing of."""
        self.blocks = pathlib.Path(tempfile.mkdtemp(dir=self.folder))
        return self.start(simulator(game, "--folder", self.blocks, *arguments))

    def play(self, name, around=(), through=()):
        """The Windows program that publishes what the stand-in writes."""
        game = self.start(subprocess.Popen(
            [*around, WINE / "wine64", *through, f"C:\\{name}", "publish", f"Z:{self.blocks}"], env=self.environment,
            stdin=subprocess.DEVNULL, stdout=subprocess.PIPE, stderr=subprocess.DEVNULL, text=True))
        self.assertEqual(game.stdout.readline(), "running\n")

    def moving_frame(self, program):
        first = wait_until(lambda: program.command("get_telemetry"), 60, "a frame")
        return wait_until(lambda: (frame := program.command("get_telemetry")) and frame["speed"] != first["speed"]
                          and frame, what="another speed")

    def files_of_the_prefix(self, program):
        found = []
        for file in pathlib.Path(f"/proc/{program.process.pid}/fd").iterdir():
            with contextlib.suppress(OSError):  # closed meanwhile
                found.append(os.readlink(file))
        return [file for file in found if str(self.temporary) in file]

    def wait_for_game(self, program, game):
        wait_until(lambda: program.command("detect_running_game") == game, 60, f"the detection of {game}")

    def test_each_game_is_detected_and_read(self):
        with Program() as program:
            for game, name in GAMES.items():
                with self.subTest(game):
                    stand_in = self.drive(game, "--cars", "4")
                    self.play(name)
                    try:
                        self.wait_for_game(program, game)
                        program.connect(game)
                        self.assertIn("spa", self.moving_frame(program)["track"].lower())
                        self.assertFalse(set(os.listdir(self.blocks)) & set(os.listdir("/dev/shm")))
                    finally:
                        self.kill(name)
                        stand_in.kill()
                    wait_until(lambda: not program.command("get_telemetry"), what="the end of the frames")

    def test_laps_are_stored_and_the_game_may_end_and_start_again(self):
        with Program() as program:
            stand_in = self.drive("acc", "--kind", "practice", "--cars", "1", "--laps", "99", "--speed-up", "20")
            self.play(ACC)
            self.moving_frame(program)

            def stored():
                with store(program) as db:
                    laps = dict(db.execute("SELECT lap_number, ROUND(lap_time * 1000) FROM laps WHERE lap_time > 0"))
                return len(laps) >= 2 and laps

            laps = wait_until(stored, 60, "two laps")
            self.kill(ACC)
            self.wait_for_game(program, None)
            self.wine("wineserver64", "-w")  # as Steam does before the next launch
            self.assertEqual(self.processes(BRIDGE), [])
            wait_until(lambda: not self.files_of_the_prefix(program), what="the end of the open blocks")
            self.assertNotIn("cannot be reached", program.log())

            self.play(ACC)
            self.moving_frame(program)
        tell(stand_in, "quit")
        driven = {each["lap"]: each["time_ms"] for each in map(json.loads, stand_in.stdout) if each["what"] == "lap"}
        self.assertEqual(laps, {number: driven[number] for number in laps})

    def test_a_game_in_a_container_that_was_there_first(self):
        self.drive("acc")
        self.play(ACC, through=("cmd", "/c"), around=(
            "bwrap", "--unshare-user", "--unshare-pid", "--die-with-parent", "--ro-bind", "/", "/", "--dev", "/dev",
            "--proc", "/proc", "--bind", self.folder, self.folder, "--tmpfs", self.temporary))
        with Program() as program:
            self.moving_frame(program)
            self.assertEqual(len(self.processes("wineserver64")), 1)

    def test_the_bridge_may_die_and_so_may_the_program(self):
        self.drive("acc")
        self.play(ACC)
        with Program() as program:
            self.moving_frame(program)
            first = self.kill(BRIDGE)
            self.moving_frame(program)
            wait_until(lambda: program.log().count("[WINE] Bridge started") == 2, what="a new bridge")
            self.assertNotIn(first, self.processes(BRIDGE))
            self.moving_frame(program)
            self.assertNotIn("disconnected", program.log())
        wait_until(lambda: not self.processes(BRIDGE), what="the bridge's end")
        self.assertEqual(len(self.processes(ACC)), 1)

    def test_a_block_may_come_late_go_and_come_again_with_another_size(self):
        self.blocks = pathlib.Path(tempfile.mkdtemp(dir=self.folder))
        self.play(GAMES["raceroom"])
        with Program() as program:
            program.wait_for_log("[WINE] Bridge started")
            self.assertIsNone(program.command("detect_running_game"))
            (self.blocks / "$R3E").write_bytes(bytes(100))
            self.wait_for_game(program, "raceroom")
            (self.blocks / "$R3E").unlink()
            self.wait_for_game(program, None)
            self.start(simulator("raceroom", "--folder", self.blocks))
            program.connect("raceroom")
            self.moving_frame(program)

    def test_the_list_of_servers_is_shown_inside_the_prefix(self):
        def shown():
            return self.wine("wine64", "C:\\other.exe", "servers").stdout.split()

        program = self.enterContext(Program())
        for port, name in enumerate(("Spa", "Monza"), 9600):
            program.command("add_custom_server", name=name, ip="192.168.1.20", port=port)
        self.drive("acc")
        self.play(ACC)
        wait_until(lambda: shown() == ["Spa", "Monza"], 60, "the first list")
        program.command("set_active_server", index=1)
        wait_until(lambda: shown() == ["Monza"], 60, "the second list")
        self.kill(BRIDGE)
        wait_until(lambda: shown() == ["Monza"], 60, "the list from a new bridge")

    def test_another_program_gets_no_bridge_until_a_game_joins_it(self):
        self.drive("acc")
        self.play("other.exe")
        with Program() as program:
            program.wait_for_log("Attempting Assetto Corsa Competizione connection")
            self.assertIsNone(program.command("detect_running_game"))
            self.assertEqual(self.processes(BRIDGE), [])
            self.play("AMS2AVX.exe")  # by now the program has looked at both
            program.wait_for_log("[WINE] Bridge started for Automobilista 2")
            self.assertEqual(program.log().count("[WINE]"), 1)
            self.wait_for_game(program, "ams2")


if __name__ == "__main__":
    unittest.main()

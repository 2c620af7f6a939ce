"""The same games, read and coached on Linux and on Windows. `./test windows` runs it."""
import contextlib
import json
import os
import pathlib
import subprocess
import unittest

BUILD = pathlib.Path("build").resolve()
LINUX = os.environ.get("LINUX", "address")  # another preset
GAMES = ("acc", "ac", "ac_evo", "raceroom", "lmu", "iracing", "f1", "ams2", "forza")
FRAMES = 40
BEFORE = {"f1": 160}  # its cars' names come every five seconds


def program(system, name):
    return ["tools/under_wine", BUILD / f"windows/{name}.exe"] if system == "windows" else [BUILD / LINUX / name]


def values(record, path=""):
    """{"opponents.0.name": "Anna", ...}"""
    if not isinstance(record, (dict, list)):
        return {path: record}
    found = {}
    for key, value in record.items() if isinstance(record, dict) else enumerate(record):
        found |= values(value, f"{path}.{key}" if path else str(key))
    return found


def drive(system, game):
    """What the stand-in's frames say, one after the other."""
    with subprocess.Popen([*program(system, "simulator"), "--game", game, "--kind", "practice", "--cars", "8"],
                          stdin=subprocess.PIPE, stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL) as stand_in:
        try:
            read = subprocess.run([*program(system, "read-frames"), "--game", game, "--frames", str(BEFORE.get(game, 0) + FRAMES)],
                                  stdout=subprocess.PIPE, stderr=subprocess.DEVNULL, timeout=100, check=True)
        finally:
            stand_in.kill()
    frames = [line for line in read.stdout.decode().splitlines() if line.startswith("{")]
    return [values(json.loads(line)) for line in frames[-FRAMES:]]


def still(frames):
    return {path: value for path, value in frames[0].items() if all(frame.get(path) == value for frame in frames)}


class BothSystems(unittest.TestCase):
    def test_every_game_reads_as_on_linux(self):
        for game in os.environ.get("GAMES", " ".join(GAMES)).split():
            with self.subTest(game):
                for _ in range(3):  # on a busy machine datagrams are lost
                    with contextlib.suppress(AssertionError):
                        self.reads_as_on_linux(game)
                        break
                else:
                    self.reads_as_on_linux(game)

    def reads_as_on_linux(self, game):
        linux, again, windows = drive("linux", game), drive("linux", game), drive("windows", game)
        first, second, there = still(linux), still(again), still(windows)
        self.assertEqual(set(windows[-1]), set(linux[-1]))
        # What stands still in each run, and is the same in two on Linux, is no matter of the moment
        sure = {path: value for path, value in first.items() if path in there and second.get(path) == value}
        self.assertGreater(len(sure), 100)
        self.assertEqual({path: there[path] for path in sure}, sure)
        self.assertGreater(len({json.dumps(frame) for frame in windows}), FRAMES / 2, "it moves")
        print(f"{game}: {len(sure)} values stand still, and are the same", flush=True)

    def test_the_coach_says_the_same_as_on_linux(self):
        def heard(system):
            drive = ["--game", "raceroom", "--kind", "practice", "--cars", "3", "--laps", "3", "--seed", "2"]
            said = subprocess.run([*program(system, "benchmark_heard"), *drive], stdout=subprocess.PIPE, check=True)
            return [line for line in said.stdout.decode().splitlines() if line.startswith(" " * 8)]

        linux = heard("linux")
        self.assertGreater(len(linux), 15)
        self.assertEqual(heard("windows"), linux)


if __name__ == "__main__":
    unittest.main()

import contextlib
import fcntl
import json
import os
import signal
import sqlite3
import tempfile
import unittest

from program import DATA, Program, wait_until
from test_game import simulator, tell


def store(program):
    """What the program writes down."""
    file, = program.data.glob(f"{DATA}/*/data/corvex_lumora.db")
    return contextlib.closing(sqlite3.connect(file, isolation_level=None))


def drive(game, *arguments, named):
    """Several laps of one car, at twenty times the usual speed."""
    return simulator(game, "--cars", "1", "--speed-up", "20", *arguments, named=named)


class Driving(unittest.TestCase):
    def program(self):
        """One that nobody has driven with yet."""
        return Program(data=tempfile.mkdtemp())

    def test_the_laps_of_a_practice_reach_the_pages(self):
        """Their times are those that the game showed, to the millisecond."""
        for game, program in ("acc", "AC2-Win64-Shipping.exe"), ("f1", "F1_25.exe"):  # by its memory, and by the network
            with self.subTest(game):
                self.practise(game, program)

    def practise(self, name, named):
        with self.program() as program:
            with drive(name, "--kind", "practice", "--laps", "4", named=named) as game:
                happenings = [json.loads(line) for line in game.stdout]
            driven = {each["lap"]: each["time_ms"] / 1000 for each in happenings if each["what"] == "lap"}
            session, = wait_until(lambda: program.command("get_sessions_with_tips", includeWithoutTips=True),
                                  what="the session")
            self.assertEqual((session["track_name"], session["game"]), ("spa", name))
            laps = wait_until(lambda: program.command("get_session_lap_options", sessionId=session["session_id"]))
            recorded = {lap["lap_number"]: round(lap["lap_time"], 3) for lap in laps if lap["lap_time"] > 0}
            self.assertGreaterEqual(len(recorded), 3)
            self.assertEqual(recorded, {number: driven[number] for number in recorded})
            with store(program) as db:
                best, = db.execute("SELECT best_lap_time FROM personal_bests").fetchone()
                corners, = db.execute("SELECT COUNT(*) FROM learned_corners").fetchone()
            self.assertEqual(best, min(time for number, time in driven.items() if number > 1))
            self.assertGreater(corners, 10)

    def test_a_race_is_written_down_though_the_store_is_busy(self):
        """Another program holds it from the last sector of the first lap until the second one is on its way."""
        driven = {}
        with self.program() as program:
            with drive("lmu", "--kind", "race", "--laps", "4", named="Le Mans Ultimate.exe") as game:
                tell(game, "menu")  # until the program is there
                program.connect("lmu")
                tell(game, "resume")
                with store(program) as db:
                    for each in map(json.loads, game.stdout):
                        if each["what"] != "sector":
                            continue
                        driven[each["lap"], each["sector"]] = each["time_ms"] / 1000
                        if (each["lap"], each["sector"]) == (1, 2):
                            db.execute("BEGIN IMMEDIATE")
                        if (each["lap"], each["sector"]) == (2, 1):
                            db.rollback()
            with store(program) as db:
                laps = db.execute("SELECT lap_number, sector_1_time, sector_2_time, sector_3_time, visited_pit_lane, "
                                  "exclusion_reason, excluded_sector_mask FROM laps WHERE lap_number < 4").fetchall()
        for number, *sectors in (lap[:4] for lap in laps):
            for sector, time in enumerate(sectors, 1):
                self.assertAlmostEqual(time, driven[number, sector], delta=0.002)
        self.assertEqual([lap[4:] for lap in laps], [(0, "first_lap", 1), (1, "pit_lap", 4), (1, "pit_lap", 1)])

    def test_an_output_that_nobody_reads_costs_no_lap_and_no_line_of_the_log(self):
        unread, output = os.pipe()
        self.addCleanup(os.close, unread)
        self.addCleanup(os.close, output)
        os.write(output, bytes(fcntl.fcntl(output, fcntl.F_GETPIPE_SZ)))  # full from the start
        program = self.program().start(drive=False, stdout=output)
        self.addCleanup(program.stop, signal.SIGKILL)
        program.wait_for_log("Setup complete", 60)
        with drive("acc", "--kind", "practice", "--laps", "4", named="AC2-Win64-Shipping.exe") as game:
            game.stdout.read()
        self.assertEqual(program.stop(), 0)

        with store(program) as db:
            db.execute("ATTACH ? AS samples", [str(next(program.data.glob(f"{DATA}/*/data/telemetry.db")))])
            samples = db.execute("SELECT (SELECT COUNT(*) FROM telemetry_samples s WHERE s.lap_id = laps.lap_id) "
                                 "FROM laps WHERE lap_time > 0").fetchall()
        self.assertGreaterEqual(len(samples), 3)
        self.assertGreater(min(samples), (20,))
        log = program.log()
        self.assertEqual(log.count("[LAP] Completed lap"), len(samples))
        self.assertIn("forcing clean process exit", log)
        self.assertNotIn("lines dropped", log)

    def test_a_spectator_leaves_nothing_behind(self):
        with self.program() as program:
            program.command("update_config", updates={"telemetry": {"spectator_mode": True}})
            with drive("acc", "--kind", "practice", "--laps", "2", named="AC2-Win64-Shipping.exe") as game:
                wait_until(lambda: program.command("get_telemetry"), what="a frame")
                game.stdout.read()
            with store(program) as db:
                rows = db.execute("SELECT 1 FROM sessions UNION ALL SELECT 1 FROM laps "
                                  "UNION ALL SELECT 1 FROM driver_stats")
                self.assertEqual(rows.fetchall(), [])


if __name__ == "__main__":
    unittest.main()

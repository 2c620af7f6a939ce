import contextlib
import math
import re
import signal
import sqlite3
import tempfile
import unittest
import pathlib

from program import Program, Refused


class Tracks(unittest.TestCase):
    def setUp(self):
        self.data = pathlib.Path(tempfile.mkdtemp())

    @contextlib.contextmanager
    def program(self, **how):
        program = Program(data=self.data)
        try:
            yield program.start(**how)
        finally:
            program.stop(signal.SIGKILL)

    def store(self, file="corvex_lumora.db"):
        connection = sqlite3.connect(self.data / "Corvex Durevarudu/Corvex Lumora/data" / file, isolation_level=None)
        return contextlib.closing(connection)

    def rows(self, sql):
        with self.store() as store:
            return store.execute(sql).fetchall()

    def test_the_first_start_knows_fifteen_circuits_and_the_second_leaves_them(self):
        with self.program(drive=False) as program:
            log = program.wait_for_log("Track briefings initialized") and program.log()
        self.assertIn("[CORNERS] Corner data incomplete: 0/15 tracks have corners, re-initializing all...", log)
        self.assertEqual([int(n) for n in re.findall(r"  Loaded .*: (\d+) corners", log)],
                         [17, 15, 15, 12, 38, 15, 16, 9, 19, 10, 18, 8, 7, 10, 11])
        self.assertIn("[CORNERS] Initialization complete: 15/15 tracks now have corners", log)
        self.assertEqual(self.rows("SELECT corner_type, COUNT(*) FROM corners GROUP BY 1"),
                         [("chicane", 6), ("fast", 77), ("medium", 77), ("slow", 60)])
        corners = self.rows("SELECT corner_id FROM corners ORDER BY 1")

        with self.program(drive=False) as program:
            program.wait_for_log("[CORNERS] Corner data already initialized: 15/15 tracks")
        self.assertEqual(self.rows("SELECT corner_id FROM corners ORDER BY 1"), corners)

    def test_a_page_asks_about_tracks(self):
        with self.program() as program:
            self.assertEqual(program.command("get_track_briefing", trackName="Spa-Francorchamps")["length_km"], 7.004)
            self.assertIsNone(program.command("get_track_briefing", trackName="Le Mans"))

            answer = program.command("recompute_track_geometry", track="testring", game="acc")
            self.assertFalse(answer["built"])
            self.assertRegex(answer["message"], r"\b20\b.*\b0\b")
            with self.assertRaises(Refused):
                program.command("recompute_track_geometry", track="testring", game="")

            self.drive_twenty_laps()
            answer = program.command("recompute_track_geometry", track="testring", game="acc")
            self.assertEqual((answer["built"], answer["lap_count"], answer["track_length"], answer["station_count"]),
                             (True, 20, 2510, 838))
            self.assertAlmostEqual(answer["mean_width"], 3.8, delta=0.02)
            stations = program.command("get_track_geometry", track="testring", game="acc")["stations"]
            self.assertEqual((len(stations), stations[-1]["s"], stations[-1]["curvature"]), (838, 2511, 0))

            with self.store() as store:
                store.execute("INSERT INTO learned_corners VALUES ('monza', '', 'acc', 1, 5100, 5183, 5300, 200, 150, NULL, "
                              "'medium', 'right', 4, 1, NULL)")
            self.assertEqual(program.command("get_corner_names", track="monza", game="acc"),
                             [{"name": "Parabolica", "start_m": 5100, "end_m": 5300}])

    def drive_twenty_laps(self):
        """On a circle that rises and falls, each a little farther out."""
        with self.store() as store, self.store("telemetry.db") as samples:
            store.execute("INSERT INTO sessions (session_id, track_name, car_name, started_at, game) "
                          "VALUES (1, 'testring', 'a', 1, 'acc')")
            samples.execute("BEGIN")
            for lap in range(20):
                store.execute("INSERT INTO laps (lap_id, session_id, lap_number, lap_time, is_valid) VALUES (?, 1, ?, 100, 1)",
                              (lap + 1, lap + 1))
                radius = 400 + 0.2 * (lap - 9.5)
                samples.executemany(
                    "INSERT INTO telemetry_samples (lap_id, timestamp, distance, speed, world_x, world_y, world_z) "
                    "VALUES (?, 0, ?, 100, ?, ?, ?)",
                    [(lap + 1, d, radius * math.cos(d / 400), 10 + 5 * math.sin(d / 400), radius * math.sin(d / 400))
                     for d in range(0, 2511, 5)])
            samples.execute("COMMIT")

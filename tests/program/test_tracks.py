import contextlib
import math
import re
import signal
import sqlite3
import struct
import tempfile
import unittest
import pathlib

from program import Program, Refused
from test_game import simulator


def ai_line(points):
    """As Assetto Corsa stores it: two lists over the same (x, z, metres per second)."""
    places = [struct.pack("<5f", x, 0, z, 0, 0) for x, z, _ in points]
    extras = [struct.pack("<f68x", speed) for _, _, speed in points]
    count = struct.pack("<i", len(points))
    return struct.pack("<i", 7) + count + bytes(8) + b"".join(places) + count + b"".join(extras)


def two_bends():
    """401 m straight along +x, a half circle to the right with a radius of 50 m, and the same way home."""
    for s in range(0, 372 * 3, 3):
        half, s = divmod(s, 401 + 50 * math.pi)
        angle = max(s - 401, 0) / 50
        x, z = min(s, 401) + 50 * math.sin(angle), 50 - 50 * math.cos(angle)
        yield (401 - x, 100 - z, 60 if s < 401 else 18) if half else (x, z, 60 if s < 401 else 18)


class Tracks(unittest.TestCase):
    def setUp(self):
        self.data = pathlib.Path(tempfile.mkdtemp())

    @contextlib.contextmanager
    def program(self, drive=True, **environment):
        program = Program(data=self.data, **environment)
        try:
            yield program.start(drive)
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
                         [17, 15, 15, 12, 24, 15, 16, 9, 19, 10, 18, 8, 7, 10, 11])
        self.assertIn("[CORNERS] Initialization complete: 15/15 tracks now have corners", log)
        self.assertEqual(self.rows("SELECT corner_type, COUNT(*) FROM corners GROUP BY 1"),
                         [("chicane", 6), ("fast", 79), ("medium", 76), ("slow", 45)])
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

            with self.store() as store:  # Assetto Corsa has this circuit only by its layouts
                store.execute("UPDATE laps SET track_layout = 'layout_gp' WHERE lap_id = 1")
                store.execute("INSERT INTO learned_corners VALUES ('red_bull_ring', 'layout_gp', 'ac', 1, 257, 311, 473, 144, "
                              "101, NULL, 'medium', 'right', 2, 1, NULL)")
            self.assertEqual(program.command("get_corner_names", track="red_bull_ring", game="ac", lapId=1),
                             [{"name": "Niki Lauda Kurve", "start_m": 257, "end_m": 473}])

    def test_a_track_that_nobody_knows_has_the_corners_of_the_game_s_own_line(self):
        track = self.data / ".local/share/Steam/steamapps/common/assettocorsa/content/tracks/Two_Bends"
        for folder in ("AI", "UI"):
            (track / folder).mkdir(parents=True)
        (track / "AI/fast_lane.ai").write_bytes(ai_line(list(two_bends())))
        (track / "AI/pit_lane.ai").write_bytes(ai_line([(x, -12, 20) for x in range(50, 351, 10)]))
        (track / "UI/ui_track.json").write_text('{"name": "Two Bends", "run": "Clockwise"}')

        with self.program(HOME=str(self.data)) as program:
            with simulator("ac", "--track", "two_bends", "--cars", "1", named="acs.exe") as game:
                program.connect("ac")
                program.wait_for_log("Loaded 2 corners for two_bends")
                game.kill()
            log = program.log()
            self.assertIn("[AC_SPLINE] pit lane entry=50.0 exit=350.0 length=300.0 m", log)
            self.assertIn("[AC_SPLINE] Loaded 2 corners for Two Bends (two_bends) from fast_lane.ai", log)
            self.assertNotRegex(log, r"WARN.*(SPLINE|CORNERS)")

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

import contextlib
import os
import pathlib
import shutil
import signal
import sqlite3
import subprocess
import tempfile
import unittest

from program import DATA, ROOT, Program, Refused, wait_until
from test_game import simulator

# The tables of the first version, as the tests of the database write them down
OLDEST = (ROOT / "tests/database/old_file.h").read_text().split('R"sql(')[1].split(')sql"')[0]


class Store(unittest.TestCase):
    """What becomes of the driver's laps, whatever happened to their file."""

    def setUp(self):
        self.data = pathlib.Path(tempfile.mkdtemp())
        self.file = self.data / DATA / "Corvex Lumora/data/corvex_lumora.db"

    def old_file(self, version, rows):
        self.file.parent.mkdir(parents=True)
        with contextlib.closing(sqlite3.connect(self.file)) as file:
            file.executescript(f"{OLDEST}; PRAGMA user_version = {version}; {rows}")

    def start(self):
        """What it says until its window comes."""
        program = Program(data=self.data).start(drive=False)
        try:
            return wait_until(lambda: "Setup complete" in program.printed() and program.printed())
        finally:
            program.stop(signal.SIGKILL)

    def rows(self, sql):
        with contextlib.closing(sqlite3.connect(self.file)) as file:
            return file.execute(sql).fetchall()

    def use_small_disk(self):
        subprocess.run(["mount", "-t", "tmpfs", "-o", "size=64m", "disk", self.data], check=True)
        self.addCleanup(subprocess.run, ["umount", "--lazy", self.data])

    def overwrite_first_page_of(self, name):
        """Of this table or index."""
        (page,), = self.rows(f"SELECT rootpage FROM sqlite_master WHERE name = '{name}'")
        (size,), = self.rows("PRAGMA page_size")
        with self.file.open("r+b") as file:
            file.seek((page - 1) * size)
            file.write(b"junk" * (size // 4))

    def test_the_window_says_what_was_set_aside(self):
        self.file.parent.mkdir(parents=True)
        self.file.write_text("no database" * 1000)
        (self.file.parent / "settings.toml").write_text("[.audio]")
        with Program(data=self.data) as program:
            shown = wait_until(lambda: program.script("return document.querySelector('[role=alert]')?.textContent"))
        for part in ("was set aside", "settings.toml.backup.", "corvex_lumora.db.corrupt."):
            self.assertIn(part, shown)

    def test_the_two_files_alone_bring_everything_to_another_computer(self):
        """Where the program has been started before. Whoever copies them does not think of their logs."""
        def set_goal_and_close(data, seconds):
            with Program(data=data) as program:
                program.command("set_user_goal", trackName="spa", carName="BMW M4 GT3", targetLapTime=seconds)
                self.assertEqual(program.close_window(), 0)

        set_goal_and_close(self.data, 137.5)
        copy = shutil.copy(self.file, tempfile.mkdtemp())
        set_goal_and_close(self.data, 150)
        shutil.copy(copy, self.file)
        self.assertEqual(self.rows("SELECT target_lap_time FROM user_goals"), [(137.5,)])
        self.assertEqual(self.file.with_name("telemetry.db-wal").stat().st_size, 0)

    def test_a_start_that_fails_says_why_in_a_window(self):
        self.start()
        with contextlib.closing(sqlite3.connect(self.file)) as file:
            file.execute("BEGIN EXCLUSIVE")
            program = Program(data=self.data).start(drive=False)
            self.addCleanup(program.stop, signal.SIGKILL)
            wait_until(lambda: "the database is locked by another process" in program.printed(), 60, "the refusal")
            search = ["xdotool", "search", "--onlyvisible", "--name", "Corvex Lumora cannot start"]
            wait_until(lambda: subprocess.run(search, capture_output=True).stdout, what="the window")

    def test_a_bad_page_among_the_laps_does_not_end_the_recording_for_good(self):
        self.start()
        self.overwrite_first_page_of("laps")
        with simulator("acc", "--kind", "practice", "--cars", "1", "--speed-up", "20") as game:
            self.addCleanup(game.kill)
            for expected in ("malformed", "[LAP] Completed lap"):
                program = Program(data=self.data).start(drive=False)
                self.addCleanup(program.stop, signal.SIGKILL)
                wait_until(lambda: expected in program.printed(), 90, expected)
                program.stop()
            game.kill()
        self.assertTrue(list(self.file.parent.glob("corvex_lumora.db.corrupt.*")))

    def test_a_bad_page_in_an_index_costs_no_session(self):
        self.start()
        with contextlib.closing(sqlite3.connect(self.file)) as file:
            file.executescript("""
                INSERT INTO sessions (session_id, track_name, car_name, started_at, game) VALUES (7, 'spa', 'BMW M4 GT3', 1, 'acc');
                INSERT INTO laps (session_id, lap_number, lap_time) VALUES (7, 1, 138.5)""")
        self.overwrite_first_page_of("idx_laps_session")
        sessions = {"includeWithoutTips": True}
        with Program(data=self.data) as program, self.assertRaises(Refused):
            program.command("get_sessions_with_tips", **sessions)
        with Program(data=self.data) as program:
            self.assertEqual([each["session_id"] for each in program.command("get_sessions_with_tips", **sessions)], [7])
            shown = wait_until(lambda: program.script("return document.querySelector('[role=alert]')?.textContent"))
        for part in ("Everything is back", "corvex_lumora.db.corrupt."):
            self.assertIn(part, shown)

    @unittest.skipUnless(os.geteuid() == 0, "mounts a small disk")
    def test_laps_driven_on_a_full_disk_are_there_afterwards(self):
        self.use_small_disk()
        ballast = self.data / "ballast"
        alert = "return document.querySelector('aside [role=alert]')?.textContent"
        with Program(data=self.data) as program:
            subprocess.run(["dd", "if=/dev/zero", f"of={ballast}", "bs=4k"], capture_output=True)
            with contextlib.ExitStack() as running:
                game = simulator("acc", "--kind", "practice", "--laps", "3", "--cars", "1", "--speed-up", "20")
                running.callback(running.enter_context(game).kill)
                self.assertIn("not being saved", wait_until(lambda: program.script(alert), 60, "the notice"))
                wait_until(lambda: program.printed().count("could not be stored") >= 3, 120, "three laps")
                self.assertNotIn("Completed lap", program.printed())
                ballast.unlink()
                wait_until(lambda: not program.script(alert), 60, "the end of the notice")
                self.assertGreaterEqual(program.printed().count("Completed lap"), 3, "he may close the program now")
        self.assertGreaterEqual(len(self.rows("SELECT * FROM laps WHERE lap_time > 0")), 3)
        self.assertEqual(len(self.rows("SELECT * FROM personal_bests")), 1)

        subprocess.run(["dd", "if=/dev/zero", f"of={ballast}", "bs=4k"], capture_output=True)
        self.file.with_name("corvex_lumora.db-shm").unlink(missing_ok=True)
        subprocess.run(["dd", "if=/dev/zero", f"of={ballast}2", "bs=4k"], capture_output=True)
        program = Program(data=self.data).start(drive=False)
        self.addCleanup(program.stop, signal.SIGKILL)
        wait_until(lambda: "is full. Free some space" in program.printed(), 60, "the refusal to start")

    @unittest.skipUnless(os.geteuid() == 0, "mounts a small disk")
    def test_a_damaged_file_waits_for_the_room_that_its_repair_takes(self):
        self.use_small_disk()
        self.start()
        self.overwrite_first_page_of("idx_laps_session")
        self.file.with_name("corvex_lumora.db.suspect").touch()
        disk = os.statvfs(self.data)
        ballast = self.data / "ballast"
        ballast.write_bytes(bytes(disk.f_bavail * disk.f_frsize - 300_000))
        program = Program(data=self.data).start(drive=False)
        self.addCleanup(program.stop, signal.SIGKILL)
        wait_until(lambda: "repairing it takes" in program.printed(), 60, "the refusal to start")
        program.stop(signal.SIGKILL)
        ballast.unlink()
        self.assertIn("Recovered 4 rows of 'data_repairs'", self.start())

    def test_the_oldest_file_is_read_under_today_s_names(self):
        self.old_file(0, """
            INSERT INTO sessions VALUES (1, 'Spa-Francorchamps', 'F1 23', 1);
            INSERT INTO user_goals VALUES ('Nürburgring', 'Mercedes-AMG GT3', 118.0, 100),
                                          ('Nurburgring', 'mercedes_amg_gt3', 117.5, 200)""")
        self.start()
        self.assertEqual(self.rows("PRAGMA user_version"), [(53,)])
        self.assertEqual(self.rows("SELECT track_name, game FROM sessions"), [("spa", "f1")])
        self.assertEqual(self.rows("SELECT * FROM user_goals"), [("nurburgring", "mercedes_amg_gt3", 117.5, 200, "", "")])

    def test_of_one_car_with_two_race_numbers_the_faster_lap_stays(self):
        self.old_file(4, """
            INSERT INTO personal_bests (track_name, car_name, best_lap_time, lap_id, achieved_at) VALUES
                ('spa', 'BMW M4 GT3 #12', 140.2, 1, 1), ('spa', 'BMW M4 GT3 #7', 139.8, 2, 1)""")
        self.start()
        self.assertEqual(self.rows("SELECT car_name, best_lap_time FROM personal_bests"), [("bmw_m4_gt3", 139.8)])

    def test_an_upgrade_that_was_cut_off_is_brought_to_its_end(self):
        """It had added a column, and not yet noted that it had."""
        self.old_file(2, """
            ALTER TABLE personal_bests ADD COLUMN session_type INTEGER;
            ALTER TABLE personal_bests ADD COLUMN is_wet INTEGER NOT NULL DEFAULT 0;
            INSERT INTO personal_bests VALUES (1, 'spa', 'BMW M4 GT3', 138.5, 40, 50, 48.5, 1, 1, 10, 1)""")
        self.start()
        self.assertEqual(self.rows("SELECT car_name, best_sector_2, session_type, is_wet FROM personal_bests"),
                         [("bmw_m4_gt3", 50, 10, 1)])

    def test_a_best_lap_that_is_deleted_passes_to_the_next_one_of_its_layout(self):
        with Program(data=self.data) as program:
            with contextlib.closing(sqlite3.connect(self.file)) as file:
                file.executescript("""
                    INSERT INTO sessions (session_id, track_name, car_name, started_at) VALUES
                        (1, 'bahrain', 'BMW M4 GT3', 1), (2, 'bahrain', 'BMW M4 GT3', 2);
                    INSERT INTO laps (session_id, lap_number, lap_time, track_layout) VALUES
                        (1, 1, 100, 'gp'), (2, 1, 101, 'gp'), (2, 2, 60, 'short');
                    INSERT INTO personal_bests (track_name, car_name, best_lap_time, lap_id, achieved_at, track_layout)
                        VALUES ('bahrain', 'bmw_m4_gt3', 100, 1, 1, 'gp')""")
            program.command("delete_session", sessionId=1)
            self.assertEqual(self.rows("SELECT best_lap_time, lap_id FROM personal_bests"), [(101, 2)])
            self.assertEqual(self.rows("SELECT session_id FROM sessions"), [(2,)])

    def test_after_a_pulled_plug_the_open_lap_counts_for_nothing(self):
        program = Program(data=self.data).start(drive=False)
        self.addCleanup(program.stop, signal.SIGKILL)
        with simulator("acc", "--kind", "practice", "--cars", "1", "--speed-up", "20", named="AC2-Win64-Shipping.exe") as game:
            program.wait_for_log("[LAP] Completed lap", 60)  # a busy machine may miss the first
            wait_until(lambda: self.rows("SELECT 1 FROM laps WHERE lap_time IS NULL"), what="the next lap")
            program.stop(signal.SIGKILL)
            game.kill()
        driven = "SELECT lap_number, lap_time, is_valid, exclusion_reason FROM laps WHERE lap_time IS NOT NULL"
        before = self.rows(driven)
        self.assertIn("CVX-6049: tagged 1 open lap rows from earlier runs abandoned", self.start())
        self.assertEqual(self.rows("SELECT is_valid, exclusion_reason FROM laps WHERE lap_time IS NULL"), [(0, "abandoned")])
        self.assertEqual(self.rows(driven), before)
        self.assertIn("CVX-6049: tagged 0 open lap rows", self.start())


if __name__ == "__main__":
    unittest.main()

"""A user whose name no single code page has, so that every folder of his has it too, and whose documents lie in OneDrive.
`./test windows` runs it."""
import os
import tempfile
import unittest

from program import Program, wait_until
from test_driving import drive, tell
from test_setup_findings import ACC

NAME = "größe 日"


class Names(unittest.TestCase):
    def test_settings_laps_and_setups_are_written_and_read_again(self):
        before = os.environ.get("USER")
        os.environ["USER"] = NAME  # Wine names its user after this
        self.addCleanup(lambda: os.environ.pop("USER") if before is None else os.environ.update(USER=before))
        import under_wine
        data = tempfile.mkdtemp()
        under_wine.run("reg", "add", r"HKCU\Software\Microsoft\Windows\CurrentVersion\Explorer\User Shell Folders", "/v",
                       "Personal", "/t", "REG_EXPAND_SZ", "/d", r"%USERPROFILE%\OneDrive\Dokumente", "/f")

        with Program(data=data) as program:
            program.skip_first_start()
            program.command("update_config", updates={"audio": {"input_device": NAME}})
            with drive("acc", "--kind", "practice", "--laps", "3", named=ACC) as game:
                tell(game, "box")
                setups = under_wine.user_folder() / "OneDrive/Dokumente/Assetto Corsa Competizione/Setups"
                file = wait_until(lambda: next(setups.rglob("Corvex Practice Dry*.json"), None), 120, "the setup")
                self.assertEqual(wait_until(lambda: program.command("get_garage_setup"), what="its name"), file.stem)
                tell(game, "go")
                game.communicate()
            program.wait_for_log("Disconnected from ACC")
            laps = wait_until(lambda: self.closed_laps(program), what="the end of the lap that he had begun")
            self.assertGreaterEqual(len(laps), 2)
            self.assertIn(NAME, program.log())

        with Program(data=data) as program:
            self.assertEqual(program.command("get_config")["audio"]["input_device"], NAME)
            self.assertEqual(self.laps(program), laps)

    def closed_laps(self, program):
        laps = self.laps(program)
        return laps if all(lap["lap_time"] or not lap["is_valid"] for lap in laps) else None

    def laps(self, program):
        session, = wait_until(lambda: program.command("get_sessions_with_tips", includeWithoutTips=True), what="the session")
        return wait_until(lambda: program.command("get_session_lap_options", sessionId=session["session_id"]))


if __name__ == "__main__":
    unittest.main()

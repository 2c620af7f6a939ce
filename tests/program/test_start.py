import contextlib
import pathlib
import re
import signal
import tempfile
import unittest

from program import WINDOWS, Program, Refused, wait_until

if WINDOWS:
    import under_wine


class Start(unittest.TestCase):
    """Every test has a data folder of its own, and one program at a time."""

    def setUp(self):
        self.data = pathlib.Path(tempfile.mkdtemp())

    @contextlib.contextmanager
    def program(self, *arguments, drive=True, **environment):
        program = Program(*arguments, data=self.data, **environment)
        try:
            yield program.start(drive=drive)
        finally:
            program.stop(signal.SIGKILL)

    def test_the_first_start_makes_settings_and_dated_logs(self):
        with self.program() as program:
            folder = self.data / "Corvex Durevarudu/Corvex Lumora/data"
            self.assertIn("always_display_overlays = false", (folder / "settings.toml").read_text())
            program.wait_for_log("[STARTUP] Overlay position validation: all positions valid")
            names = sorted(log.name for log in (folder / "logs").iterdir())
            stamp = re.fullmatch(r"coaching_debug_(\d{8}_\d{6})\.log", names[0])[1]
            self.assertEqual(names[1:], [f"corvex_lumora_{stamp}.log"])
            self.assertRegex(program.log(), r"^\[\d{4}-\d\d-\d\d \d\d:\d\d:\d\d INFO corvex_lumora_lib\] "
                                            r"Corvex Lumora v1\.7\.0 starting\.\.\.\n")

    def test_the_broadcast_edition_keeps_its_own_files(self):
        with self.program(VITE_APP_MODE="Broadcast") as program:
            self.assertEqual(program.command("get_app_mode"), "broadcast")
            editions = list((self.data / "Corvex Durevarudu").iterdir())
            self.assertEqual([folder.name for folder in editions], ["Corvex Castora"])
            self.assertIn("spectator_mode = true", (editions[0] / "data/settings.toml").read_text())
            logs = [log.name for log in (editions[0] / "data/logs").iterdir()]
            self.assertRegex(" ".join(logs), r"^corvex_castora_\d{8}_\d{6}\.log$")

    def test_a_second_start_calls_the_first_forward_and_ends(self):
        with self.program("corvex:first") as first:
            self.assertEqual(first.script("return await shell.deepLink.current()"), ["corvex:first"])
            first.script("window.links = []; await shell.deepLink.onOpen(opened => links.push(...opened))")
            second = Program("corvex:room/7", "other", data=self.data, VITE_APP_MODE="broadcast").start(drive=False)
            self.assertEqual(second.process.wait(30), 0)
            self.assertEqual(second.printed().strip(),
                             "[SINGLE-INSTANCE] Already running, focusing the existing window and exiting")
            first.wait_for_log("Second instance blocked - focusing existing window")
            self.assertEqual(wait_until(lambda: first.script("return links"), what="the link"), ["corvex:room/7"])
            wait_until(lambda: first.script("return document.visibilityState") == "visible", what="the window")
            other_edition = Program("--broadcast", data=self.data).start(drive=False)
            self.assertEqual(other_edition.wait_for_end(), 0)
            wait_until(lambda: "can't run at the same time" in first.script(
                "return document.querySelector('.toasts').innerText"), what="why the other edition does not start")

            first.process.send_signal(signal.SIGSTOP)
            hangs = Program(data=self.data, DISPLAY="").start(drive=False)
            self.assertEqual(hangs.wait_for_end(), 0)
            self.assertIn("it does not respond", hangs.printed())

            with self.program(drive=False) as late:
                wait_until(lambda: "Already running" in late.printed(), what="the first one's lock")
                first.process.kill()  # the process of its page may live on for a while
                first.process.wait()
                wait_until(lambda: "Setup complete" in late.printed(), what="the start in its place")
            with self.program() as third:
                self.assertNotIn("Already running", third.printed())

    def test_a_route_of_the_pages_gets_the_entry_page_and_its_policy(self):
        with self.program() as program:
            policy, text = program.script("const a = await fetch('/settings/voice');"
                                          "return [a.headers.get('Content-Security-Policy'), await a.text()]")
            self.assertTrue(policy.startswith("default-src 'self'; script-src 'self' 'unsafe-inline' 'sha256-"), policy)
            self.assertIn('<div id="page">', text)

    def test_a_message_without_the_token_of_our_pages_is_not_heard(self):
        with self.program() as program:
            for message in ('["", "command", "get_app_mode", "{}"]', '["command", "get_app_mode"]', '"get_app_mode"', "{}"):
                answer = program.post(message)
                self.assertEqual(answer, '{"error":"Only the program\'s own pages may call it"}')

    def test_closing_the_window_ends_everything_at_once(self):
        with self.program() as program:
            program.command("show_main_window")
            self.assertEqual(program.close_window(), 0)
            self.assertRegex(program.log(), r"(?s)Main window closing - shutting down\n.*\] "
                                            r"Application closing - forcing process exit\n")

    def test_a_restart_is_a_new_program_in_the_same_process(self):
        with self.program() as program:
            with contextlib.suppress(RuntimeError):  # the page goes before it can answer
                program.script("shell.process.restart()")
            wait_until(lambda: program.printed().count("Setup complete") == 2)
            if WINDOWS:  # where no process can become another program
                self.assertEqual(program.process.wait(60), 0)
                under_wine.log_out()
            else:
                self.assertIsNone(program.process.poll())

    def test_a_log_out_is_a_clean_end(self):
        with self.program() as program:
            program.wait_for_log("Setup complete")
            self.assertEqual(program.stop(signal.SIGTERM), 0)
            self.assertIn("[SHUTDOWN] ExitRequested received - forcing clean process exit", program.log())

    def test_without_a_data_folder_it_says_why_it_ends(self):
        file, drive = self.data / "file", self.data / "drive"
        file.touch()
        drive.symlink_to(self.data / "not connected")
        for place in (file,) if WINDOWS else (file, drive):
            program = Program(data=place, DISPLAY="").start(drive=False)  # else a box waits for a click
            self.assertEqual(program.wait_for_end(), 1)
            self.assertRegex(program.printed(), r'Failed to create app data directory '
                             r'".+Corvex Durevarudu\W+Corvex Lumora\W+data": a part of this path is no folder')

    @unittest.skipUnless(WINDOWS, "Linux brings its web view")
    def test_without_a_web_view_it_says_what_to_install(self):
        program = Program(data=self.data, WEBVIEW2_BROWSER_EXECUTABLE_FOLDER="nowhere").start(drive=False)
        self.assertNotEqual(program.wait_for_end(), 0)
        self.assertIn("Evergreen Bootstrapper", program.printed())

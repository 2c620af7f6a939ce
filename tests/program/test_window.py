import os
import contextlib
import subprocess
import tempfile
import unittest

from program import Program, Refused, wait_until


class Window(unittest.TestCase):
    def test_the_page_talks_to_the_program(self):
        with Program() as program:
            self.assertEqual(program.script("return await shell.app.version()"), "1.7.0")
            for refused in ("return await shell.invoke('no_such_command')",
                            "return await shell.window.setPosition(1, 1)"):  # only overlays move themselves
                with self.assertRaises(Refused):
                    program.script(refused)
            with contextlib.suppress(RuntimeError):  # the page goes before it can answer
                program.script("return await shell.process.exit()")
            self.assertEqual(program.process.wait(60), 0)
            self.assertIn("[SHUTDOWN] ExitRequested received - forcing clean process exit", program.log())

    def test_a_page_cannot_end_or_freeze_the_program_nor_leave_it(self):
        pipe = os.path.join(tempfile.mkdtemp(), "pipe")
        os.mkfifo(pipe)
        with Program() as program:
            self.assertTrue(program.script("return await shell.paths.resolve('')").startswith("/"))
            with self.assertRaisesRegex(Refused, "no such file"):
                program.script("await shell.images.fromPath(arguments[0])", pipe)
            with self.assertRaisesRegex(Refused, "too long"):
                program.command("x" * 100_000)
            for address in ("about:blank", "http://127.0.0.1:9/"):
                program.script("window.stayed = true; location.href = arguments[0]", address)
                self.assertTrue(program.script("await new Promise(go => setTimeout(go, 500)); return window.stayed"))

    def test_a_window_on_another_desktop_is_hidden_for_its_page(self):
        desktop = subprocess.Popen("jwm", stderr=subprocess.DEVNULL)
        self.addCleanup(desktop.wait)
        self.addCleanup(desktop.kill)
        with Program() as program:
            self.wait_until_seen(program)
            for shown, hidden in (("1", True), ("0", False)):
                subprocess.run(["xdotool", "set_desktop", shown], check=True)
                wait_until(lambda: program.script("return document.hidden") == hidden, what=f"desktop {shown}")

    def test_a_second_start_brings_a_minimised_window_back(self):
        desktop = subprocess.Popen("jwm", stderr=subprocess.DEVNULL)
        self.addCleanup(desktop.wait)
        self.addCleanup(desktop.kill)
        with Program() as program:
            self.wait_until_seen(program)
            subprocess.run(["xdotool", "windowminimize", program.window_number()], check=True)
            wait_until(lambda: program.script("return await shell.window.isMinimised()"), what="the minimised window")
            self.assertEqual(Program().start(drive=False).process.wait(60), 0)
            wait_until(lambda: program.script("return await shell.window.isFocused() && !await shell.window.isMinimised()"),
                       what="the window")

    def wait_until_seen(self, program):
        """The page shows its window when it stands; until then that would undo what a test does to it."""
        def active():
            subprocess.run(["xdotool", "windowactivate", program.window_number()], capture_output=True)
            return program.script("return !!document.querySelector('main *') && !document.hidden &&"
                                  "await shell.window.isFocused()")

        wait_until(active, what="the window in front")

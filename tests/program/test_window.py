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
            self.assertEqual(program.process.wait(20), 0)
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
            program.command("show_main_window")
            subprocess.run(["xdotool", "windowactivate", "--sync", program.window_number()], check=True, timeout=20)
            for shown, hidden in (("1", True), ("0", False)):
                subprocess.run(["xdotool", "set_desktop", shown], check=True)
                wait_until(lambda: program.script("return document.hidden") == hidden, what=f"desktop {shown}")

    def test_a_second_start_brings_a_minimised_window_back(self):
        desktop = subprocess.Popen("jwm", stderr=subprocess.DEVNULL)
        self.addCleanup(desktop.wait)
        self.addCleanup(desktop.kill)
        with Program() as program:
            program.command("show_main_window")
            subprocess.run(["xdotool", "windowminimize", "--sync", program.window_number()], check=True, timeout=20)
            self.assertTrue(program.script("return await shell.window.isMinimised()"))
            self.assertEqual(Program().start(drive=False).process.wait(20), 0)
            wait_until(lambda: program.script("return await shell.window.isFocused()"), what="the window")
            self.assertFalse(program.script("return await shell.window.isMinimised()"))

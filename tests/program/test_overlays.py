import contextlib
import itertools
import os
import signal
import subprocess
import tempfile
import unittest

from program import WINDOWS, Program, Refused, wait_until
from test_game import simulator


def xdotool(*arguments):
    return subprocess.run(["xdotool", *map(str, arguments)], capture_output=True, text=True).stdout


def shown(title):
    """Place and size of the visible window of that title."""
    told = xdotool("search", "--onlyvisible", "--name", f"^{title}$", "getwindowgeometry", "--shell")
    values = dict(line.split("=") for line in told.split())
    return tuple(int(values[key]) for key in ("X", "Y", "WIDTH", "HEIGHT")) if values else None


def web_processes(program):
    found = subprocess.run(["pgrep", "-P", str(program.process.pid), "WebKitWebProces"], capture_output=True, text=True)
    return set(map(int, found.stdout.split()))


class Overlays(unittest.TestCase):
    def start(self, process):
        self.enterContext(process)
        self.addCleanup(process.kill)
        return process

    def race(self):
        return self.start(simulator("acc", "--kind", "race", "--cars", "8", named="AC2-Win64-Shipping.exe"))

    def setUp(self):
        for helper in ("openbox", "xcompmgr"):
            self.start(subprocess.Popen([helper], stderr=subprocess.DEVNULL))
        self.data = tempfile.mkdtemp()

    def expect(self, title, geometry):
        wait_until(lambda: shown(title) == geometry, what=f"{title} at {geometry}")

    @contextlib.contextmanager
    def held_button(self, program, x, y):
        """The left one, at that place of the page. Under Wine the page lives elsewhere, and hears from its driver what the
        pointer does."""
        def act(*actions):
            if WINDOWS:
                program.ask("POST", "/actions", {"actions": [{"type": "pointer", "id": "mouse", "actions": [*actions]}]})

        places = itertools.cycle([x + 1, x])
        act({"type": "pointerMove", "x": x, "y": y}, {"type": "pointerDown", "button": 0})
        if not WINDOWS:
            xdotool("mousedown", 1)
        yield lambda: act({"type": "pointerMove", "x": next(places), "y": y})
        act({"type": "pointerUp", "button": 0})
        if not WINDOWS:
            xdotool("mouseup", 1)

    def test_one_is_switched_on_scaled_dragged_and_found_there_again(self):
        with Program(data=self.data) as program:
            program.command("update_config", updates={"ui": {"overlay_server": {"race_control_pin": "481516"}}})
            program.command("set_always_display_overlays", enabled=True)
            for name in ("delta", "fuel"):
                program.command("set_overlay_enabled", overlayName=name, enabled=True)
            self.expect("Fuel Monitor", (860, 365, 200, 350))
            program.command("update_overlay_scale", overlayName="fuel", scale=9)
            self.expect("Fuel Monitor", (760, 190, 400, 700))

            for label in ("layout-editor", "overlay-fuel"):
                program.window(label)
                with self.assertRaisesRegex(Refused, "only for the main window"):
                    program.command("get_config")
                self.assertNotIn("481516", str(program.command("get_overlay_look")))
            wait_until(lambda: "laps of fuel" in program.script("return document.body.textContent"), what="samples")

            program.script("await shell.webview.setZoom(1.25)")  # as Windows' "Text size" does
            wait_until(lambda: program.script("return innerWidth") == 320, what="the larger page")
            xdotool("mousemove", 780, 220)
            with self.held_button(program, 16, 24) as move:
                wait_until(lambda: xdotool("mousemove", 1530, 220, "mousemove_relative", 0, 1, "mousemove", 1530, 220) or
                           move() or (shown("Fuel Monitor") or [0])[0] == 1510, what="the drag")
            self.expect("Fuel Monitor", (1520, 190, 400, 700))

        with Program(data=self.data) as program:
            program.command("set_always_display_overlays", enabled=True)
            self.expect("Fuel Monitor", (1520, 190, 400, 700))
            wait_until(lambda: shown("Delta Timer"), what="the delta")

    def test_they_follow_the_session_and_the_game(self):
        with Program(data=self.data) as program:
            program.command("set_always_display_overlays", enabled=True)
            program.command("set_overlay_enabled", overlayName="fuel", enabled=True)
            wait_until(lambda: shown("Fuel Monitor"), what="the fuel")
            program.command("set_overlay_layout", gameId="acc", sessionType="race")
            for name, enabled in (("fuel", False), ("tires", True), ("standings", True)):
                program.command("set_overlay_enabled", overlayName=name, enabled=enabled)
            program.command("update_overlay_position", overlayName="standings", x=5, y=5)
            program.command("set_overlay_layout", gameId="acc")
            program.command("set_always_display_overlays", enabled=False)
            self.expect("Fuel Monitor", None)

            game = self.race()
            self.expect("Standings", (0, 0, 500, 270))
            self.expect("Fuel Monitor", None)
            program.window("overlay-standings")
            wait_until(lambda: program.script("return document.querySelector('.focused')?.textContent"), what="the own row")

            program.window("main")
            program.command("set_always_display_overlays", enabled=True)
            program.command("set_overlay_layout", gameId="lmu")
            program.window("layout-editor")
            program.click("button", "Back to this session's layout")
            program.window("main")
            wait_until(lambda: program.command("get_layout_editor_state")["active_layout"] == "acc:race", what="the way back")
            program.command("set_always_display_overlays", enabled=False)

            game.kill()
            self.expect("Standings", None)
            self.race()
            self.expect("Standings", (0, 0, 500, 270))

    @unittest.skipIf(WINDOWS, "nothing of this shows under Wine: see docs/windows.md")
    def test_one_lies_over_the_game_without_taking_from_it_and_outlives_its_process(self):
        events = tempfile.TemporaryFile()
        self.addCleanup(events.close)

        def game_got(kind):
            events.seek(0)
            return kind in events.read()

        def shows_fuel():
            """The figures are white, and the game behind is black."""
            brightest = subprocess.run(["import", "-window", "root", "-crop", "200x350+860+365", "-format", "%[fx:maxima]",
                                        "info:"], capture_output=True, text=True).stdout
            return float(brightest) > 0.8

        with Program(data=self.data) as program:
            program.wait_for_log("Main window shown")
            own_processes = web_processes(program)
            self.race()
            self.start(subprocess.Popen(["stdbuf", "-oL", "xev", "-rv", "-name", "Game"], stdout=events))
            wait_until(lambda: shown("Game"), what="the game's window")
            xdotool("search", "--name", "^Game$", "windowactivate", "--sync")
            subprocess.run(["wmctrl", "-r", "Game", "-b", "add,fullscreen"], check=True)
            self.expect("Game", (0, 0, 1920, 1080))
            self.assertFalse(shows_fuel())

            program.command("set_overlay_enabled", overlayName="fuel", enabled=True)
            wait_until(shows_fuel, what="the fuel over the game")
            xdotool("mousemove", 960, 540, "click", 1, "key", "q")
            wait_until(lambda: game_got(b"ButtonPress") and game_got(b"keysym 0x71"), what="click and key in the game")
            for opacity, is_bright in ((30, False), (100, True)):
                program.command("update_overlay_opacity", overlayName="fuel", opacity=opacity)
                wait_until(lambda: shows_fuel() == is_bright, what=f"an opacity of {opacity} %")

            program.command("set_overlay_enabled", overlayName="speedometer", enabled=True)
            wait_until(lambda: shown("Speedometer"), what="the speedometer")
            ended = web_processes(program) - own_processes
            for process in ended:
                os.kill(process, signal.SIGKILL)
            new_processes = lambda: web_processes(program) - own_processes - ended
            wait_until(new_processes, what="a new process")
            wait_until(lambda: shown("Speedometer") and shows_fuel(), what="both again")
            self.assertEqual(len(new_processes()), 1)

    def test_one_that_the_game_cannot_fill_stays_closed(self):
        with Program(data=self.data) as program:
            program.command("set_always_display_overlays", enabled=True)
            with contextlib.suppress(Refused):  # the choice holds although that game is not running
                program.command("connect_to_game", gameId="ac_evo")
            for name in ("standings", "fuel"):
                program.command("set_overlay_enabled", overlayName=name, enabled=True)
            program.wait_for_log("[OVERLAY] Skipping standings: ac_evo cannot fill it")
            wait_until(lambda: shown("Fuel Monitor"), what="the fuel")
            self.assertIsNone(shown("Standings"))

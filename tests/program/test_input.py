"""Keys come from the X server, pedals from a stand-in inside the program, and the shakers are null sinks."""
import array
import pathlib
import subprocess
import tempfile
import time
import unittest

from program import BUILD, WINDOWS, Program, Refused, wait_until
from test_driving import drive
from test_game import simulator
from test_overlays import shown, xdotool

F9 = {"Keyboard": {"key_code": 120, "key_name": "F9"}}
F13, F14, VOLUME_UP, PAD_1, END = 191, 192, 123, 87, 115  # the X server's numbers


class Keys(Program):
    def press_when_asked(self, ask, key):
        before = self.log().count("Enabling button capture")
        ask()
        wait_until(lambda: self.log().count("Enabling button capture") > before, what="the capture")
        xdotool("key", key)

    def capture(self, key):
        self.press_when_asked(lambda: self.script("window.captured = shell.invoke('start_button_capture')"), key)
        return self.script("return await window.captured")

    def record(self, *events):
        self.script("window.told = [];"
                    "for (const name of arguments[0]) await shell.events.listen(name, (what) => told.push([name, what]))", events)

    def told(self, event):
        return [what for name, what in self.script("return window.told") if name == event]


class Rig(Keys):
    def __init__(self, data=None, **environment):
        data = pathlib.Path(data or tempfile.mkdtemp())
        self.axes = data / "axes"
        super().__init__(data=data, LD_PRELOAD=str(BUILD / "libstand-in-pedals.so"), STAND_IN_PEDALS=str(self.axes),
                         **environment)
        self.environment["ASAN_OPTIONS"] += ":verify_asan_link_order=0"

    def __enter__(self):
        super().__enter__()
        self.wait_for_log("[INPUT] Watching the keyboard", 60)
        return self

    def move_axes(self, *values):
        """Without any, the pedals are unplugged."""
        (self.data / "next").write_text(" ".join(map(str, values)))
        (self.data / "next").replace(self.axes)

    def shows(self, selector, words):
        wait_until(lambda: words in self.script("return document.querySelector(arguments[0])?.innerText ?? ''", selector),
                   60, f"{words!r} in {selector}")


class NumericPad(unittest.TestCase):
    def test_a_key_is_the_same_with_and_without_num_lock(self):
        with Keys() as program:
            program.wait_for_log("WH_KEYBOARD_LL installed" if WINDOWS else "[INPUT] Watching the keyboard")
            if WINDOWS:  # Wine hears only the keys of its own windows
                xdotool("windowfocus", "--sync", wait_until(lambda: xdotool("search", "--name", " - v1").split())[-1])
            program.record("overlay-ctrl-positioning")
            fired = {}
            for name, code in (("Kp1", 0x61), ("End", 0x23)):  # as Windows called it without NumLock, and so it was stored
                button = {"Keyboard": {"key_code": code, "key_name": name}}
                program.command("save_action_binding", action="PositionOverlays", binding=button)
                before = len(program.told("overlay-ctrl-positioning"))
                for _ in range(2):
                    self.assertEqual(program.capture(PAD_1)["Keyboard"]["key_name"], "Kp1")
                    self.assertEqual(program.capture(END)["Keyboard"]["key_name"], "End")
                    xdotool("key", PAD_1, "key", "Num_Lock")
                    program.capture("F9")  # all before it has been carried out
                fired[name] = program.told("overlay-ctrl-positioning")[before:]
            self.assertEqual(fired, {"Kp1": [True, False] * 2, "End": [True, False] * WINDOWS})


class Input(unittest.TestCase):
    def start(self, process):
        self.enterContext(process)
        self.addCleanup(process.kill)
        return process

    def test_keys_are_bound_and_fire(self):
        with Rig() as rig:
            rig.record("coaching-warning", "coaching-config-changed", "race-update-requested", "overlay-ctrl-positioning",
                       "overlay-hotkey-fired")
            self.assertEqual(rig.capture("F9"), F9)
            rig.command("save_action_binding", action="ToggleCoaching", binding=F9)
            xdotool("keydown", "F9", "sleep", 1, "keyup", "F9")  # long enough to repeat
            wait_until(lambda: rig.told("coaching-warning"), what="the notice")
            self.assertFalse(rig.command("get_config")["coaching"]["enabled"])

            nameless = rig.capture(F13)
            self.assertEqual(nameless, {"Keyboard": {"key_code": 124, "key_name": "Unknown"}})
            rig.command("save_action_binding", action="RequestRaceUpdate", binding=F9)
            rig.command("save_action_binding", action="ToggleCoaching", binding=nameless)
            rig.command("save_action_binding", action="PositionOverlays", binding=rig.capture("Control_L"))
            rig.command("set_overlay_hotkey", overlayName="pit_weather", button=rig.capture("KP_Enter"))
            with self.assertRaisesRegex(Refused, "Unknown action: racetoggle"):
                rig.command("save_action_binding", action="racetoggle", binding=F9)
            xdotool("key", F14, VOLUME_UP, "F9", F13, "Control_L", "Return")

            self.assertEqual(wait_until(lambda: rig.told("overlay-hotkey-fired"), what="the last key"),
                             [{"overlay_name": "pit_weather", "enabled": True}])
            self.assertEqual(rig.told("coaching-warning"),
                             [{"message_key": "toast.coaching_disabled"}, {"message_key": "toast.coaching_enabled"}])
            self.assertEqual([each["enabled"] for each in rig.told("coaching-config-changed")], [False, True])
            self.assertEqual(rig.told("race-update-requested"), [None])
            self.assertEqual(rig.told("overlay-ctrl-positioning"), [True, False])

    def test_keys_work_the_overlays_and_the_engineer_in_a_race(self):
        with Rig() as rig:
            for action, key in (("ToggleOverlays", "F1"), ("TogglePositioningMode", "F2"), ("RequestRaceUpdate", "F3")):
                rig.command("save_action_binding", action=action, binding={"Keyboard": {"key_code": 0, "key_name": key}})
            rig.command("set_overlay_enabled", overlayName="fuel", enabled=True)
            for key, is_shown in (("F2", True), ("F1", False), ("F1", True), ("F2", False)):
                xdotool("key", key)
                wait_until(lambda: bool(shown("Fuel Monitor")) == is_shown, 60, f"the overlay after {key}")
            rig.wait_for_log("[ACTION] ToggleOverlays -> hidden (1 window(s))")

            self.start(simulator("acc", "--kind", "race", "--cars", "8", "--speed-up", "5", named="AC2-Win64-Shipping.exe"))
            wait_until(lambda: xdotool("key", "F3", "sleep", 0.5) or "-> generated briefing" in rig.log(), 90, "the briefing")

    def test_shakers_play_a_test_and_the_drive_and_outlast_a_pulled_plug(self):
        def pactl(*words):
            return subprocess.run(["pactl", *words], capture_output=True, text=True)

        def sink(name):
            return pactl("load-module", "module-null-sink", f"sink_name={name}", "rate=48000",
                         f"sink_properties=device.description={name}").stdout.strip()

        def listen(name):
            file = pathlib.Path(tempfile.mkdtemp()) / name
            with file.open("wb") as sound:
                self.start(subprocess.Popen(["parec", f"--device={name}.monitor", "--format=s16le", "--rate=48000",
                                             "--channels=2", "--latency-msec=20"], stdout=sound, stderr=subprocess.DEVNULL))
            wait_until(lambda: file.stat().st_size, what="the recording")
            return lambda: array.array("h", (sound := file.read_bytes())[:len(sound) // 4 * 4])

        self.start(subprocess.Popen(["pulseaudio", "-n", "--exit-idle-time=-1", "--use-pid-file=no", "-L",
                                     "module-native-protocol-unix"], stderr=subprocess.DEVNULL))
        wait_until(lambda: pactl("info").returncode == 0, what="the sound server")
        sink("Speakers")
        plug = sink("SeatShaker")
        with Rig(SDL_AUDIODRIVER="pulseaudio") as rig:
            speakers, shaker = listen("Speakers"), listen("SeatShaker")
            seat = rig.command("add_haptic_output", outputType="seat", deviceName="SeatShaker", channel="left")["id"]
            rig.wait_for_log("[HAPTIC] Configured 1 outputs on 1 devices")
            wait_until(lambda: rig.command("test_haptic_output", id=seat) or max(shaker()) > 5000, 60, "the test signal")
            self.assertFalse(any(shaker()[1::2]), "the right side")

            pactl("unload-module", plug)
            rig.command("update_config", updates={"haptic": {"enabled": True}, "audio": {"enabled": False}})
            self.start(simulator("acc", "--kind", "practice", "--cars", "1", named="AC2-Win64-Shipping.exe"))
            rig.wait_for_log("[HAPTIC] Device 'SeatShaker' still unavailable: Device 'SeatShaker' not found", 60)
            sink("SeatShaker")
            shaker = listen("SeatShaker")
            rig.wait_for_log("[HAPTIC] Device 'SeatShaker' reopened", 60)
            wait_until(lambda: max(shaker()) > 1000, 60, "the engine and the road")
            self.assertFalse(any(speakers()))

    def test_by_clicks_alone_a_rig_is_set_up_and_found_again_for_a_drill(self):
        brake, toggle = "section[aria-label=Brake]", "[aria-label='Coaching on/off']"

        def reads(position):
            wait_until(lambda: abs((rig.command("get_pedal_input") or 0) - position) < 1e-4, what=f"the brake at {position}")

        def has_a_lap_to_practise():
            time.sleep(1)
            return any(point["brake"] > 0.5 for session in rig.command("get_sessions_with_tips", includeWithoutTips=True)
                       if session["best_lap_time"] > 0
                       for lap in rig.command("get_pedal_drill_session", sessionId=session["session_id"])["laps"]
                       for point in lap["points"])

        with Rig() as rig:
            rig.move_axes(0, 0, -32768)
            rig.click("a[href='/settings/controls']")
            rig.press_when_asked(lambda: rig.click(f"{toggle} button", "Set"), "F9")
            rig.shows(toggle, "F9")
            wait_until(lambda: xdotool("key", "F9", "sleep", 0.5) or "Coaching is o" in rig.script("return document.body.innerText"),
                       60, "the notice")
            rig.click("button", "+ Seat")
            rig.click("section[aria-label=Seat] button", "Test")

            rig.click(f"{brake} button", "Detect")
            rig.shows(brake, "Press the pedal")
            rig.move_axes(0, 0, 0)
            reads(0.4898)
            rig.click(f"{brake} button", "Calibrate")
            rig.wait_for_log("Starting brake pedal calibration")
            for value, position in ((-20000, 0.1784), (20000, 0.8012)):
                rig.move_axes(0, 0, value)
                reads(position)
            rig.click(f"{brake} button", "Done")
            rig.wait_for_log("Calibration complete: min=0.195, max=0.805")
            rig.move_axes()
            rig.shows(brake, "Pedals (not connected)")
            self.assertIsNone(rig.command("get_pedal_input"))

            game = self.start(drive("acc", "--kind", "practice", "--laps", "30", named="AC2-Win64-Shipping.exe"))
            wait_until(has_a_lap_to_practise, 180, "a clean lap")
            game.kill()
            rig.close_window()

        with Rig(rig.data) as rig:
            rig.move_axes(0, 0, 10000)
            rig.click("a[href='/settings/controls']")
            rig.shows(toggle, "F9")
            rig.shows("section[aria-label=Seat]", "Curbs")
            reads(0.7449)
            rig.click("a[href='/drive/pedals']")
            rig.click("button", "Start")
            best, = wait_until(lambda: rig.command("get_brake_best_scores"), 90, "the attempt")
            self.assertEqual((best["exercise_type"], best["attempt_count"]), ("corner_trail_brake", 1))
            rig.shows("footer", "Again")

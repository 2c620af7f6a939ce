"""A driver's evening in a game, at that game's own pace: practice in two runs, qualifying, a race, and the next day.
Writes every spoken line with its moment and the truth at that moment, and how overlays and pages look.

    ./test --benchmark evening       GAME=iracing FOLDER=/tmp/evening_in_iracing

With PRESET=windows in place of release it is an evening under Wine, where the overlays' pictures stay empty."""
import contextlib
import itertools
import json
import os
import pathlib
import queue
import re
import subprocess
import threading
import time

from footprint import USUAL_OVERLAYS
from hub import Hub
from program import WINDOWS, screen_picture, wait_until
from test_driving import tell
from test_game import simulator
from test_questions import TURN_5, Listening
from test_setup_files import make_steam_library

if WINDOWS:
    import under_wine

PARTS = os.environ.get("PARTS", "practice,races")
SPEED_UP = int(os.environ.get("SPEED_UP", 1))  # to try this script
PROGRAMS = {"acc": "AC2-Win64-Shipping.exe", "ac": "acs.exe", "ac_evo": "AssettoCorsaEVO.exe", "raceroom": "RRRE64.exe",
            "lmu": "Le Mans Ultimate.exe", "iracing": "iRacingSim64DX11.exe", "f1": "F1_24.exe", "ams2": "AMS2AVX.exe",
            "forza": "ForzaMotorsport.exe"}
STANDING_STARTS = "ac", "ac_evo", "forza"  # without a formation lap
ALWAYS_DRY = "ac", "raceroom"
CARS = {"raceroom": ["--car", "BMW M4 GT3"]}  # where the usual one has no setup of ours
LEVELS = {str(level): {"enabled": True, "intensity": "high", "categories": {}} for level in range(1, 7)}
PAGES = {"sessions": "/review/sessions", "lap": "/review/lap", "progress": "/review/progress", "setup": "/car/setup"}
PRACTICE = "--kind practice --cars 20 --runs 3,1 --scatter 1 --plant brakes_early,360,30,2"
QUALIFYING = "--kind qualifying --cars 20 --runs 1 --scatter 1"
RACE = "--kind race --cars 20 --laps 4 --formation-lap 1 --scatter 1"


class Evening:
    def __init__(self, game, folder):
        self.name, self.folder, self.pictures = game, pathlib.Path(folder), itertools.count(1)
        self.folder.mkdir(parents=True, exist_ok=True)
        self.report = (self.folder / "heard.txt").open("w", buffering=1)
        self.truths, self.began, self.asking = queue.Queue(), time.monotonic(), threading.Lock()
        self.game = None

    def note(self, text):
        print(f"{time.monotonic() - self.began:7.1f} s  {text}", file=self.report)

    # The game

    def drive(self, plan):
        self.game = simulator(self.name, "--speed-up", str(SPEED_UP), *CARS.get(self.name, []), *plan.split(),
                              named=PROGRAMS[self.name])
        threading.Thread(target=self.follow, args=[self.game], daemon=True).start()

    def follow(self, game):
        for told in map(json.loads, game.stdout):
            if told["what"] == "truth":
                self.truths.put(told["text"])
            elif told.get("car") == 4 and told["what"] in ("lap", "pit_stop"):
                self.note(f"---- {told['what']} {told['lap']}: {(told.get('time_ms') or 0) / 1000:.3f}")

    def truth(self):
        with self.asking:
            tell(self.game, "truth")
            return self.truths.get(timeout=10)

    def change_weather(self, what, value):
        if self.name not in ALWAYS_DRY:
            self.note(f"---- {what} {value}")
            tell(self.game, f"set {what} {value}")

    def wait_for(self, pattern, seconds=900):
        return wait_until(lambda: time.sleep(0.5) or re.search(pattern, self.truth()), seconds, pattern)

    def hurry_to(self, pattern):
        """Behind the pace car, where a game has little to tell."""
        tell(self.game, f"set speed_up {4 * SPEED_UP}")
        self.wait_for(pattern)
        tell(self.game, f"set speed_up {SPEED_UP}")

    # The program

    def listen(self, program):
        """Writes down what the coach says, until the program ends."""
        place, whole, process = {}, {}, program.process
        for file in program.own_data.glob("logs/coaching_debug_*.log"):  # of the day before
            place[file] = file.stat().st_size
        while process.poll() is None:
            time.sleep(0.1)
            for file in program.own_data.glob("logs/coaching_debug_*.log"):
                with file.open(errors="replace") as log:
                    log.seek(place.get(file, 0))
                    lines = log.readlines()
                    place[file] = log.tell()
                for state, words in re.findall(r'\] \[(PLAYING|AUDIO_SENT)\] (?:\[TTS\] )?"(.*)"', "".join(lines)):
                    if state == "PLAYING":
                        whole[words[:50]] = words
                    else:
                        with contextlib.suppress(Exception):  # the game may have gone
                            self.note(f'"{whole.get(words, words)}"\n           {self.truth()}')

    def look(self, program, when):
        """At all overlays, beside the truth."""
        name = f"{next(self.pictures):02d}_{when}"
        screen_picture(self.folder / f"{name}.png")
        with (self.folder / "overlays.txt").open("a") as shown:
            print(f"==== {name}: {self.truth()}", file=shown)
            for label, handle in program.windows().items():
                if label and label.startswith("overlay-"):
                    program.ask("POST", "/window", {"handle": handle})
                    print(f"{label}: {' | '.join(program.script('return document.body.innerText').split())}", file=shown)
            frame = program.command_of_main("get_telemetry")
            print(json.dumps({key: value for key, value in (frame or {}).items() if key != "opponents"}), file=shown)
            print(f"The loop: {program.command('get_performance_snapshot')}; the machine: {os.getloadavg()}", file=shown)

    def read_pages(self, program, when):
        program.window("main")
        for name, path in PAGES.items():
            program.script("history.pushState(null, '', arguments[0]); dispatchEvent(new PopStateEvent('popstate'))", path)
            time.sleep(3)
            program.screenshot(self.folder / f"page_{when}_{name}.png")
            with (self.folder / "pages.txt").open("a") as shown:
                print(f"==== {when}, {name}\n{program.script('return document.querySelector(`main`).innerText')}", file=shown)


class Driver(Listening):
    def command_of_main(self, name):
        self.window("main")
        return self.command(name)


def switch_all_on(program):
    program.command("update_config", updates={"coaching": {"levels": LEVELS}})
    for name in USUAL_OVERLAYS:
        program.command("set_overlay_enabled", overlayName=name, enabled=True)
    program.window("main")


def practise(evening, program):
    evening.note("==== practice")
    evening.wait_for("lap 1, [1-3]... m.*out lap")
    evening.look(program, "out_lap")
    evening.wait_for("lap 2, 4... m")
    evening.look(program, "second_lap")
    evening.note(f"asked for the tires: {program.command('test_ai_coach_command', command={'kind': 'Tires'})}")
    evening.wait_for("lap 3, 4... m")  # he has taken it twice since it is known
    program.radio(TURN_5)
    evening.note(f"asked for turn 5: {program.command('test_ai_coach_command', command={'kind': 'Corner', 'value': 5})}")
    evening.wait_for("in the garage")
    evening.note("---- a look at the setup")
    evening.read_pages(program, "between_runs")
    evening.wait_for("lap 5, [2-6]... m.*left$")
    evening.look(program, "second_run")
    evening.wait_for("in the garage")
    time.sleep(10 / SPEED_UP)


def spend(evening):
    if WINDOWS:
        under_wine.install_steam()
    else:
        make_steam_library(pathlib.Path.home())
    with Hub("--unhurried") as hub, Driver(new=True, model=False, **hub.environment()) as program:
        program.go_through_first_start()
        switch_all_on(program)
        evening.drive(PRACTICE)
        threading.Thread(target=evening.listen, args=[program], daemon=True).start()
        with contextlib.suppress(TimeoutError):
            wait_until(lambda: program.command("get_telemetry"), 20, "a frame")
        if not program.command("get_telemetry"):
            program.connect(evening.name)

        if "practice" in PARTS:
            practise(evening, program)
        evening.note("==== qualifying")
        tell(evening.game, f"new-session {QUALIFYING}")
        evening.wait_for("lap 1, [3-6]... m.*left$")
        evening.look(program, "qualifying")
        evening.wait_for("lap 3, .*in the garage")
        time.sleep(10 / SPEED_UP)

        evening.note("==== race")
        tell(evening.game, f"new-session {RACE}")
        time.sleep(5)
        evening.look(program, "grid")
        if evening.name not in STANDING_STARTS:
            evening.wait_for("lap 0, [1-3]... m")
            evening.hurry_to("lap 0, [56]... m")
        evening.wait_for("lap 1, [3-5]... m.*left(, green)?$")
        evening.look(program, "first_lap")
        evening.wait_for("lap 2, 2... m")
        evening.change_weather("rain", 3)
        evening.wait_for("lap 2, 6... m")
        evening.look(program, "rain")
        evening.wait_for("in the box")
        evening.change_weather("wets", 1)
        evening.look(program, "stop")
        evening.wait_for("lap 4, 2... m")
        evening.change_weather("rain", 0)
        evening.wait_for("lap 4, 4... m")
        evening.look(program, "last_lap")
        evening.wait_for("home")
        evening.look(program, "finish")
        evening.game.wait(60)  # it closes some seconds later

        evening.note("==== the pages")
        program.wait_for_log("Disconnected from")
        evening.read_pages(program, "at_the_end")
        (evening.folder / "program.log").write_text(program.log())
        (evening.folder / "coaching.log").write_text(program.coaching_log())
        program.stop()
        program.start()
        evening.note("==== the next day")
        threading.Thread(target=evening.listen, args=[program], daemon=True).start()
        evening.drive(PRACTICE)
        evening.wait_for("lap 1, [3-6]... m.*left$")
        evening.look(program, "next_day")
        evening.game.kill()
        (evening.folder / "program_next_day.log").write_text(program.log())


if __name__ == "__main__":
    for helper in "openbox", "xcompmgr":
        subprocess.Popen([helper], stderr=subprocess.DEVNULL)
    game = os.environ.get("GAME", "acc")
    spend(Evening(game, os.environ.get("FOLDER", f"/tmp/evening_in_{game}")))

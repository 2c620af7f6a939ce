"""A race as the viewers of a stream see it, at its own pace: a picture of the screen every ten seconds, with the words of
the two voices beside them, and apart from that what really happened.

    ./test --benchmark on_air     GAME=lmu FOLDER=/tmp/race_in_lmu

RACE is what the stand-in drives (tests/simulator/plan_arguments.h), over so many LAPS. PARTS=qualifying,race begins with a qualifying."""
import html
import itertools
import json
import os
import pathlib
import time
import unittest

from booth import Booth
from cameraman import Cameraman
from evening import PROGRAMS
from program import wait_until
from studio import FIRST_CAR, HERE, PORT

GAME = os.environ.get("GAME", "acc")
FOLDER = pathlib.Path(os.environ.get("FOLDER", f"/tmp/race_in_{GAME}"))
PARTS = os.environ.get("PARTS", "race").split(",")
QUALIFYING = os.environ.get("QUALIFYING", "--kind qualifying --cars 20 --runs 1")
# Two crashes, of which one drives on, a nose that is repaired on lap 1, and two drivers of one name
RACE = os.environ.get("RACE", "--kind race --cars 20 --formation-lap 1 --crash 9,1.4,60 --crash 3,2.5 --repaired 7")
LAPS = int(os.environ.get("LAPS", 5))
SPEED_UP = os.environ.get("SPEED_UP", "1")  # to try this script
SCREEN = {"width": 1920, "height": 1080}
# Where a broadcaster has put the overlays: left, top, width, height, and the scale if that is not 1
SOURCES = {"timing_tower": (0, 0, 500, 1000), "broadcast_marquee": (0, 1000, 1920, 80), "focus_driver": (510, 890, 920, 100),
           "battle_box": (510, 670, 780, 210), "race_stats": (510, 510, 1040, 150), "race_events": (1550, 0, 370, 540),
           "pit_tracker": (1230, 0, 310, 500), "track_map": (1480, 665, 440, 440, 0.75), "weather_conditions": (510, 0, 260, 225),
           "replay_indicator": (790, 0, 420, 90), "penalty_announcement": (790, 100, 400, 150), "commentary": (745, 260, 480, 120)}
CAMERAS = "/broadcast/camera_control"


# All sources on one page. It hears of the race when it is told to, and not thirty times a second: on a busy machine a browser
# without a graphics card would fall behind, and its pictures show what was.
SCREEN_SCRIPT = """
    document.documentElement.innerHTML = `<style>
        body { margin: 0; background: #47545c; overflow: hidden } iframe { position: absolute; border: 0 }
        #game { position: absolute; left: 520px; top: 400px; font: 600 30px sans-serif; color: #fff }</style><div id=game></div>`;
    window.sockets = [];
    for (const [name, [left, top, width, height, scale = 1]] of Object.entries(SOURCES)) {
        const frame = document.body.appendChild(document.createElement("iframe"));
        Object.assign(frame.style, { left: left + "px", top: top + "px", width: width + "px", height: height + "px",
                                     transform: `scale(${scale})`, transformOrigin: "0 0" });
        frame.src = "/spectator/" + name;
    }"""


SOURCES_LISTEN_TO_SCREEN = "if (top !== window) WebSocket = function () { top.sockets.push(this); setTimeout(() => this.onopen()) }"
TELL_SCREEN = """for (const data of Object.values(kept.viewer.last))
    await kept.screen.run(`sockets.forEach((socket) => socket.onmessage({ data: ${JSON.stringify(data.toString())} }))`)"""


def clock(seconds):
    minutes, rest = divmod(round(max(seconds, 0), 1), 60)
    return f"{minutes:.0f}:{rest:04.1f}"


class Race(Booth):
    def test_race(self):
        FOLDER.mkdir(parents=True, exist_ok=True)
        self.heard, self.truth = (self.enterContext((FOLDER / name).open("w", buffering=1)) for name in ("race.txt", "truth.txt"))
        self.lines, self.told, self.pictures, self.watched = set(), 0, itertools.count(1), 0
        self.go_live(banter="high")
        plan = (QUALIFYING if "qualifying" in PARTS else RACE).split()
        self.game = self.start_game(*plan, "--share-name", "12,2", "--speed-up", SPEED_UP, "--run-out", 90, game=GAME,
                                    named=PROGRAMS[GAME], laps=LAPS)
        if GAME != "acc":
            self.game.tell("watch 0")  # nobody drives
            self.program.connect(GAME)
        self.join("viewer")
        self.open("screen", "/health", size=SCREEN)
        self.page("screen", "runFirst", SOURCES_LISTEN_TO_SCREEN)
        self.page("screen", "run", f"(() => {{ {SCREEN_SCRIPT.replace('SOURCES', json.dumps(SOURCES))} }})()")
        if GAME == "acc":
            self.open("cameras", CAMERAS)
            self.click("cameras", "Auto director")
        if "qualifying" in PARTS:
            self.watch(Cameraman())
            if "race" not in PARTS:
                return
            self.game.tell(f"new-session {RACE} --laps {LAPS}")
        self.watch(Cameraman(LAPS))

    def watch(self, cameraman):
        """Until the last one has been home for a while, or all of a qualifying are back in their garages."""
        due, over_since = time.monotonic() + 5, 0  # by then the pages know the cars
        while self.game.process.poll() is None and (not over_since or time.monotonic() < over_since + 60 / int(SPEED_UP)):
            self.outside(TELL_SCREEN)
            now = self.moment()
            news = self.listen(now)
            if GAME != "acc" and (watched := cameraman.watch(now, news)) != self.watched:
                self.watched = watched
                self.game.tell(f"watch {watched}")
            if time.monotonic() >= due:
                due = time.monotonic() + 10
                self.picture(now)
            is_over = now["over"] and all(car["finished"] or car["kmh"] == 0 for car in now["cars"])
            over_since = is_over and (over_since or time.monotonic())
            time.sleep(0.5)

    def moment(self):
        asked = len(self.game.happenings)
        self.game.tell("moment")
        return wait_until(lambda: next((each for each in self.game.happenings[asked:] if each["what"] == "moment"), None), 20)

    def listen(self, now):
        """The booth's new lines, and what has happened, which it answers."""
        for line in self.transcript():
            key = (line["created_at_ms"], line["text"])
            if key not in self.lines:
                self.lines.add(key)
                at = now["time"] - (time.time() - line["created_at_ms"] / 1000) * int(SPEED_UP)
                print(f"{clock(at)}  {line['speaker']}: {line['text']}", file=self.heard)
        names = {car["car"]: f"{car['name']} #{car['number']}" for car in now["cars"]}
        news = [told for told in self.game.happenings[self.told:] if told["what"] not in ("sector", "moment", "truth")]
        self.told = len(self.game.happenings)
        for told in news:
            who = {key: names.get(value, value) if "car" in key else value for key, value in told.items() if value is not None}
            print(f"{clock(told['at'])}  {who}", file=self.truth)
        return news

    def picture(self, now):
        number = next(self.pictures)
        shown = self.feed("viewer", "camera_state")
        index = shown.get("focused_car_index", -1) - FIRST_CAR if GAME == "acc" else self.watched
        car = next((car for car in now["cars"] if car["car"] == index), None)
        told = "A replay" if shown.get("is_replay_playing") else "" if not car else (
            f"The game's picture: {car['name']}, {car['kmh']} km/h" + (", in the pits" if car["place"] != "track" else ""))
        self.page("screen", "run", f"document.querySelector('#game').innerHTML = {json.dumps(html.escape(told))}")
        self.outside(TELL_SCREEN)
        time.sleep(0.6)  # the leaderboard is painted twice a second
        name = f"{number:03d}_{int(now['time']) // 60:02}m{int(now['time']) % 60:02}s.png"
        self.outside("writeFileSync(given[0], await kept.screen.picture())", str(FOLDER / name))
        print(f"---- {name}  {told}", file=self.heard)
        order = sorted(now["cars"], key=lambda each: each["position"])
        rows = ", ".join(f"{each['position']} {each['name']} #{each['number']} {each['laps'] + each['fraction']:.2f}"
                         + (" home" if each["finished"] else "") + (f" {each['place']}" if each["place"] != "track" else "")
                         + (" stands" if each["kmh"] == 0 else "") for each in order)
        print(f"---- {name}  {now['time_left']:.0f} s left: {rows}", file=self.truth)


if __name__ == "__main__":
    unittest.main(verbosity=2)

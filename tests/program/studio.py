"""The broadcast edition with the stand-in ACC and service, and somebody outside who asks its stream server."""
import json
import pathlib
import socket
import subprocess
import threading
import unittest

from program import Program, wait_until
from service import Service
from test_game import simulator

PORT, PIN = 5175, "4711"
FIRST_CAR = 1000  # the game's id of the car that the stand-in calls 0
# Whoever connects to STUDIO comes from TABLET: see tools/isolated
HERE, STUDIO, TABLET = "127.0.0.1", "192.168.1.20", "192.168.1.30"


class Game:
    def __init__(self, *arguments, game="acc", named="AC2-Win64-Shipping.exe", laps=6):
        """It works out all laps before it says anything, also at a new session: few, or it seems to be gone."""
        self.process = simulator(game, "--laps", str(laps), *map(str, arguments), named=named)
        self.commands = []  # their bytes, as they arrived
        self.happenings = []  # what it printed besides
        self.listener = threading.Thread(target=self.listen)
        self.listener.start()

    def listen(self):
        for line in map(json.loads, self.process.stdout):
            if line["what"] == "command":
                self.commands.append(line["bytes"])
            else:
                self.happenings.append(line)

    def tell(self, line):
        print(line, file=self.process.stdin, flush=True)

    def kill(self):
        self.process.kill()
        self.listener.join()
        self.process.__exit__(None, None, None)


class Studio(unittest.TestCase):
    def setUp(self):
        if [name for _, name in socket.if_nameindex()] != ["lo"]:
            raise unittest.SkipTest("needs the network of its own that tools/isolated makes")
        self.service = self.enterContext(Service())
        self.outsider = self.enterContext(subprocess.Popen(["node", pathlib.Path(__file__).with_name("outsider.mjs")],
                                                           stdin=subprocess.PIPE, stdout=subprocess.PIPE, text=True))
        self.start_program()

    def start_program(self, data=None, edition="broadcast"):
        self.program = self.enterContext(Program(data=data, VITE_APP_MODE=edition, CORVEX_SERVICE=self.service.address))

    def start_game(self, *arguments, **options):
        game = Game(*arguments, **options)
        self.addCleanup(game.kill)
        return game

    def configure(self, **settings):
        self.program.command("update_config", updates={"ui": {"overlay_server": settings}})
        if {"enabled", "port", "bind_lan"} & settings.keys():
            self.program.command("restart_overlay_server")

    def share(self, token="room-token-0123"):
        self.configure(race_control_pin=PIN, race_control_room_id="sunday", race_control_room_token=token,
                       race_control_share_to_website=True)
        return token

    def outside(self, body, *given):
        print(json.dumps([body, given]), file=self.outsider.stdin, flush=True)
        answer = json.loads(self.outsider.stdout.readline())
        if "error" in answer:
            raise ConnectionError(answer["error"])
        return answer["ok"]

    def ask(self, path, body=None, method=None, pin=None, host=HERE, content_type="application/json"):
        """Its status, headers and text. A body that is no text is sent as JSON."""
        options = {"host": host, "port": PORT, "path": path, "method": method or ("GET" if body is None else "POST"),
                   "headers": {"Content-Type": content_type} | ({"X-Race-Control-Pin": pin} if pin else {})}
        return self.outside("return http(...given)", options, body if body is None or isinstance(body, str) else json.dumps(body))

    def answer(self, *request, **options):
        return json.loads(self.ask(*request, **options)["text"])

    def join(self, name, host=HERE, path="/ws", **headers):
        return self.outside("return join(...given)", name, f"ws://{host}:{PORT}{path}", headers)

    def client(self, name, what):
        return self.outside(f"return kept[given[0]].{what}", name)

    def feed(self, client, name):
        return self.outside("const text = kept[given[0]].last.overlay_data; return text && JSON.parse(text).data[given[1]]",
                            client, name) or {}

    def wait_for_cars(self, client, count):
        def cars():
            tower = self.feed(client, "timing_tower")
            all_of_them = tower.get("roster") or tower.get("entries", [])
            return len(all_of_them) == count and all(car["car_number"] for car in all_of_them) and all_of_them
        return wait_until(cars, 60, f"{count} cars")

    # A served page, in Chromium

    def open(self, name, path, host=HERE, size=None):
        self.outside("await open(...given)", name, f"http://{host}:{PORT}{path}", size)

    def page(self, name, action, *arguments):
        return self.outside(f"return kept[given[0]].{action}(...given.slice(1))", name, *arguments)

    def wait_for_text(self, name, text, seconds=60):
        wait_until(lambda: text in self.page(name, "text"), seconds, f"{text!r} on {name}")

    def click(self, name, *what):
        wait_until(lambda: self.page(name, "click", *what), 60, f"the button {what} on {name}")

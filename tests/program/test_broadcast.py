import json
import pathlib
import re
import socket
import struct
import time
import unittest

from program import ROOT, Refused, wait_until
from studio import HERE, PIN, PORT, STUDIO, Studio

VSC, FOCUS, REPLAY = "/api/race-control/vsc/", "/api/camera/focus", "/api/camera/replay"
TYPES = {"": "text/html; charset=utf-8", ".css": "text/css", ".png": "image/png", ".woff2": "font/woff2"}


class Broadcast(Studio):
    def test_routes_origins_and_the_pin(self):
        self.assertEqual(self.ask("/health")["text"], '{"status":"ok","service":"overlay-server"}')
        refused = self.ask("/health", {})
        self.assertEqual((refused["status"], refused["headers"]["allow"]), (405, "GET,HEAD"))
        for answer, status in (self.ask("/health", method="HEAD"), 200), (self.ask("/nothing"), 404):
            self.assertEqual((answer["status"], answer["text"]), (status, ""))
        self.assertEqual(self.ask("/api/chat/verify-pin", {"pin": ""}, content_type="text/plain")["status"], 415)
        files = re.findall(r'file\("(.+)"\)', (ROOT / "src/broadcast/server/routes.cpp").read_text())
        self.assertGreaterEqual(len(files), 42)
        for path in files:
            headers, ending = self.ask(path, method="HEAD")["headers"], pathlib.PurePath(path).suffix
            self.assertEqual((headers.get("content-type"), headers.get("cache-control")),
                             (TYPES[ending], None if ending else "no-store"), path)
        self.assertEqual(list(self.answer("/api/track/briefing/Monza")),
                         ["name", "country", "location_city", "length_km", "character", "signature_corners"])
        self.assertEqual(self.answer("/api/track/briefing/Nowhere"), {"error": "unknown_track", "query": "Nowhere"})
        self.assertEqual(len(self.answer("/api/info")["available_overlays"]), 11)

        lan, by_name = f"{STUDIO}:{PORT}", f"stream-pc:{PORT}"
        for headers, status in (({"Origin": f"http://{lan}", "Host": lan}, 101),
                                ({"Origin": f"http://{lan}", "Host": f"localhost:{PORT}"}, 403),
                                ({"Origin": f"http://{by_name}", "Host": by_name}, 403),
                                ({"Origin": "HTTP://LOCALHOST:1420"}, 101), ({"Origin": "app://localhost"}, 101), ({}, 101)):
            self.assertEqual(self.join("any", **headers), status, headers)
        self.join("relay", path="/ws/lan")
        wait_until(lambda: self.client("relay", "closed"), what="the relay's end")
        self.assertEqual(self.client("relay", "counts"), {"error": 1})

        with self.assertRaisesRegex(ConnectionError, "ECONNREFUSED"):
            self.ask("/health", host=STUDIO)
        self.configure(bind_lan=True, race_control_pin="old")
        self.assertEqual(self.ask(VSC + "clear", {}, pin="old")["status"], 200)
        self.configure(race_control_pin=PIN)
        self.assertEqual(self.ask(VSC + "clear", {}, pin="old")["status"], 403)
        focus = lambda **how: self.ask(FOCUS, {"car_index": 1}, **how)["status"]
        self.assertEqual((focus(), focus(host=STUDIO), focus(host=STUDIO, pin=PIN)), (200, 403, 200))
        for site, status in (f"{HERE}:{PORT}", 200), (f"localhost:{PORT}", 200), (f"elsewhere.example:{PORT}", 403):
            page = {"Content-Type": "application/json", "Origin": f"http://{site}", "Host": site}
            answer = self.outside("return http(...given)",
                                  {"host": HERE, "port": PORT, "path": FOCUS, "method": "POST", "headers": page}, '{"car_index":1}')
            self.assertEqual(answer["status"], status, site)
        self.assertEqual({focus(host=STUDIO, pin=str(guess)) for guess in range(10)}, {403})
        self.assertEqual((focus(host=STUDIO, pin=PIN), self.ask(VSC + "clear", {}, pin=PIN)["status"]), (429, 200))

    def test_the_stream_outlives_restarts(self):
        self.start_game("--cars", 20)
        self.configure(bind_lan=True)

        def number_of(name, **how):
            self.join(name, **how)
            greeting = wait_until(lambda: self.client(name, "first"), what="the greeting")
            return re.fullmatch(r'\{"type":"status","data":\{"message":"Connected to the Corvex telemetry stream '
                                r'\(client #(\d)\)"\}\}', greeting)[1]
        self.assertEqual([number_of("one"), number_of("two"), number_of("three")], ["1", "2", "3"])
        self.client("two", "socket.close()")
        self.program.wait_for_log("disconnected (id: 2, remaining: 2)")
        self.assertEqual(number_of("tablet", host=STUDIO), "3")
        self.wait_for_cars("tablet", 20)

        for _ in range(20):
            self.program.command("restart_overlay_server")
        wait_until(lambda: self.program.log().count("Listening on http://0.0.0.0:5175") == 21, what="every start in the log")
        self.assertFalse(self.client("tablet", "closed"))
        self.configure(bind_lan=False)
        wait_until(lambda: self.client("tablet", "closed"), what="the end of the tablet's stream")
        self.client("one", "counts = {}")
        wait_until(lambda: self.client("one", "counts.telemetry > 30") and self.client("one", "counts.overlay_data > 30"), 60,
                   "more frames and feeds")

        with self.assertRaisesRegex(Refused, "proxy.port_min"):
            self.program.command("update_overlay_server_settings", port=80, enabled=False)
        with socket.create_server((HERE, 5176)):
            self.program.command("update_overlay_server_settings", port=5176)
            taken = "Failed to bind to port 5176: Address already in use (is another instance running?)"
            with self.assertRaisesRegex(Refused, re.escape(taken)):
                self.program.command("restart_overlay_server")
            self.wait_for_stream_page("Port 5176 is taken by another program.")
        self.wait_for_stream_page("The server is running.")

    def wait_for_stream_page(self, words):
        wait_until(lambda: self.program.script("document.querySelector('a[href=\"/broadcast/stream\"]')?.click();"
                                               "return document.body.innerText.includes(arguments[0])", words), what=words)

    def test_the_safety_car_and_the_room(self):
        game = self.start_game("--cars", 20)
        token = self.share()
        self.configure(vsc={"speed_limit_kmh": 80, "speed_tolerance_kmh": 5, "time_tolerance_ms": 2000})
        limits = lambda answer: list(answer["status"].values())[:4]
        self.assertEqual(limits(self.answer(VSC + "status")), [False, 80, 5, 2000])
        self.assertEqual([self.ask(VSC + "start", body)["status"] for body in ({}, "{")], [403, 400])

        self.join("viewer")
        cars = self.wait_for_cars("viewer", 20)
        connected = time.monotonic()

        def violations():
            self.assertEqual(limits(self.answer(VSC + "start", {}, pin=PIN)), [True, 50, 0, 1000])
            time.sleep(12)  # they have 10 s to slow down
            return self.answer(VSC + "stop", {}, pin=PIN)["status"]["violations"]
        too_fast = {(each["car_number"], each["driver_name"]) for each in wait_until(violations, 60, "cars at racing speed")}
        self.assertLessEqual(too_fast, {(car["car_number"], car["name"]) for car in cars})

        self.service.requests.clear()
        self.ask(VSC + "start", {"speed_limit_kmh": 80}, pin=PIN)
        [sent] = self.service.got("/race-control/publish")
        self.assertEqual((sent.headers["X-Room-Id"], sent.headers["X-Room-Token"]), ("sunday", token))
        self.assertLessEqual({"ts_ms": 0, "label_long": "Virtual Safety Car! Virtual Safety Car! Slow down to 80 km/h!"}.items(),
                             json.loads(sent.body).items())
        time.sleep(max(0, connected + 10 - time.monotonic()))
        game.tell("new-session")
        wait_until(lambda: self.service.penalties[-1]["command"] == "vsc_end", what="the end of the safety car")

        # The start takes effect while the service holds ten polls and its own announcement.
        self.service.requests.clear()
        self.service.delay = 60
        self.outside("for (let i = 0; i < 10; i++) void http(given[0]).catch(() => {})",
                     {"host": HERE, "port": PORT, "path": "/api/race-control/poll-penalties"})
        wait_until(lambda: len(self.service.got("/race-control/poll")) == 10, what="ten polls")
        started = self.answer(VSC + "start", {}, pin=PIN)
        self.assertTrue(started["ok"] and started["status"]["active"])
        self.service.delay = 0

        self.assertEqual(self.program.command("verify_race_control_session")["status"], "valid")
        self.program.command("end_race_control_session")
        self.program.wait_for_log("[RC-SHARE] Ended session")
        self.assertEqual(self.program.command("get_overlay_server_settings")["race_control_room_token"], "")
        self.assertNotIn(token, self.program.log())

    def test_cameras_and_replays(self):
        game = self.start_game("--cars", 20)
        self.join("director")
        camera = lambda: self.feed("director", "camera_state")
        wait_until(lambda: camera().get("camera_control_available"), 60, "the game's cameras")
        self.assertEqual(self.ask(FOCUS, {"car_index": 70000})["status"], 422)
        self.assertTrue(self.answer("/api/camera/set", {"camera_set": "set1", "camera": "Cam1"})["success"])
        # The connection is 5, unless a busy machine has made the program register twice.
        steered = wait_until(lambda: [each for each in game.commands if each.startswith("32")], what="the command")
        self.assertRegex(" | ".join(steered), "^32 0. 00 00 00 00 01 04 00 73 65 74 31 04 00 43 61 6d 31$")
        wait_until(lambda: camera()["active_camera"] == "Cam1", what="the new camera")

        # The buffer is known from a change of session on, unless a busy machine has made the game seem gone meanwhile.
        for session in range(1, 6):
            game.tell("new-session")
            if wait_until(lambda: (now := camera()).get("session_index") == session and now, what="the session")["replay_window"]:
                break
        refused = self.answer(REPLAY, {"start_session_time": 1e9, "duration_ms": 5000})
        self.assertEqual(refused["error"], "replay_out_of_buffer")
        replay = {"start_session_time": refused["window"]["lower"], "duration_ms": 60000}
        twice = self.outside("return (await Promise.all([http(...given), http(...given)])).map(({text}) => JSON.parse(text).error)",
                             {"host": HERE, "port": PORT, "path": REPLAY, "method": "POST", "headers": {"Content-Type": "application/json"}},
                             json.dumps(replay))
        self.assertCountEqual(twice, [None, "replay_already_playing"])
        wait_until(lambda: camera()["is_replay_playing"], what="the replay")

        game.kill()
        game = self.start_game("--cars", 20, "--read-only", 1)
        wait_until(lambda: "readonly=true" in self.program.log(), 60, "the new game")
        wait_until(lambda: (now := camera()).get("active_camera") == "Cockpit" and not now["camera_control_available"], 60,
                   "its cameras, which only look")
        self.assertNotEqual(self.answer(REPLAY, replay).get("error"), "replay_already_playing")

        game.kill()
        self.start_game(game="lmu", named="Le Mans Ultimate.exe")
        self.program.connect("lmu")
        self.assertTrue(self.answer(FOCUS, {"car_index": 1})["success"])
        self.program.wait_for_log("Camera control not supported for this game")

    def test_the_server_list(self):
        def shown():
            block = pathlib.Path("/dev/shm/CorvexLumoraServers").read_bytes()
            return [block[16 + 1040 * i:].split(b"\0")[0].decode() for i in range(struct.unpack_from("<I", block, 8)[0])]

        live = [("practice", "beta"), ("competition", "Zolder"), ("competition", "alpha"), ("hotlap", "Monza")]
        self.service.servers += [{"type": kind, "name": name, "ip": f"203.0.113.{n}", "port": 9600} for n, (kind, name) in enumerate(live)]
        self.service.servers.append({"type": "competition", "name": "later"})
        self.program.command("verify_cxm_keys", key1="cxl-abcdef", key2="val-234567")
        add = lambda name, ip, port=9600: self.program.command("add_custom_server", name=name, ip=ip, port=port)
        add("Home", "192.168.1.40")
        add("Double", "203.0.113.2")
        self.assertEqual(self.program.command("refresh_lan_servers"), 5)
        self.assertEqual(shown(), ["alpha", "Zolder", "Monza", "beta", "Home"])
        self.program.wait_for_log("4 live API + 1 custom = 5 total (1 upcoming)")
        self.program.command("set_lan_servers_hide_practice", hide=True)
        self.program.wait_for_log("3 live API + 1 custom = 4 total (2 upcoming)")
        for server, error in ((("Home", "192.168.1.40"), "server.duplicate"), (("a", "10.0.0.1", 0), "server.port_nonzero"),
                              (("a", "::1"), "Invalid IP address format (IPv4 required)")):
            with self.assertRaisesRegex(Refused, re.escape(error)):
                add(*server)


if __name__ == "__main__":
    unittest.main()

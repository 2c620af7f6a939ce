"""The stream server in the real program, asked from outside: what only a clock can tell. Prints numbers.

    ./test --benchmark broadcast"""
import pathlib
import re
import socket
import time
import unittest

from program import ROOT, wait_until
from studio import HERE, PIN, PORT, Studio


class Figures(Studio):
    def counts(self, names):
        return self.outside("return given.map((name) => [kept[name].counts.telemetry, kept[name].counts.overlay_data])", *names)

    def gained(self, names, work):
        """The frames and feeds that these clients got meanwhile, and the seconds that it took."""
        before, start = self.counts(names), time.monotonic()
        work()
        return [(now[0] - then[0], now[1] - then[1]) for then, now in zip(before, self.counts(names))], time.monotonic() - start

    def megabytes(self):
        return int(re.search(r"RssAnon:\s+(\d+)", pathlib.Path(f"/proc/{self.program.process.pid}/status").read_text())[1]) // 1024

    def test_one_client(self):
        self.start_game("--cars", 20)
        self.join("one")
        self.wait_for_cars("one", 20)
        print("frames and feeds %s in %.2f s" % self.gained(["one"], lambda: time.sleep(10)))
        restart = lambda: [(self.program.command("restart_overlay_server"), time.sleep(0.2)) for _ in range(20)]
        gained, seconds = self.gained(["one"], restart)
        print(f"through 20 restarts {gained}, of {seconds / 0.033:.0f} ticks")

    def test_thirty_clients_of_which_five_do_not_read(self):
        self.start_game("--cars", 60)
        names = [str(number) for number in range(1, 31)]
        for name in names:
            self.join(name)
        self.wait_for_cars("30", 60)
        for name in names[:5]:
            self.client(name, "socket.pause()")
        memory, logged = [], len(self.program.log())
        gained, seconds = self.gained(names[5:], lambda: [(time.sleep(10), memory.append(self.megabytes())) for _ in range(6)])
        print(f"the 25 got {min(gained)} to {max(gained)} of {seconds / 0.033:.0f} ticks; MB every 10 s: {memory}")
        print("changes of the performance status:", re.findall(r"\[PERFORMANCE\] Status: (\w+)", self.program.log()[logged:]))
        for name in names[:5]:
            self.client(name, "socket.resume()")
        time.sleep(5)
        print("logged as lagging:", sorted(set(re.findall(r"Client (\d+) lagged", self.program.log()))))
        print("session time of their last frames, and of a reader's:",
              self.outside("return given.map((name) => JSON.parse(kept[name].last.telemetry).data.session.session_elapsed_ms)", *names[:6]))

    def test_a_service_that_hangs(self):
        self.share()
        self.service.delay = 60
        self.outside("for (let i = 0; i < 10; i++) setInterval(() => http(given[0]).catch(() => {}), 2500)",
                     {"host": HERE, "port": PORT, "path": "/api/race-control/poll-penalties"})
        time.sleep(6)
        start = time.monotonic()
        print("ok:", self.answer("/api/race-control/vsc/start", {}, pin=PIN)["ok"], f"after {time.monotonic() - start:.1f} s")

    def test_half_a_request(self):
        with socket.create_connection((HERE, PORT)) as silent, socket.create_connection((HERE, PORT)) as half:
            half.sendall(b"GET /health HT")
            start = time.monotonic()
            print("answered", silent.recv(100) + half.recv(100), f"and closed after {time.monotonic() - start:.1f} s")

    def test_the_coaching_edition(self):
        self.program.stop()
        self.start_program(edition="coaching")
        self.program.command("add_custom_server", name="Home", ip="192.168.1.40", port=9600)
        self.program.stop()
        block = pathlib.Path("/dev/shm/CorvexLumoraServers")
        block.unlink(missing_ok=True)
        start = time.monotonic()
        self.start_program(self.program.data, "coaching")
        wait_until(lambda: block.exists() and b"Home" in block.read_bytes(), 90)
        with socket.socket() as probe:
            print(f"own servers after {time.monotonic() - start:.1f} s; something listens:", probe.connect_ex((HERE, PORT)) == 0)

    # Not among the tests: on a crowded machine the overlays' watchdog ends a window's page before it has loaded.
    def test_a_penalty_in_the_window(self):
        self.share()
        self.start_game("--cars", 3)
        self.program.wait_for_log("[OVERLAY] Layout ready: true")
        self.program.command("set_overlay_enabled", overlayName="penalty_announcement", enabled=True)
        wait_until(lambda: len(self.service.got("/race-control/poll")) > 1, 60)
        self.program.window("overlay-penalty_announcement")
        self.time_a_penalty(lambda: self.program.script("return document.body.textContent"))

    def time_a_penalty(self, shown):
        start = time.monotonic()
        penalty = dict.fromkeys(("id", "race_number", "command", "label", "label_long", "reason"), "Drive-through")
        self.ask("/api/race-control/publish-penalty", penalty, pin=PIN)
        wait_until(lambda: "Drive-through" in shown())
        print(f"a penalty is shown after {time.monotonic() - start:.1f} s")

    def test_every_page(self):
        self.share()
        paths = re.findall(r'file\("([^."]+)"\)', (ROOT / "src/broadcast/server/routes.cpp").read_text())
        for path in paths:
            self.outside("await open(...given)", path, f"http://{HERE}:{PORT}{path}")
        for cars in 0, 3, 60:
            game = cars and self.start_game("--cars", cars, "--first-driver", "<img src=x onerror=alert(1)>")
            time.sleep(25 if cars else 3)
            faults = self.outside("return (await Promise.all(Object.values(kept).map(async (page) => "
                                  "[...page.faults, ...await page.foreignRequests()]))).flat()")
            print(f"{len(paths)} pages with {cars} cars: faults {faults}")
            if cars == 3:
                game.kill()
        self.time_a_penalty(lambda: self.client("/spectator/penalty_announcement", "text()"))


unittest.main(verbosity=2)

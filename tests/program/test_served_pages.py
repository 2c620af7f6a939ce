import unittest

from program import wait_until
from studio import PIN, PORT, STUDIO, Studio

MARKUP = "<img src=x onerror=alert(1)>"
# For what a page shows only for a while: from now on `shown` holds all that it has shown.
REMEMBER = """window.shown = "";
    new MutationObserver(() => (shown += document.body.innerText)).observe(document.body, {childList: true, subtree: true})"""


class ServedPages(Studio):
    def test_pages_show_the_race_and_come_back_by_themselves(self):
        game = self.start_game("--cars", 3, "--first-driver", MARKUP)
        with_names = ["/spectator/timing_tower", "/spectator/broadcast_marquee", "/broadcast/camera_control"]
        for path in with_names + ["/spectator/track_briefing", "/"]:
            self.open(path, path)
        for path in with_names:
            self.wait_for_text(path, MARKUP)
        self.wait_for_text("/spectator/track_briefing", "Belgium")
        self.wait_for_text("/", "Connected")
        self.assertEqual(self.outside("return Object.values(kept).flatMap((page) => page.faults)"), [])

        self.program.stop()
        game.kill()
        self.wait_for_text("/", "Connecting")
        self.assertIn(MARKUP, self.page("/spectator/timing_tower", "text"))
        self.start_game("--cars", 60, "--first-driver", "Returned")
        self.start_program(self.program.data)
        self.wait_for_text("/", "Connected")
        self.wait_for_text("/broadcast/camera_control", "Returned")
        self.wait_for_text("/spectator/broadcast_marquee", "Returned")
        wait_until(lambda: MARKUP not in self.page("/spectator/timing_tower", "text"), 60, "the new race in the tower")

    def test_a_steward_and_a_director_at_another_machine(self):
        game = self.start_game("--cars", 20, "--first-driver", "Hothead", "--speed-up", 4, laps=20)
        self.share()
        self.configure(bind_lan=True)
        self.open("on air", "/spectator/penalty_announcement")
        wait_until(lambda: any(request.text != '{"since":0}' for request in self.service.got("/race-control/poll")), 60,
                   "the page's second poll")
        self.page("on air", "run", REMEMBER)

        self.open("steward", "/broadcast/race_control", STUDIO)
        self.wait_for_text("steward", "Race control PIN")
        self.page("steward", "type", PIN)
        for words in "Unlock", "Hothead", "Causing a collision":
            self.click("steward", words)
        self.click("steward", "DT", ".verdicts button")
        wait_until(lambda: "Drive-through penalty" in self.page("on air", "run", "shown"), 60, "the card on air")
        self.assertGreaterEqual(self.service.penalties[0]["lap"], 1)
        self.wait_for_text("steward", "2 PP")

        self.service.penalties[0]["ts_ms"] -= 60_000
        self.open("later", "/spectator/penalty_announcement")
        self.click("steward", "Deploy the VSC")
        self.wait_for_text("later", "Virtual safety car")
        self.assertNotIn("Drive-through", self.page("later", "text"))
        for name in "steward", "on air", "later":
            self.page(name, "close")

        self.open("director", "/broadcast/camera_control", STUDIO)
        self.open("indicator", "/spectator/replay_indicator")
        self.click("director", "#", ".cars button")
        self.wait_for_text("director", "Race control PIN")
        self.page("director", "type", PIN)
        self.click("director", "Unlock")
        wait_until(lambda: "Race control PIN" not in self.page("director", "text"), what="the PIN's acceptance")
        self.click("director", "#", ".cars button")
        wait_until(lambda: any(command.startswith("32") for command in game.commands), what="the game to follow the car")
        self.page("indicator", "run", REMEMBER)
        wait_until(lambda: self.page("director", "click", "Overtake", ".events button"), 180, "a pass")
        wait_until(lambda: "REPLAY" in self.page("indicator", "run", "shown"), 60, "the replay")
        wait_until(lambda: "REPLAY" not in self.page("indicator", "text"), 60, "the replay's end")

        self.open("second director", "/broadcast/camera_control")
        for name, other in ("director", "second director"), ("second director", "director"):
            self.click(name, "Auto director")
            self.wait_for_text(other, "Somebody else directs")
        is_on = "document.querySelector('header button').ariaPressed"
        self.assertEqual([self.page(name, "run", is_on) for name in ("director", "second director")], ["false", "true"])
        self.page("second director", "run", "void (window.isOld = true, location.reload())")
        goes_on = "!window.isOld && !!document.querySelector('header [aria-pressed=true]')"
        wait_until(lambda: self.page("second director", "run", goes_on), what="the reloaded page to direct")

        self.open("list", "/", STUDIO)
        self.click("list", "Copy URL")
        self.wait_for_text("list", "Copied")
        self.page("list", "run", "document.body.appendChild(document.createElement('input')).focus()")
        self.page("list", "paste")
        wait_until(lambda: self.page("list", "run", "document.activeElement.value") == f"http://{STUDIO}:{PORT}/spectator/timing_tower",
                   what="the address in the clipboard")


if __name__ == "__main__":
    unittest.main()

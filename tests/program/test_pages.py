import unittest

from program import Program, wait_until
from test_game import simulator


class Pages(unittest.TestCase):
    def test_the_first_page_waits_for_the_game_and_follows_it(self):
        with Program() as program:
            def shows(*texts):
                page = "return document.querySelector('main')?.innerText ?? ''"
                wait_until(lambda: all(text in program.script(page) for text in texts), what=f"the page with {texts}")

            program.skip_first_start()
            shows("Waiting for", "Assetto Corsa Competizione")
            game = simulator("acc", "--kind", "practice", "--cars", "8", named="AC2-Win64-Shipping.exe")
            self.addCleanup(game.communicate)
            self.addCleanup(game.kill)  # first
            shows("Practice", "Spa", "Porsche 992 GT3 R", "/ 8", "0:0")
            game.stdin.write("pause\n")
            game.stdin.flush()
            shows("Paused", "Spa")
            shows("Waiting for", "The game is running")  # paused, it sends nothing more
            game.kill()
            game.wait()
            shows("Waiting for", "Start the game")

    def test_a_setting_that_is_changed_on_its_page_is_kept(self):
        with Program() as program:
            def click(selector):
                wait_until(lambda: program.script("const found = document.querySelector(arguments[0]); found?.click();"
                                                  "return found !== null", selector), what=selector)

            click("a[href='/settings/coaching']")
            click("[role=switch][aria-checked=true]")
            wait_until(lambda: not program.command("get_config")["coaching"]["enabled"], what="coaching switched off")
            click("a[href='/']")
            wait_until(lambda: program.script("return location.pathname") == "/")


if __name__ == "__main__":
    unittest.main()

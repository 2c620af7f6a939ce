import unittest

from program import Program, wait_until
from test_game import simulator


class Pages(unittest.TestCase):
    def test_the_first_page_waits_for_the_game_and_follows_it(self):
        with Program() as program:
            program.skip_first_start()
            program.wait_for_page("Waiting for", "Assetto Corsa Competizione")
            game = simulator("acc", "--kind", "practice", "--cars", "8", named="AC2-Win64-Shipping.exe")
            self.addCleanup(game.communicate)
            self.addCleanup(game.kill)  # first
            program.wait_for_page("Practice", "Spa", "Porsche 992 GT3 R", "/ 8", "0:0")
            game.stdin.write("pause\n")
            game.stdin.flush()
            program.wait_for_page("Paused", "Spa")  # for as long as the game runs
            game.kill()
            game.wait()
            program.wait_for_page("Waiting for", "Start the game")

    def test_a_setting_that_is_changed_on_its_page_is_kept(self):
        with Program() as program:
            program.click("a[href='/settings/coaching']")
            program.click("[role=switch][aria-checked=true]")
            wait_until(lambda: not program.command("get_config")["coaching"]["enabled"], what="coaching switched off")
            program.click("a[href='/']")
            wait_until(lambda: program.script("return location.pathname") == "/")


if __name__ == "__main__":
    unittest.main()

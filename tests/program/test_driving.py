import json
import unittest

from program import Program, wait_until
from test_game import simulator


class Driving(unittest.TestCase):
    def test_the_laps_of_a_practice_reach_the_pages(self):
        """Their times are those that the game showed, to the millisecond."""
        with Program() as program:
            with simulator("acc", "--kind", "practice", "--cars", "1", "--laps", "4", "--speed-up", "20",
                           named="AC2-Win64-Shipping.exe") as game:
                happenings = [json.loads(line) for line in game.stdout]
            driven = {each["lap"]: each["time_ms"] / 1000 for each in happenings if each["what"] == "lap"}
            session, = wait_until(lambda: program.command("get_sessions_with_tips", includeWithoutTips=True),
                                  what="the session")
            self.assertEqual((session["track_name"], session["game"]), ("spa", "acc"))
            laps = wait_until(lambda: program.command("get_session_lap_options", sessionId=session["session_id"]))
            recorded = {lap["lap_number"]: round(lap["lap_time"], 3) for lap in laps if lap["lap_time"] > 0}
            self.assertGreaterEqual(len(recorded), 3)
            self.assertEqual(recorded, {number: driven[number] for number in recorded})


if __name__ == "__main__":
    unittest.main()

import json
import tempfile
import unittest

from program import Program, wait_until
from test_driving import drive, store, tell

ACC = "AC2-Win64-Shipping.exe"


def rows(program, query):
    with store(program) as db:
        return db.execute(query).fetchall()


class SetupFindings(unittest.TestCase):
    def setUp(self):
        self.program = self.enterContext(Program(data=tempfile.mkdtemp()))

    def practice(self, game, named):
        game = self.enterContext(drive(game, "--kind", "practice", "--laps", "40", named=named))
        self.addCleanup(game.kill)
        return game

    def history(self):
        return rows(self.program, "SELECT condition_key, total_laps, total_sessions, avg_hot_pressure_fl, "
                                  "avg_fuel_per_lap FROM setup_telemetry_history")

    def test_hot_brakes_become_a_plan_and_laps_a_history(self):
        program = self.program
        game = self.practice("acc", ACC)
        wait_until(lambda: rows(program, "SELECT 1 FROM balance_evidence") and self.history(), 120, "a pass and a lap")
        self.assertEqual(rows(program, "SELECT issue_type FROM setup_issues WHERE category <> 'electronics' "
                                       "AND category <> 'tire_pressure' AND issue_type <> 'drag_limited'"), [])
        (key, laps, sessions, pressure, fuel), = self.history()
        self.assertEqual((key, sessions), ("practice_dry_dry", 1))
        self.assertAlmostEqual(pressure, 27, delta=0.15)

        tell(game, "new-session")
        tell(game, "set front_brakes 760")
        wait_until(lambda: self.history()[0][2] == 2, 120, "a lap of the second session")
        with store(program) as db:  # what is found meanwhile waits
            db.execute("BEGIN IMMEDIATE")
            passes = program.log().count("Brake temps: front")
            wait_until(lambda: program.log().count("Brake temps: front") > passes, 120, "another pass")
            db.rollback()
        wait_until(lambda: len(rows(program, "SELECT 1 FROM balance_evidence")) >= passes + 1, what="its rows")
        (action,), *_ = wait_until(lambda: rows(program, "SELECT action_json FROM setup_issues "
                                                         "WHERE issue_type = 'brake_ducts_too_restricted'"), 120, "the finding")
        self.assertEqual(json.loads(action), {"parameter": "brake_duct_front", "direction": "increase", "amount": 1})
        plan, = program.command("get_setup_plans")
        self.assertEqual(plan["mode"], "advisory", "the game has no folder for a file")
        self.assertIn("brake_duct_front", [each["parameter"] for each in plan["changes"]])
        self.assertAlmostEqual(self.history()[0][4], 2.9, delta=0.1)

    def test_a_game_without_setup_files_gets_advice(self):
        tell(self.practice("ams2", "AMS2AVX.exe"), "set front_brakes 760")
        self.program.connect("ams2")
        plan, = wait_until(lambda: self.program.command("get_setup_plans"), 120, "the plan")
        self.assertEqual((plan["mode"], plan["awaiting_export"]), ("advisory", 0))
        self.assertIn(("brake_bias", "decrease", 1),
                      [(each["parameter"], each["direction"], each["amount"]) for each in plan["changes"]])

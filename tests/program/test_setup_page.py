import unittest

from program import Program
from test_driving import store

CAR = "porsche_992_gt3_r"


def session(db, number, best_lap, is_wet=False):
    db.execute("INSERT INTO sessions (session_id, track_name, car_name, started_at, session_type, game) "
               "VALUES (?, 'monza', ?, ?, 0, 'acc')", (number, CAR, 1773000000 + number))
    db.execute("INSERT INTO laps (session_id, lap_number, lap_time, is_valid, start_speed, completed_at, is_wet) "
               "VALUES (?, 2, ?, 1, 180, 1773000500, ?)", (number, best_lap, is_wet))


class SetupPage(unittest.TestCase):
    def test_changes_and_development_are_answered_and_shown(self):
        with Program() as program:
            def evolution(car=CAR):
                return program.command("get_setup_evolution_data", car=car, track="Monza", game="acc")

            program.skip_first_start()
            program.click("a[href='/car/setup']")
            program.wait_for_page("Look for “Corvex”")
            with store(program) as db:
                session(db, 0, 112.0, is_wet=True)  # what the weather cost is nothing that he found since
                session(db, 1, 100.0)
                db.execute("INSERT INTO setup_telemetry_history (car, track, condition_key, total_laps, last_updated, game) "
                           "VALUES (?, 'monza', 'practice_dry_dry', 10, 1, 'acc')", (CAR,))
                self.assertIsNone(evolution()["improvement_stats"])
                self.assertEqual(evolution()["history_summary"]["confidence_level"], "preliminary")

                session(db, 2, 98.5)
                db.execute("INSERT INTO setup_telemetry_history (car, track, condition_key, total_laps, last_updated, game) "
                           "VALUES (?, 'monza', 'race_dry_dry', 1, 2, 'acc')", (CAR,))
                db.execute("INSERT INTO setup_issues (session_id, issue_type, severity, category, affected_area, description, "
                           "recommendation, created_at, applied_at, applied_to_setup, applied_parameter, applied_before, "
                           "applied_after) VALUES (2, 'understeer', 'low', 'suspension', 'Front', '', '', 1, 2, "
                           "'practice_dry', 'arb_rear', 3, 4)")
            gain = evolution()["improvement_stats"]
            self.assertEqual([gain[key] for key in ("total_improvement", "improvement_percent", "avg_improvement_per_session")],
                             [1.5, 1.5, 1.5])
            self.assertEqual(evolution()["history_summary"]["confidence_level"], "confident")
            self.assertEqual([each["session_count"] for each in program.command("get_setup_evolution_combos")], [11])
            change, = program.command("get_applied_setup_changes")
            self.assertEqual([change[key] for key in ("issue_title", "applied_before", "applied_after", "display_unit")],
                             ["Front pushes wide everywhere", 3, 4, "clicks"])
            self.assertEqual((program.command("get_applied_setup_changes", limit=-1), evolution("nobody")["lap_time_trend"]), ([], []))

            with store(program) as db:
                session(db, 3, 99.0)  # a slower evening takes away nothing that he has found
            program.click("a[href='/review/sessions']")
            program.click("a[href='/car/setup']")
            program.wait_for_page("3 → 4 clicks", "1.50 s faster than in your first session")


if __name__ == "__main__":
    unittest.main()

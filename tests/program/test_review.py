import json
import tempfile
import unittest

from program import Program, Refused, wait_until
from test_driving import drive


class Review(unittest.TestCase):
    def practise(self, program, game, named):
        """Five laps, while a page asks without a pause. The session and the times that the game showed."""
        with drive(game, "--kind", "practice", "--laps", "5", named=named) as running:
            stats = wait_until(lambda: program.command("get_session_stats"), what="the running session")
            session, = program.command("get_sessions_with_tips", includeWithoutTips=True)
            while running.poll() is None:
                for lap in program.command("get_session_report", sessionId=session["session_id"])["laps"][-1:]:
                    program.command("get_delta_trace", lapId=lap["lap_id"], trackName=stats["track_name"],
                                    carName=stats["car_name"])
            happenings = [json.loads(line) for line in running.stdout]
        return session, {each["lap"]: each["time_ms"] / 1000 for each in happenings if each["what"] == "lap"}

    def test_what_was_driven_can_be_asked_for_until_it_is_deleted(self):
        with Program(data=tempfile.mkdtemp()) as program:
            ask = program.command
            session, driven = self.practise(program, "acc", "AC2-Win64-Shipping.exe")
            of_session = {"sessionId": session["session_id"]}
            combo = {"trackName": session["track_name"], "carName": session["car_name"]}

            report = ask("get_session_report", **of_session)
            laps = {lap["lap_id"]: lap for lap in report["laps"] if lap["lap_time"] > 0}
            self.assertGreaterEqual(len(laps), 4)
            for lap in laps.values():
                self.assertAlmostEqual(lap["lap_time"], driven[lap["lap_number"]], 3)
            self.assertTrue(report["map_trace"] and report["corner_performance"])
            metrics = ask("get_consistency_metrics", **of_session)
            self.assertEqual(sum(each["count"] for each in metrics["histogram_bins"]), len(metrics["lap_times"]))

            delta = ask("get_delta_trace", lapId=report["best_lap_id"], **combo)
            self.assertNotEqual(delta["pb_lap_id"], report["best_lap_id"])
            self.assertEqual([point["distance"] for point in delta["points"][:3]], [0, 50, 100])
            # At this speed a sample comes every 0.7 s of the lap, and the first one starts the clock
            self.assertAlmostEqual(delta["total_delta"], laps[report["best_lap_id"]]["lap_time"]
                                   - laps[delta["pb_lap_id"]]["lap_time"], delta=3)

            ask("set_user_goal", targetLapTime=130, **combo)
            self.assertEqual(ask("get_user_goals")[0]["current_pb"], ask("get_combo_pb", **combo)["best_lap_time"])
            for command in ("get_session_progression", "get_consistency_trend", "get_track_car_profile",
                            "get_personal_best", "get_optimal_lap_data", "get_corner_speed_summary",
                            "get_latest_traced_lap", "get_lap_trace_3d", "get_session_stats"):
                self.assertTrue(ask(command, limit=5, lapId=report["best_lap_id"], **combo, **of_session), command)
            for command in ("list_viewer_targets", "get_lap_opponents_3d", "get_session_coaching_tips",
                            "get_coaching_tip_stats", "get_coaching_tips_for_track_car", "get_all_coaching_tips",
                            "get_tracks_with_tips", "get_top_problem_corners", "get_coaching_tip_trends",
                            "get_coaching_tip_trends_aggregate", "get_coaching_tip_trends_aggregate_for_car",
                            "get_top_weakness"):
                ask(command, limit=5, lapId=1, includeSkipped=True, car=combo["carName"], **combo, **of_session)

            ask("delete_session", **of_session)
            for command in ("get_session_progression", "get_session_coaching_tips", "get_coaching_tip_trends",
                            "get_optimal_lap_data", "get_session_stats"):
                self.assertFalse(ask(command, limit=5, **combo, **of_session), command)
            self.assertRaises(Refused, ask, "get_session_report", **of_session)


if __name__ == "__main__":
    unittest.main()

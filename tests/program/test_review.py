import json
import tempfile
import unittest

from program import Program, Refused, wait_until
from test_driving import drive, store, tell
from test_game import simulator


class Review(unittest.TestCase):
    def practise(self, program, game, named):
        """Five laps, while a page asks without a pause. The session and the times that the game showed."""
        with drive(game, "--kind", "practice", "--laps", "5", named=named) as running:
            tell(running, "menu")  # until the program is there
            program.connect(game)
            tell(running, "resume")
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
            session, driven = self.practise(program, "lmu", "Le Mans Ultimate.exe")
            of_session = {"sessionId": session["session_id"]}
            combo = {"trackName": session["track_name"], "carName": session["car_name"]}

            report = ask("get_session_report", **of_session)
            laps = {lap["lap_id"]: lap for lap in report["laps"] if lap["lap_time"] > 0}
            self.assertGreaterEqual(len(laps), 4)
            for lap in laps.values():
                # the way to the line is the game's lap 1
                self.assertAlmostEqual(lap["lap_time"], driven[lap["lap_number"] - 1], delta=0.0015)
            self.assertTrue(report["map_trace"] and report["corner_performance"] and report["coaching_tips"])
            metrics = ask("get_consistency_metrics", **of_session)
            self.assertEqual(len(metrics["histogram_bins"]), 10)
            self.assertEqual(sum(each["count"] for each in metrics["histogram_bins"]), len(metrics["lap_times"]))

            delta = ask("get_delta_trace", lapId=report["best_lap_id"], **combo)
            self.assertNotEqual(delta["pb_lap_id"], report["best_lap_id"])
            self.assertEqual([point["distance"] for point in delta["points"][:3]], [0, 50, 100])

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

    def test_the_pages_lead_to_each_other_and_keep_up(self):
        page = "return location.pathname"
        with Program(data=tempfile.mkdtemp()) as program:
            with store(program) as db:
                for session in range(1, 7):  # a trend wants five
                    db.execute("INSERT INTO sessions (session_id, track_name, car_name, started_at, game) "
                               "VALUES (?1, 'spa', 'bmw', 1798000000 + ?1 * 86400, 'acc')", (session,))
                    db.executemany("INSERT INTO laps (session_id, lap_number, lap_time, is_valid, start_speed, completed_at) "
                                   "VALUES (?, ?, ?, 1, 180, 1)", [(session, lap, 140 - session + lap / 10) for lap in (1, 2, 3)])
            program.click("nav a", "Sessions")
            program.wait_for_page("Your best lap was 2:14.100.")
            program.script("document.querySelector('[role=listbox]').dispatchEvent(new KeyboardEvent('keydown', {key: 'ArrowDown', bubbles: true}))")
            program.click("main a[href^='/review/lap/5/']", "2:15.200")
            program.wait_for_page("Lap 2", "2:15.200")
            program.script("history.back()")
            program.wait_for_page("Your best lap was 2:15.100.")
            self.assertEqual(program.script(page), "/review/sessions/5")

            program.click("nav a", "Progress")
            program.wait_for_page("5.00 s faster than in your first session", "Sessions\n6")
            program.script("const field = document.querySelector('main form input'); field.value = '2:13.5';"
                           "field.dispatchEvent(new Event('input', {bubbles: true}))")
            program.click("main form button", "Set")
            program.wait_for_page("Remove")
            program.stop()

            program.start()
            program.click("nav a", "Sessions")
            program.wait_for_page("Your best lap was 2:14.100.")
            program.script("document.querySelector('[role=listbox]').dispatchEvent(new KeyboardEvent('keydown', {key: 'ArrowDown', bubbles: true}))")
            program.wait_for_page("Your best lap was 2:15.100.")
            program.click("main button", "Delete session")
            program.click("main button.grave")
            program.wait_for_page("Your best lap was 2:16.100.")  # the next older one, never today's
            program.click("nav a", "Progress")
            program.wait_for_page("5.00 s faster than in your first session", "Sessions\n5")
            self.assertEqual(program.script("return document.querySelector('main form input').value"), "2:13.500")

    def test_a_pass_in_a_race_is_seen_at_its_time(self):
        """Also without a survey of the track, and on the map where there is no WebGL."""
        own = 4
        with Program(data=tempfile.mkdtemp()) as program:
            with simulator("lmu", "--kind", "race", "--cars", "20", "--laps", "2", "--speed-up", "10",
                           named="Le Mans Ultimate.exe") as game:
                tell(game, "menu")  # until the program is there
                program.connect("lmu")
                tell(game, "resume")
                happenings = [json.loads(line) for line in game.stdout]
            passed = next(each for each in happenings if each["what"] == "pass" and own in (each["car"], each["passed_car"]))
            session, = program.command("get_sessions_with_tips", includeWithoutTips=True)
            traces = {lap["lap_id"]: program.command("get_lap_trace_3d", lapId=lap["lap_id"])
                      for lap in program.command("get_session_report", sessionId=session["session_id"])["laps"]}
            lap, trace = next((lap, trace) for lap, trace in traces.items()
                              if trace and trace[0]["t"] + 4 < passed["at"] < trace[-1]["t"] - 4)
            rivals = {car["opponent_id"]: car["points"] for car in program.command("get_lap_opponents_3d", lapId=lap)}
            self.assertEqual(len(rivals), 19)
            rival = rivals[passed["car"] + passed["passed_car"] - own]

            def lead_of_rival(after):
                """Positive where it is ahead of the driver."""
                def at(points, time):  # between two samples, which lie a second apart and more
                    after = next(i for i, point in enumerate(points) if point["t"] >= passed["at"] + time)
                    (t0, from_), (t1, to) = ((point["t"], complex(point["x"], point["z"])) for point in points[after - 1:after + 1])
                    return from_ + (to - from_) * (passed["at"] + time - t0) / (t1 - t0)

                heading = at(trace, after + 3) - at(trace, after - 3)
                return ((at(rival, after) - at(trace, after)) * heading.conjugate()).real

            was_passed = 1 if passed["car"] == own else -1
            self.assertGreater(lead_of_rival(-4) * was_passed, 0)
            self.assertLess(lead_of_rival(4) * was_passed, 0)

            cars = "return document.querySelectorAll('main svg circle').length"
            program.click("nav a", "Lap")
            program.click("main header button", "Replay in 3D")
            wait_until(lambda: program.script(cars) == 20, what="the cars on the map")
            self.assertTrue(program.script("return document.querySelector('main canvas').width > 0"))
            program.click("main header button", "Close replay")
            program.script("const real = HTMLCanvasElement.prototype.getContext; HTMLCanvasElement.prototype.getContext ="
                           "function (kind, ...more) { return kind === '2d' ? real.call(this, kind, ...more) : null }")
            program.click("main header button", "Replay in 3D")
            program.wait_for_page("3D is not available on this machine.")
            self.assertEqual(program.script(cars), 20)

    def test_reports_tips_trends_and_goals_add_up(self):
        with Program(data=tempfile.mkdtemp()) as program:
            ask = program.command
            with store(program) as db:
                def laps(session, rows):
                    db.execute("INSERT INTO sessions (session_id, track_name, car_name, started_at, game) "
                               "VALUES (?1, 'spa', ?2, ?1, 'acc')", (session, "bmw" if session < 4 else "audi"))
                    db.executemany("INSERT INTO laps (session_id, lap_number, lap_time, visited_pit_lane, is_valid, "
                                   "start_speed, completed_at) VALUES (?, ?, ?, ?, 1, 180, 1)",
                                   [(session, number, *row) for number, row in enumerate(rows, 2)])

                def tips(session, states):
                    db.executemany("INSERT INTO coaching_tips (session_id, category, coaching_level, priority, text, "
                                   "fingerprint, status, enqueue_time, created_at) "
                                   "VALUES (?, 'brake_analysis', 1, 1, 'Later.', 1, ?, 0, 0)",
                                   [(session, state) for state in states])

                laps(4, [(100, 0), (99, 1), (100, 0)])
                tips(4, ["played", "played", "skipped", "queued", "rejected"])
                for session, count in (1, 6), (2, 4), (3, 2):
                    laps(session, [(100, 0)] * 10)
                    tips(session, ["played"] * count)

            self.assertEqual(ask("get_session_report", sessionId=4)["best_lap_id"], 1)
            stats = ask("get_coaching_tip_stats", sessionId=4)
            self.assertEqual([stats[key] for key in ("total_tips", "played_count", "skipped_count", "queued_count")],
                             [4, 2, 1, 1])
            trend, = ask("get_coaching_tip_trends_aggregate_for_car", car="BMW")
            self.assertEqual((trend["total_tips"], trend["trend"], [each["total_tips"] for each in trend["per_session"]]),
                             (12, "Improving", [2, 4, 6]))

            ask("set_user_goal", trackName="Nürburgring", carName="bmw", targetLapTime=107.5)
            goal, = ask("get_user_goals")
            self.assertEqual((goal["target_lap_time"], goal["current_pb"], goal["start_pb"]), (107.5, 0, 0))
            ask("delete_user_goal", trackName="Nurburgring", carName="bmw")
            self.assertEqual(ask("get_user_goals"), [])


if __name__ == "__main__":
    unittest.main()

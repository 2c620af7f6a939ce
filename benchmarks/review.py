"""What the page Lap costs with a lap of the Nordschleife's length and 20 cars, and how large the first page is."""
import gzip
import math
import statistics
import time

from footprint import family, megabytes
from program import DATA, ROOT, Program
from test_driving import store

METRES, SAMPLES, CARS = 20_832, 4800, 20


def place(metres):
    turn = metres / METRES * 2 * math.pi
    radius = 3000 + 150 * math.sin(23 * turn)
    return radius * math.cos(turn), 100 * math.sin(2 * turn), radius * math.sin(turn)


def drive_two_laps(program):
    now = int(time.time())  # old laps would lose their samples to the clean-up while they are looked at
    with store(program) as db:
        db.execute("ATTACH ? AS samples", [str(next(program.data.glob(f"{DATA}/*/data/telemetry.db")))])
        db.execute("BEGIN")
        db.execute("INSERT INTO sessions (session_id, track_name, car_name, started_at, game) VALUES (1, 'ring', 'car', ?, 'acc')", (now,))
        db.execute("INSERT INTO personal_bests (track_name, car_name, best_lap_time, lap_id, achieved_at, game) "
                   "VALUES ('ring', 'car', 480, 1, ?, 'acc')", (now,))
        for lap, seconds in (1, 480), (2, 483):
            db.execute("INSERT INTO laps (lap_id, session_id, lap_number, lap_time, is_valid, start_speed, completed_at) "
                       "VALUES (?1, 1, ?1, ?2, 1, 180, ?3)", (lap, seconds, now))
            for i in range(SAMPLES):
                at, metres, wave = i / SAMPLES * seconds, i / SAMPLES * METRES, math.sin(i / 30 + lap / 9)
                db.execute("INSERT INTO telemetry_samples (lap_id, timestamp, distance, speed, gear, brake, throttle, "
                           "world_x, world_y, world_z) VALUES (?, ?, ?, ?, 4, ?, ?, ?, ?, ?)",
                           (lap, at, int(metres), 156 + 60 * wave, max(-wave, 0), max(wave, 0), *place(metres)))
                db.executemany("INSERT INTO opponent_samples (lap_id, timestamp, opponent_id, world_x, world_y, world_z) "
                               "VALUES (?, ?, ?, ?, ?, ?)",
                               [(lap, at, car, *place(metres + 15 * car)) for car in range(1, CARS)])
        db.execute("COMMIT")


def show(program, path, selector):
    """Milliseconds until the page has drawn that."""
    return program.script("""
        const start = performance.now();
        history.pushState(null, "", arguments[0]);
        dispatchEvent(new PopStateEvent("popstate"));
        do await new Promise(requestAnimationFrame); while (!document.querySelector(arguments[1]));
        return performance.now() - start""", path, selector)


def open_lap(program):
    show(program, "/review/sessions/1", "main a[href*='/review/lap/1']")
    return show(program, "/review/lap/1/2", ".chart canvas")


def frames_a_second(program):
    program.click("main header button")
    program.click("main section button.main")
    time.sleep(3)
    return program.script("""
        let frames = 0;
        for (const end = performance.now() + 5000; performance.now() < end; ++frames) await new Promise(requestAnimationFrame);
        return frames / 5""")


def first_page_kilobytes():
    """Without fonts. Charts and the 3D view are fetched when they are needed."""
    files = [file for file in (ROOT / "ui/dist/assets").glob("*") if file.suffix in (".js", ".css")
             and not file.name.startswith(("scene", "uPlot"))]
    return sum(len(gzip.compress(file.read_bytes())) for file in files) / 1000


if __name__ == "__main__":
    print(f"the first page: at most {first_page_kilobytes():.0f} KB compressed (goal 300)")
    with Program() as program:
        program.wait_for_log("Main window shown")
        drive_two_laps(program)
        first, before = open_lap(program), megabytes(list(family(program.process.pid)))
        times = [open_lap(program) for _ in range(50)]
        print(f"click to charts: {first:.0f} ms at first, then {statistics.median(times):.0f} (goal 500)")
        print(f"memory: {before:.0f} MB after one lap, {megabytes(list(family(program.process.pid))):.0f} after 50 more")
        print(f"3D: {frames_a_second(program):.0f} frames a second")

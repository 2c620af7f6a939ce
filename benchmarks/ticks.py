"""What a tick of the loop takes in the real program: a race of 60 cars, every step on, 8 overlays.

    ./test --benchmark ticks       SECONDS_EACH=10 for a quick look"""
import contextlib
import os
import pathlib
import subprocess
import time

from footprint import SECONDS, overlays
from program import Program, wait_until
from test_game import simulator

EVERYTHING = {"coaching": {"levels": {str(level): {"enabled": True, "intensity": "high", "categories": {}} for level in range(1, 7)}},
              "setup_engineer": {"auto_apply_enabled": True}, "haptic": {"enabled": True}}


def loop_thread(pid):
    return next(task for task in pathlib.Path(f"/proc/{pid}/task").iterdir() if (task / "comm").read_text().strip() == "telemetry-loop")


def ticks(thread, seconds):
    """When each began, and the processor time that it took, both in ms. A tick is over when the thread rests."""
    def used():
        return int((thread / "schedstat").read_text().split()[0]) / 1e6
    began, taken = [], []
    before, rested, end = used(), True, time.monotonic() + seconds
    while time.monotonic() < end:
        time.sleep(0.001)
        now = used()
        if now == before:
            rested = True
            continue
        if rested:
            began.append(time.monotonic() * 1000)
            taken.append(0)
        taken[-1] += now - before
        before, rested = now, False
    return began, taken


def report(name, began, taken):
    taken = sorted(taken)
    gaps = [later - earlier for earlier, later in zip(began, began[1:])]
    late = sum(gap > 83 for gap in gaps)
    print(f"{name:28} {len(taken)} ticks: median {taken[len(taken) // 2]:.2f} ms (goal 0.5), 99th percentile "
          f"{taken[len(taken) * 99 // 100]:.2f} ms (goal 2), most {taken[-1]:.1f} ms; {late} late (goal 0), longest gap {max(gaps):.0f} ms",
          flush=True)


def main():
    with contextlib.ExitStack() as running:
        running.callback(running.enter_context(simulator("acc", "--cars", "60")).kill)
        program = running.enter_context(Program())
        program.wait_for_log("Main window shown")
        program.skip_first_start()
        program.command("update_config", updates=EVERYTHING)
        wait_until(lambda: program.command("get_telemetry"), 60, "a frame")
        overlays(8)(program)
        time.sleep(15)  # the start's own work is over, and the race has begun
        thread = loop_thread(program.process.pid)
        report("with 8 overlays", *ticks(thread, SECONDS))
        # As the language model does while it answers, and the voice while it makes a line
        busy = [subprocess.Popen(["nice", "-n", "10", "sh", "-c", "while :; do :; done"]) for _ in range(os.cpu_count())]
        report("... and every core busy", *ticks(thread, SECONDS))
        for process in busy:
            process.kill()


if __name__ == "__main__":
    manager = subprocess.Popen(["jwm"], stderr=subprocess.DEVNULL)
    compositor = subprocess.Popen(["xcompmgr"], stderr=subprocess.DEVNULL)
    main()
    manager.kill()
    compositor.kill()

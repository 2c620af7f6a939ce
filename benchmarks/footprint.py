"""What the real program, with all its web processes, takes of the machine beside a game of 60 cars.

    ./test --benchmark footprint       SECONDS_EACH=10 for a quick look; CASES="minimised,no game" for only these"""
import contextlib
import os
import pathlib
import subprocess
import time

from program import Program, wait_until
from test_game import simulator

SECONDS = int(os.environ.get("SECONDS_EACH", 60))
USUAL_OVERLAYS = ("delta", "fuel", "tires", "standings", "input_trace", "proximity_radar", "coaching", "speedometer")


def family(pid):
    yield pid
    for children in pathlib.Path(f"/proc/{pid}/task").glob("*/children"):
        with contextlib.suppress(OSError):
            for child in children.read_text().split():
                yield from family(child)


def name_of(pid):
    return pathlib.Path(f"/proc/{pid}/comm").read_text().strip()


def processor_seconds(pids):
    fields = (pathlib.Path(f"/proc/{pid}/stat").read_text().rpartition(")")[2].split() for pid in pids)
    return sum(int(each[11]) + int(each[12]) for each in fields) / os.sysconf("SC_CLK_TCK")


def megabytes(pids):
    """Proportional set size: a page that several processes share counts once."""
    lines = (line for pid in pids for line in pathlib.Path(f"/proc/{pid}/smaps_rollup").read_text().splitlines())
    return sum(int(line.split()[1]) for line in lines if line.startswith("Pss:")) / 1024


def open_sessions(program):
    program.script("document.querySelector('nav a[href*=sessions]').click()")


def minimise(program):
    subprocess.run(["xdotool", "windowminimize", program.window_number()], check=True)


def overlays(count):
    """So many of the driver's, with the main window behind the game."""
    def switch_on(program):
        offered = program.command("get_layout_editor_state")["available"]
        for name in sorted(offered, key=lambda name: name not in USUAL_OVERLAYS)[:count]:
            program.command("set_overlay_enabled", overlayName=name, enabled=True)
        minimise(program)
    return switch_on


# name, whether a game runs, what the driver does first, goal in percent of a core
CASES = [("Now in front", True, None, 10),
         ("another page", True, open_sessions, 3),
         ("minimised", True, minimise, 3),
         ("no game", False, None, 1),
         ("8 overlays", True, overlays(8), 30),
         ("29 overlays", True, overlays(29), 70)]


def measure(with_game, prepare):
    with contextlib.ExitStack() as running:
        if with_game:
            running.callback(running.enter_context(simulator("acc", "--cars", "60")).kill)
        program = running.enter_context(Program())
        program.wait_for_log("Main window shown")
        program.skip_first_start()
        if with_game:
            wait_until(lambda: program.command("get_telemetry"), 60, "a frame")
        subprocess.run(["xdotool", "windowactivate", "--sync", program.window_number()], check=True)
        if prepare:
            prepare(program)
        time.sleep(10)  # the start's own work is over
        pids = list(family(program.process.pid))
        before, memory = [processor_seconds([pid]) for pid in pids], megabytes(pids)
        time.sleep(SECONDS)
        shares = [(name_of(pid), (processor_seconds([pid]) - used) / SECONDS * 100) for pid, used in zip(pids, before)]
        return shares, memory, megabytes(pids)


if __name__ == "__main__":
    wanted = os.environ.get("CASES")
    manager = subprocess.Popen(["jwm"], stderr=subprocess.DEVNULL)
    compositor = subprocess.Popen(["xcompmgr"], stderr=subprocess.DEVNULL)
    for name, with_game, prepare, goal in CASES:
        if not wanted or name in wanted.split(","):
            shares, first, last = measure(with_game, prepare)
            print(f"{name:16} {sum(share for _, share in shares):5.1f} % of a core (goal {goal} %) {first:4.0f} to {last:4.0f} MB  ",
                  ", ".join(f"{process} {share:.1f}" for process, share in shares), flush=True)
    manager.kill()
    compositor.kill()

import contextlib
import ctypes
import http.server
import json
import os
import pathlib
import signal
import subprocess
import threading
import unittest

from program import Program, Refused, wait_until


class ReportService:
    """Stands in for the maker's; `reports` are what the program has filed."""

    def __enter__(self):
        reports = self.reports = []

        class Handler(http.server.BaseHTTPRequestHandler):
            def do_POST(self):
                body = self.rfile.read(int(self.headers["Content-Length"]))
                reports.append(json.loads(body.splitlines()[2]))
                self.send_response(200)
                self.end_headers()

            def log_message(self, *_):
                pass

        self.server = http.server.HTTPServer(("127.0.0.1", 0), Handler)
        self.address = f"http://key@127.0.0.1:{self.server.server_port}/42"
        threading.Thread(target=self.server.serve_forever, daemon=True).start()
        return self

    def __exit__(self, *_):
        self.server.shutdown()
        self.server.server_close()

    def wait_for(self, **tags):
        """A busy machine files others, too."""
        return wait_until(lambda: next((report for report in self.reports if tags.items() <= report.get("tags", {}).items()),
                                       None), what=f"a report with {tags}")


@contextlib.contextmanager
def frozen_thread(process, name):
    """As a debugger would hold it; all others run on."""
    thread = next(int(task.name) for task in pathlib.Path(f"/proc/{process}/task").iterdir()
                  if (task / "comm").read_text().strip() == name)
    ptrace = ctypes.CDLL(None, use_errno=True).ptrace
    ptrace.argtypes = [ctypes.c_long] * 4
    attach, detach, all_kinds = 16, 17, 0x40000000
    if ptrace(attach, thread, 0, 0) != 0:
        raise OSError(ctypes.get_errno(), "ptrace")
    os.waitpid(thread, all_kinds)
    try:
        yield
    finally:
        ptrace(detach, thread, 0, 0)


class Trouble(unittest.TestCase):
    def test_a_page_that_hangs_gets_its_window_all_the_same(self):
        program = Program().start(drive=False)
        self.addCleanup(program.stop, signal.SIGKILL)
        page = int(wait_until(lambda: subprocess.run(["pgrep", "-P", str(program.process.pid), "WebKitWebProces"],
                                                     capture_output=True, text=True).stdout))
        self.addCleanup(os.kill, page, signal.SIGKILL)
        os.kill(page, signal.SIGSTOP)
        program.wait_for_log("[STARTUP] Failsafe: showing window after 5s timeout")
        wait_until(lambda: subprocess.run(["xdotool", "search", "--onlyvisible", "--name", " - v1"],
                                          capture_output=True).stdout, what="the window")

    def test_slow_calls_and_a_frozen_loop_are_reported(self):
        with ReportService() as service, Program(SENTRY_DSN=service.address, VITE_APP_MODE="broadcast") as program:
            with self.assertRaises(Refused):  # it waits a second and a half for a race to watch
                program.command("connect_to_game", gameId="acc")
            program.wait_for_log("[IPC] connect_to_game took ")
            slow = service.wait_for(ipc_command="connect_to_game")
            self.assertEqual(slow["tags"], {"slow_ipc": "true", "ipc_command": "connect_to_game"})
            self.assertGreater(slow["extra"]["duration_ms"], 1000)

            with frozen_thread(program.process.pid, "telemetry-loop"):
                frozen = service.wait_for(freeze_type="telemetry_loop")
            self.assertIn("[WATCHDOG] Telemetry loop frozen for 3s!", program.log())
            self.assertEqual(frozen["extra"]["frozen_seconds"], 6)
            self.assertEqual(frozen["fingerprint"], ["telemetry-loop-frozen"])

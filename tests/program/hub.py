"""Where the stand-in models can be downloaded."""
import contextlib
import fcntl
import hashlib
import http.server
import json
import os
import pathlib
import re
import signal
import subprocess
import tempfile
import threading

from program import ROOT, built, wait_until

LANGUAGE_MODEL_BYTES = 900 << 20  # of the stand-in


def write_voice(folder, *options):
    subprocess.run([*built("write-voice"), *options, folder], check=True)


def write_speech_model(folder, kind="--listener"):
    subprocess.run([*built("write-voice"), kind, folder], check=True)


@contextlib.contextmanager
def held(file):
    """Whoever opens the file waits until the block is over. It gets a function that waits for somebody to."""
    signal.signal(signal.SIGIO, signal.SIG_IGN)
    lease = os.open(file, os.O_RDONLY)
    try:
        fcntl.fcntl(lease, fcntl.F_SETLEASE, fcntl.F_WRLCK)
        yield lambda: wait_until(lambda: fcntl.fcntl(lease, fcntl.F_GETLEASE) != fcntl.F_WRLCK, 60, f"a reader of {file}")
    finally:
        os.close(lease)


class Hub(http.server.ThreadingHTTPServer):
    """Has the stand-in voice and speech model, and a few bytes as the small language model. The speech model's
    encoder waits while `go_on` is cleared. `voice_options`: of write-voice."""

    def __init__(self, *voice_options):
        super().__init__(("127.0.0.1", 0), HubRequest)
        self.address = f"http://127.0.0.1:{self.server_port}"
        self.files, self.asked, self.go_on = {}, [], threading.Event()
        self.go_on.set()
        folder = pathlib.Path(tempfile.mkdtemp())
        write_voice(folder, *voice_options)
        write_speech_model(folder, "--listener-of-80-bands")
        (folder / "LICENSE").write_text("Free")
        (folder / "llama-3.2-1b-instruct-Q4_K_M.gguf").write_text("Words")
        with (folder / "tokenizer.json").open("a") as tokenizer:
            tokenizer.write(" " * (3 << 20))  # something for a bar to show

        self.entries = json.loads((ROOT / "assets/models/catalogue.json").read_text()) | {"hub": self.address}
        for model in "voice", "speech", "language_1b":
            for file in self.entries[model]["files"]:
                content = self.files[file["path"]] = (folder / file.get("installed_as", file["path"])).read_bytes()
                file.update(bytes=len(content), sha256=hashlib.sha256(content).hexdigest())
        self.entries["language_3b"]["files"][0]["bytes"] = LANGUAGE_MODEL_BYTES
        self.catalogue = folder / "catalogue.json"
        threading.Thread(target=self.serve_forever, daemon=True).start()

    def environment(self):
        self.catalogue.write_text(json.dumps(self.entries))
        return {"CORVEX_MODEL_CATALOGUE": str(self.catalogue)}


class HubRequest(http.server.BaseHTTPRequestHandler):
    def do_GET(self):
        self.server.asked.append(self.path)
        if "encoder_model" in self.path:
            self.server.go_on.wait(120)
        content = self.server.files.get(re.sub(r"^(.*/resolve/\w+)?/", "", self.path))
        if content is None:
            return self.send_error(404)
        content, length = content if isinstance(content, tuple) else (content, len(content))
        self.send_response(200)
        self.send_header("Content-Length", str(length))
        self.end_headers()
        self.wfile.write(content)

    def log_message(self, *_):
        pass

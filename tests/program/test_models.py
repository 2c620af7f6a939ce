"""Models are downloaded from a stand-in hub, and the language model answers, in the real program."""
import hashlib
import http.server
import json
import os
import pathlib
import subprocess
import tempfile
import threading
import unittest

from program import DATA, ROOT, Program, wait_until

REPLY = "You have fuel for twelve more laps, so push now."
WRITER = ROOT / "build" / os.environ.get("PRESET", "address") / "stand-in-model"


class Hub(http.server.ThreadingHTTPServer):
    """Has every file of the catalogue, small. The last of a model waits for `go_on`."""

    def __init__(self):
        super().__init__(("127.0.0.1", 0), HubRequest)
        self.asked, self.go_on = [], threading.Event()
        catalogue = json.loads((ROOT / "assets/models/catalogue.json").read_text())
        catalogue["hub"] = f"http://127.0.0.1:{self.server_port}"
        for file in catalogue["speech"]["files"]:
            file.update(bytes=len(HubRequest.content), sha256=hashlib.sha256(HubRequest.content).hexdigest())
        self.catalogue = pathlib.Path(tempfile.mkdtemp()) / "catalogue.json"
        self.catalogue.write_text(json.dumps(catalogue))
        threading.Thread(target=self.serve_forever, daemon=True).start()


class HubRequest(http.server.BaseHTTPRequestHandler):
    content = bytes(1 << 20)

    def do_GET(self):
        self.server.asked.append(self.path)
        if "encoder" in self.path:
            self.server.go_on.wait(60)
        self.send_response(200)
        self.end_headers()
        self.wfile.write(self.content)

    def log_message(self, *_):
        pass


def go_to(program, path):
    wait_until(lambda: program.script("const link = document.querySelector(`a[href='${arguments[0]}']`);"
                                      "link?.click(); return !!link", path))


def wait_for_words(program, words):
    wait_until(lambda: words in program.script("return document.body.innerText"), 120, f"the words {words!r}")


def press(program, words):
    wait_until(lambda: program.script("const button = [...document.querySelectorAll('button:enabled')]"
                                      ".find(button => button.textContent === arguments[0]);"
                                      "button?.click(); return !!button", words), what=f"the button {words!r}")


def data_of(program):
    return program.data / DATA / "Corvex Lumora/data"


def install_language_model(program):
    subprocess.run([WRITER, data_of(program) / "models/llama-3.2/llama-3.2-3b-instruct-Q4_K_M.gguf", REPLY], check=True)


def software_gpu_threads(program):
    tasks = pathlib.Path(f"/proc/{program.process.pid}/task").glob("*/comm")
    return sum(task.read_text().startswith("llvmpipe") for task in tasks)


def start_loading(program):
    """Returns while the load is under way."""
    program.script("shell.invoke('ask_language_model', {question: 'Can I push?'})")
    wait_until((data_of(program) / "ai_coach_load_sentinel.json").exists, what="the sentinel")


class Downloads(unittest.TestCase):
    def test_a_click_installs_a_model_under_a_bar_that_outlasts_the_page(self):
        with Hub() as hub, Program(CORVEX_MODEL_CATALOGUE=str(hub.catalogue)) as program:
            go_to(program, "/settings/ai-coach")
            wait_for_words(program, "4 MB from 127.0.0.1")
            wait_for_words(program, "License: Apache 2.0")
            self.assertEqual(hub.asked, [])

            press(program, "Download")
            go_to(program, "/settings/voice")
            go_to(program, "/settings/ai-coach")
            wait_for_words(program, "3 of 4 MB")
            self.assertFalse(program.command("check_whisper_model_exists"))
            hub.go_on.set()
            wait_for_words(program, "Installed")
            self.assertTrue(program.command("check_whisper_model_exists"))


@unittest.skipUnless(WRITER.exists(), "built without llama.cpp")
class LanguageModel(unittest.TestCase):
    def test_a_typed_question_is_answered_and_only_the_switch_keeps_the_graphics_driver_out(self):
        with Program(GGML_VK_VISIBLE_DEVICES="0") as program:
            install_language_model(program)
            before = software_gpu_threads(program)
            program.command("update_config", updates={"ai_coach": {"force_cpu_mode": True}})
            go_to(program, "/settings/ai-coach")
            wait_for_words(program, "Not loaded")
            program.script("const field = document.querySelector('form input'); field.value = 'Can I push?';"
                           "field.dispatchEvent(new Event('input'))")
            press(program, "Ask")
            wait_for_words(program, REPLY)
            self.assertEqual(software_gpu_threads(program), before)

            press(program, "Unload")
            program.command("update_config", updates={"ai_coach": {"force_cpu_mode": False}})
            press(program, "Load")
            wait_for_words(program, "Loaded and ready")
            self.assertGreater(software_gpu_threads(program), before)

    def test_a_death_during_a_load_is_told_once_and_closing_the_window_is_none(self):
        with Program() as program:
            install_language_model(program)
            start_loading(program)
        with Program(data=program.data) as program:
            wait_for_words(program, "Loading the language model ended the program last time.")
            self.assertIsNone(program.command("get_last_load_crash"))
            press(program, "Use the processor only")
            wait_until(lambda: program.command("get_config")["ai_coach"]["force_cpu_mode"])

            start_loading(program)
            self.assertEqual(program.close_window(), 0)
            self.assertFalse((data_of(program) / "ai_coach_load_sentinel.json").exists())

"""Models are downloaded from a stand-in hub, and the language model answers, in the real program."""
import contextlib
import hashlib
import io
import os
import pathlib
import re
import subprocess
import tempfile
import threading
import unittest
import zipfile

from hub import Hub, held, write_speech_model
from program import BUILD, ROOT, WINDOWS, Program, Refused, wait_until
from test_voice import Speaking

REPLY = "You have fuel for twelve more laps, so push now."
WRITER = (ROOT / "build/address" if WINDOWS else BUILD) / "stand-in-model"  # what it writes is the same for both


def go_to(program, path):
    wait_until(lambda: program.script("const link = document.querySelector(`a[href='${arguments[0]}']`);"
                                      "link?.click(); return !!link", path))


def wait_for_words(program, words):
    def shown():
        return program.script("return document.body.innerText")

    try:
        wait_until(lambda: words in shown(), 120, f"the words {words!r}")
    except TimeoutError as error:
        raise TimeoutError(f"{error}; the page shows:\n{shown()}") from None


def press(program, words, number=0):
    wait_until(lambda: program.script("const button = [...document.querySelectorAll('button:enabled')]"
                                      ".filter(button => button.textContent === arguments[0])[arguments[1]];"
                                      "button?.click(); return !!button", words, number), what=f"the button {words!r}")


def overhear(program, event):
    """Answers a function that tells the payloads so far."""
    program.script("const heard = window[arguments[0]] = [];"
                   "await shell.events.listen(arguments[0], payload => heard.push(payload))", event)
    return lambda: program.script("return window[arguments[0]]", event)


def data_of(program):
    return program.own_data


def install_language_model(program, reply=REPLY, *how):
    file = data_of(program) / "models/llama-3.2/llama-3.2-3b-instruct-Q4_K_M.gguf"
    subprocess.run([WRITER, file, reply, *how], check=True)
    return file


def start_asking(program):
    program.script("window.answer = null; shell.invoke('test_ai_coach_command', {command: arguments[0]})"
                   ".then(text => window.answer = text)", {"kind": "FreeForm", "value": "Can I push?"})


def threads(program):
    """Id, name and nice value of each."""
    found = []
    for task in pathlib.Path(f"/proc/{program.process.pid}/task").iterdir():
        try:
            name, rest = re.match(r"\d+ \((.*)\) (.*)", (task / "stat").read_text()).groups()
        except OSError:  # it has just ended
            continue
        found.append((int(task.name), name, int(rest.split()[16])))
    return found


@contextlib.contextmanager
def hurrying(program):
    """On a busy machine a reply at the lowest priority takes minutes. So its threads get the usual one back, where
    the test may do that. Gives the ids of those that were found slow."""
    slow, over = set(), threading.Event()

    def hurry():
        while not over.wait(0.02):
            for thread, name, nice in threads(program):
                if (name, nice) == ("llm-generate", 19):
                    slow.add(thread)
                    with contextlib.suppress(OSError):
                        os.setpriority(os.PRIO_PROCESS, thread, 0)

    watcher = threading.Thread(target=hurry)
    watcher.start()
    try:
        yield slow
    finally:
        over.set()
        watcher.join()


def software_gpu_threads(program):
    return sum(name.startswith("llvmpipe") for _, name, _ in threads(program))


class Downloads(unittest.TestCase):
    def test_a_click_installs_a_model_under_a_bar_that_outlasts_the_page(self):
        with Hub() as hub, Program(**hub.environment()) as program:
            hub.go_on.clear()
            go_to(program, "/settings/ai-coach")
            wait_for_words(program, "MB from 127.0.0.1")
            wait_for_words(program, "License: Apache 2.0")
            self.assertEqual(hub.asked, [])

            press(program, "Download")
            go_to(program, "/settings/voice")
            go_to(program, "/settings/ai-coach")
            wait_for_words(program, "3 of 3 MB")
            self.assertFalse(program.command("check_whisper_model_exists"))
            hub.go_on.set()
            wait_for_words(program, "Installed")
            self.assertTrue(program.command("check_whisper_model_exists"))
            self.assertEqual(sorted(os.listdir(data_of(program) / "models/whisper/whisper-small")),
                             ["decoder_model.onnx", "decoder_with_past_model.onnx", "encoder_model.onnx",
                              "installed.json", "mel_filters.npy", "tokenizer.json"])
            program.command("load_whisper_model", prewarm=False)
            program.wait_for_log("(80 mel bins)")

            press(program, "Download")  # the small language model, while the large one is chosen
            wait_for_words(program, "Not loaded")
            chosen = program.command("get_config")["ai_coach"]
            self.assertEqual((chosen["model_size"], (data_of(program) / chosen["model_path"]).read_text()), ("1B", "Words"))

    def test_the_voice_comes_with_its_blends(self):
        with Hub() as hub, Speaking(model=False, **hub.environment()) as program:
            progress, statuses = overhear(program, "download-progress"), overhear(program, "model-status-changed")
            program.command("download_piper_models")
            self.assertEqual([told["status"] for told in wait_until(statuses)], ["ready"])
            wait_until(lambda: progress()[-1]["percentage"] == 100, what="a full bar")
            percentages = [told["percentage"] for told in progress()]
            self.assertEqual(percentages, sorted(percentages))
            self.assertEqual(sum(file.is_file() for folder in ("onnx", "voice_styles")
                                 for file in (program.model / folder).iterdir()), 36)

            program.command("reload_tts_engine")
            for voice, first_sample in ("M13", 61), ("M15", 62):
                program.preview("Box now.", voice)
                program.hears("<en>Box now.</en>", offset=first_sample - ord("<"))

    def test_the_speech_model_comes_from_the_makers_server(self):
        padding, folder, packed = 200 << 20, pathlib.Path(tempfile.mkdtemp()), io.BytesIO()
        write_speech_model(folder)
        with zipfile.ZipFile(packed, "w", zipfile.ZIP_DEFLATED, compresslevel=1) as archive:
            for file in folder.iterdir():
                archive.write(file, f"whisper-small/{file.name}")
            archive.writestr("../evil", "x")
            archive.writestr("whisper-small/padding", bytes(padding))  # keeps it unpacking when all five are there
        packed = packed.getvalue()
        with Hub() as hub:
            speech = hub.entries["speech"]
            speech["md5_checksum"] = hashlib.md5(packed).hexdigest()
            with Program(CORVEX_MODEL_SERVER=hub.address, **hub.environment()) as program:
                models = data_of(program) / "models"
                for broken in None, (packed[:len(packed) // 2], len(packed)):
                    hub.files[speech["filename"]] = broken
                    with self.assertRaisesRegex(Refused, "A network error interrupted the download. Please try again."):
                        program.command("download_whisper_model")
                    self.assertEqual([file for file in models.rglob("*") if file.is_file()], [])

                hub.files[speech["filename"]] = packed
                statuses = overhear(program, "model-status-changed")
                program.script("shell.invoke('download_whisper_model')")
                wait_until(lambda: program.command("check_whisper_model_exists"), 120, "the model")
                self.assertEqual((models / "whisper/whisper-small/padding").stat().st_size, padding)
                wait_until(lambda: "ready" in [told["status"] for told in statuses()], what="its event")
                self.assertEqual(list(program.data.rglob("evil")), [])
                program.command("load_whisper_model", prewarm=False)
                self.assertTrue(program.command("is_whisper_loaded"))


@unittest.skipUnless(WRITER.exists(), "built without llama.cpp")
class LanguageModel(unittest.TestCase):
    def test_a_typed_question_is_answered_and_only_the_switch_keeps_the_graphics_driver_out(self):
        with Hub() as hub, Program(GGML_VK_VISIBLE_DEVICES="0", **hub.environment()) as program:
            install_language_model(program)
            before = software_gpu_threads(program)
            program.command("update_config", updates={"ai_coach": {"force_cpu_mode": True}})
            go_to(program, "/settings/ai-coach")
            wait_for_words(program, "Not loaded")
            program.script("const field = document.querySelector('form input'); field.value = 'Can I push?';"
                           "field.dispatchEvent(new Event('input'))")
            with hurrying(program):
                press(program, "Ask")
                wait_for_words(program, REPLY)
            self.assertEqual(software_gpu_threads(program), before)

            press(program, "Unload")
            program.command("update_config", updates={"ai_coach": {"force_cpu_mode": False}})
            press(program, "Load")
            wait_for_words(program, "Loaded and ready")
            cores = len(os.sched_getaffinity(0))
            self.assertIn(software_gpu_threads(program) - before, [min(cores, most) for most in (16, 32)])

    def test_no_thread_stays_slow_for_a_user_who_may_not_raise_its_priority(self):
        program = Program()
        if os.geteuid() == 0:
            program.run = ["setpriv", "--bounding-set=-sys_nice", *program.run]
        with program:
            install_language_model(program, "Push now.")
            program.command("update_config", updates={"ai_coach": {"force_cpu_mode": True}})
            slow_before = {thread for thread, _, nice in threads(program) if nice == 19}
            with hurrying(program) as lowered:
                for _ in range(10):
                    start_asking(program)
                    wait_until(lambda: program.script("return window.answer"), 150, "an answer")
            wait_until(lambda: program.log().count("Thread priority set to IDLE") == 10, what="ten lowered threads")
            wait_until(lambda: not [thread for thread, _, nice in threads(program)
                                    if thread in lowered or (nice == 19 and thread not in slow_before)], 60, "their end")

    def test_a_death_during_a_load_is_told_once_and_closing_the_window_is_none(self):
        with Program() as program:
            model, sentinel = install_language_model(program), data_of(program) / "ai_coach_load_sentinel.json"
            with held(model) as wait_for_load:
                start_asking(program)
                wait_for_load()
                program.process.kill()
                program.process.wait()
        with Program(data=program.data) as program:
            wait_for_words(program, "Loading the language model crashed the program last time.")
            self.assertIsNone(program.command("get_last_load_crash"))
            press(program, "Use the processor only")
            wait_until(lambda: program.command("get_config")["ai_coach"]["force_cpu_mode"])

            with held(model) as wait_for_load:
                start_asking(program)
                wait_for_load()
                self.assertTrue(sentinel.exists())
                self.assertEqual(program.close_window(), 0)
            self.assertFalse(sentinel.exists())

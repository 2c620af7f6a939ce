"""The real program speaks with the stand-in voice, which spells: what was heard can be read."""
import array
import os
import pathlib
import re
import subprocess
import tempfile
import time
import unittest

from hub import Hub, write_voice
from program import DATA, Program, Refused, wait_until
from test_driving import drive

CHARACTER = 882  # frames


class Speaking(Program):
    """What it plays goes into a file, unless another driver is named."""

    def __init__(self, model=True, **environment):
        data = pathlib.Path(tempfile.mkdtemp())
        self.heard_file = data / "heard"
        self.cache = data / "CorvexLumora/cache/tts/supertonic3"
        self.has_model = model
        super().__init__(data=data, **{"SDL_AUDIODRIVER": "disk", "SDL_DISKAUDIOFILE": str(self.heard_file)} | environment)
        self.model = self.own_data / "models/supertonic"
        if model:
            write_voice(self.model)

    def __enter__(self):
        super().__enter__()
        self.set_audio(volume=1.0)
        # Beside other tests this machine is weak and unsteady, and the coach would rightly pause
        self.command("update_config", updates={"coaching": {"auto_throttle_performance": False}})
        if self.has_model:
            self.wait_for_log("Native TTS engine loaded")
        return self

    def set_audio(self, **settings):
        self.command("update_config", updates={"audio": settings})

    def preview(self, text, voice="M13", **more):
        return self.command("test_voice_preview", voiceId=voice, text=text, **more)

    def heard(self):
        return self.heard_file.read_bytes()

    def hears(self, text, offset=0, seconds=30):
        wait_until(lambda: text in read(self.heard(), offset), seconds, f"the sound of {text!r}")

    def coaching_log(self):
        return "".join(file.read_text() for file in self.data.glob(f"{DATA}/*/data/logs/*coaching*"))


def left_side(sound):
    return array.array("h", sound[:len(sound) // 4 * 4])[::2]


def runs(sound):
    """The stretches between silences."""
    return re.findall(r"[^\0]+", left_side(sound).tobytes().decode("utf-16-le", "replace"))


def read(sound, offset=0):
    return "".join(chr(max(ord(sample) - offset, 0)) for run in runs(sound) for sample in run[::CHARACTER])


def race():
    return drive("acc", "--kind", "race", "--laps", "40", named="AC2-Win64-Shipping.exe")


class Voice(unittest.TestCase):
    def refused(self, text, ask):
        with self.assertRaises(Refused) as caught:
            ask()
        self.assertIn(text, caught.exception.error)

    def test_previews_and_answers(self):
        with Speaking(model=False) as program:
            self.refused("TTS engine not loaded. Download models first.", lambda: program.preview("Box now."))
            self.refused(f"Supertonic model files not found at {program.model}",
                         lambda: program.command("reload_tts_engine"))
            write_voice(program.model)
            self.assertIsNone(program.command("reload_tts_engine"))
            for voice in "../M13", "/dev/zero", str(program.model / "voice_styles/M1.json"):
                self.refused("not found", lambda: program.preview("Box now.", voice))
            self.assertEqual(sorted(os.listdir(program.cache.parent)), ["M13", "supertonic3"])

            self.assertEqual(program.preview("Box now."), 0.34)
            clip = (program.cache / "f3f2597757975a2f9b933f3f8f56f8ce065b039192c76df7993095b27eae556b.pcm").read_bytes()
            self.assertEqual((len(clip), read(clip)), (59_976, "<en>Box now.</en>"))
            wait_until(lambda: clip in program.heard(), what="the clip")
            for text, more, seconds, heard in [
                ("Pit in 2 laps, +0.35s, 1:05 left", {}, 1.62,
                 "<en>Pit in 2 laps, plus zero point three five seconds, one minute five left.</en>"),
                ("1:23.4", {"lang": "de"}, 0.94, "<de>eine Minute dreiundzwanzig Komma vier.</de>"),
                ("Final lap. Push!", {}, 0.96, "<en>Final lap.</en><en>Push!</en>"),
            ]:
                self.assertEqual(program.preview(text, **more), seconds)
                program.hears(heard)
            self.assertEqual(program.preview("Final lap. Push!", "F5"), 0.96)
            program.wait_for_log("[TTS] CVX-5229 retry: Final lap. rendered at seed 1000 "
                                 "(tail cliff inf dB, no seed was clean, kept the lowest)")

            program.command("stop_voice_preview")
            program.script("for (const text of ['Stay out for one more lap, the tyres are fine.', 'Two.'])"
                           "  await shell.invoke('speak_text', {text})")
            program.hears("fine.</en><en>Two.</en>")
            self.assertIn(b">\0>\0" + bytes(17_640 * 4) + b"<\0<\0", program.heard())

            program.command("speak_text", text="Box now. " * 60)
            program.command("speak_text", text="Never.")
            program.preview("Instead.")
            program.hears("Instead.</en>")
            program.command("speak_text", text="Last.")
            program.hears("Instead.</en><en>Last.</en>")
            self.assertNotIn("Never", read(program.heard()))
            self.assertNotIn("too large", program.log())

    def test_the_coach_is_heard_in_a_race_and_so_is_its_result(self):
        with Speaking() as program:
            program.set_audio(voice_pack="M5")
            program.preview("Box now. " * 20)
            program.command("stop_voice_preview")
            # Of a race that lasts less than a minute no result is said
            with drive("acc", "--kind", "race", "--laps", "11", "--run-out", "250", named="AC2-Win64-Shipping.exe") as game:
                self.addCleanup(game.kill)
                word = wait_until(lambda: re.search(r'\[AUDIO_SENT\] "([A-Za-z]+)', program.coaching_log()), 90, "a line")[1]
                program.hears(f"<en>{word}", offset=4)
                program.wait_for_log("Race finish announced", 180)
                wait_until(lambda: re.search("You won the race|You win", read(program.heard(), 4)), what="the result")
                game.kill()
            states = re.findall(r'\[(PLAYING|TTS_DONE|AUDIO_SENT)\](?: \[TTS\])? "([A-Za-z]+)', program.coaching_log())
            self.assertEqual(states[:3], [("PLAYING", word), ("TTS_DONE", word), ("AUDIO_SENT", word)])

    def test_another_language_holds_from_the_next_line_on(self):
        with Speaking() as program:
            program.set_audio(voice_language="de")
            with race() as game:
                self.addCleanup(game.kill)
                program.hears("<de>", seconds=90)
                game.kill()

    def test_without_a_sound_card_the_coach_goes_on(self):
        with Speaking(SDL_AUDIODRIVER="alsa", ALSA_CONFIG_PATH="/dev/null") as program:
            self.assertEqual([program.command(f"get_audio_{way}_devices") for way in ("output", "input")], [[], []])
            with race() as game:
                self.addCleanup(game.kill)
                wait_until(lambda: program.coaching_log().count("[PLAYING]") >= 3, 90, "three lines")
                game.kill()

    def test_speech_moves_to_the_default_device_when_the_headset_goes(self):
        def pactl(*arguments):
            return subprocess.run(["pactl", *arguments], capture_output=True, text=True)

        def sink(name):
            return pactl("load-module", "module-null-sink", f"sink_name={name}", "rate=44100",
                         f"sink_properties=device.description={name}").stdout.strip()

        def background(*command, **more):
            process = subprocess.Popen(command, stderr=subprocess.DEVNULL, **more)
            self.addCleanup(process.wait)
            self.addCleanup(process.kill)
            return process

        background("pulseaudio", "-n", "--exit-idle-time=-1", "--use-pid-file=no", "-L", "module-native-protocol-unix")
        wait_until(lambda: pactl("info").returncode == 0, what="the sound server")
        sink("Speakers")
        headset = sink("Headset")
        with Speaking(SDL_AUDIODRIVER="pulseaudio") as program, program.heard_file.open("wb") as heard:
            background("parec", "--device=Speakers.monitor", "--latency-msec=20", stdout=heard)
            self.assertEqual(program.command("get_audio_output_devices"),
                             [{"name": "Speakers", "is_default": True}, {"name": "Headset", "is_default": False}])
            program.command("set_audio_output_device", device="Headset")
            program.wait_for_log("Audio output switched to device: Headset")
            in_the_ear = program.data / "headset"
            with in_the_ear.open("wb") as sound:
                listener = background("parec", "--device=Headset.monitor", "--latency-msec=20", stdout=sound)
            program.preview("This line is long enough to be still playing. " * 15 + "Then the plug is pulled.")
            # One that has not begun yet would rightly be played whole on the other device.
            wait_until(lambda: "playing" in read(in_the_ear.read_bytes()), 60, "sound in the headset")
            listener.kill()
            pactl("unload-module", headset)
            program.wait_for_log("Output device disconnected", 40)

            def is_heard():  # a busy machine may tear a word
                program.command("speak_text", text="Box now.")
                time.sleep(3)
                return "Box" in read(program.heard())
            wait_until(is_heard, what="the word from the speakers")
            self.assertNotIn("plug", read(program.heard()))
            self.assertEqual(program.stop(), 0)

    def test_by_clicks_alone_from_no_voice_to_a_chosen_one(self):
        with Hub() as hub, Speaking(model=False, **hub.environment()) as program:
            def click(selector):
                wait_until(lambda: program.script("const found = document.querySelector(arguments[0]); found?.click();"
                                                  "return found !== null", selector), 60, selector)

            program.skip_first_start()
            click("[role=status] a[href='/settings/voice']")
            click(".model button")
            click("button[aria-label='Listen to James']:enabled")
            program.hears("<en>Radio check, this is James.</en>")
            click("input[value=M15]")
            program.wait_for_log("Voice ID updated: M15")
            program.hears("tenths in it.</en>")
            with race() as game:
                self.addCleanup(game.kill)
                program.hears("<en>", offset=2, seconds=90)
                game.kill()


if __name__ == "__main__":
    unittest.main()

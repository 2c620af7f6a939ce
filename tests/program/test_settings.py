import os
import pathlib
import random
import signal
import tempfile
import time
import tomllib
import unittest

from program import DATA, Program, Refused

OVERLAYS = "\n".join(f"{name} = {{ enabled = true, opacity = 90, x = 120, y = 40, scale = 1 }}"
                     for name in ("telemetry_hud", "coaching", "delta", "compact", "tires", "standings"))
OLD = f"""setup_advisor = {{ auto_apply_enabled = false }}
[telemetry]
[database]
wal_enabled = true
[ui]
theme = "dark"
[ui.overlays]
{OVERLAYS}
[coaching]
enabled = true
intensity = "medium"
[audio]
voice_pack = "M13"
"""


class Settings(unittest.TestCase):
    def setUp(self):
        self.data = pathlib.Path(tempfile.mkdtemp(dir=os.environ["TMPDIR"]))
        self.folder = self.data / DATA / "Corvex Lumora/data"
        self.file = self.folder / "settings.toml"

    def start(self, text=None):
        if text is not None:
            self.folder.mkdir(parents=True, exist_ok=True)
            self.file.write_text(text)
        return Program(data=self.data)

    def stored(self):
        return tomllib.loads(self.file.read_text())

    def test_a_first_start_writes_everything(self):
        with self.start() as program:
            config, stored = program.command("get_config"), self.stored()
        self.assertEqual(list(stored["ui"]["overlays_per_game"]), ["acc"])
        self.assertEqual(len(stored["ui"]["overlays_per_game"]["acc"]), 44)
        self.assertEqual((stored["ui"]["active_overlay_layout"], stored["ui"]["always_display_overlays"]), ("acc", False))
        self.assertEqual(sorted(stored["coaching"]["levels"]), list("123456"))
        self.assertRegex(stored["livery"]["id_salt"], "^[0-9a-f]{64}$")
        self.assertIn("volume = 0.800000011920929", self.file.read_text())
        self.assertNotIn("main_window_x", stored["ui"])
        self.assertEqual((config["audio"]["volume"], config["ui"]["main_window_x"]), (0.8, None))

    def test_old_files_are_brought_up_to_date(self):
        ai_coach = """[ai_coach]
enabled = false
model_size = "1B"
model_path = "models/old/x.gguf"
ptt_button = { Keyboard = { key_code = 67, key_name = "F9" } }
"""
        with self.start(OLD + ai_coach) as program:
            config, text = program.command("get_config"), self.file.read_text()
        self.assertEqual(config["setup_engineer"], {"auto_apply_enabled": False, "pit_strategy_enabled": True})
        overlays = config["ui"]["overlays"]
        self.assertEqual((overlays["session_coach"]["x"], overlays["timing_tower"]["x"]), (120, 100))
        levels = config["coaching"]["levels"]
        self.assertEqual([(number, levels[number]["enabled"]) for number in sorted(levels)],
                         [(number, number == "1") for number in "123456"])
        for old in ("setup_advisor", "telemetry_hud", "compact"):
            self.assertNotRegex(text, rf"\b{old}\b")
        self.assertEqual(config["ai_coach"]["action_bindings"],
                         [{"action": "PushToTalk", "button": {"Keyboard": {"key_code": 120, "key_name": "F9"}}}])
        self.assertEqual(config["ai_coach"]["model_path"], "models/llama-3.2/llama-3.2-1b-instruct-Q4_K_M.gguf")

    def test_updates_change_what_they_name_or_nothing(self):
        update = {"audio": {"volume": 0.5}, "telemetry": {"selected_game": "f1"},
                  "ui": {"overlays": {"delta": {"x": 999, "opacity": 80}}}}
        refusals = [({"database": {"telemetry_retention_days": -1}}, "invalid value: integer `-1`, expected u32"),
                    ({"livery": None}, "invalid type: null, expected struct LiveryConfig"),
                    ({"setup_advisor": {}}, "duplicate field `setup_engineer`"),
                    ({"ui": {"units": "us"}}, "unknown variant `us`, expected `metric` or `imperial`")]
        with self.start() as program:
            self.assertEqual(program.command("update_config", updates=update), ["audio", "telemetry", "ui"])
            before = self.file.read_text()
            for updates, reason in refusals:
                with self.assertRaises(Refused) as refused:
                    program.command("update_config", updates=updates)
                self.assertIn("Failed to deserialize merged config: " + reason, refused.exception.error)
            self.assertEqual(self.file.read_text(), before)
        with self.start() as program:
            config = program.command("get_config")
        delta = config["ui"]["overlays"]["delta"]
        self.assertEqual((config["audio"]["volume"], config["telemetry"]["selected_game"], delta["x"], delta["opacity"]),
                         (0.5, "acc", 300, 80))

    def test_a_broken_file_is_kept_and_its_secret_stays_one(self):
        pin = "\n[ui.overlay_server]\nrace_control_pin = "
        with self.start(OLD + pin + '"90417735"\n') as program:
            self.assertNotIn("90417735", self.file.read_text())
            self.assertEqual(program.command("get_config")["ui"]["overlay_server"]["race_control_pin"], "90417735")
        for broken in (OLD.replace('theme = "dark"', ""), OLD + pin + "90417735\n"):
            with self.start(broken) as program:
                config = program.command("get_config")
            self.assertEqual(config["ui"]["overlay_server"]["race_control_pin"], "90417735")
            kept = [file.read_text() for file in self.folder.glob("settings.toml.backup.*")]
            self.assertIn(broken, kept)
            time.sleep(1)  # the backup's name holds the second
        logs = "".join(file.read_text() for file in self.folder.glob("logs/*.log"))
        self.assertIn("missing field `theme`", logs)
        self.assertNotIn("90417735", logs)

    def test_nothing_is_lost_to_two_writers_or_to_a_kill(self):
        with self.start() as program:
            program.script("""
                const volumes = async () => { for (let i = 1; i <= 100; i++)
                    await shell.invoke("update_config", { updates: { audio: { volume: i / 128 } } }) };
                const whys = async () => { for (let i = 1; i <= 100; i++)
                    await shell.invoke("update_config", { updates: { coaching: { explain_the_why: i % 2 == 1 } } }) };
                await Promise.all([volumes(), whys()]);""")
            for config in (program.command("get_config"), self.stored()):
                self.assertEqual((config["audio"]["volume"], config["coaching"]["explain_the_why"]), (100 / 128, False))
        for _ in range(3):
            program = self.start().start()
            program.script("""for (let i = 0; i < 200; i++)
                shell.invoke("update_config", { updates: { audio: { volume: i / 256 } } }).catch(() => {})""")
            time.sleep(random.random())
            program.stop(signal.SIGKILL)
        with self.start() as program:
            program.command("get_config")
        self.assertEqual(list(self.folder.glob("settings.toml.backup.*")), [])


if __name__ == "__main__":
    unittest.main()

import json
import pathlib
import shutil
import tempfile
import unittest

from program import BUILD, ROOT, Program, Refused, wait_until
from test_game import simulator

STEAM = ".steam/steam/steamapps"
LMU = f"{STEAM}/common/Le Mans Ultimate"
LIBRARY = "rFactor2SharedMemoryMapPlugin64.dll"
TRIPLE = '{"graphicOptions":{"useTripleScreen":true,"mirrorQualityLevel":3,"maxCarsVisible":40,"shadowQuality":1}}'


def documents(steam_id):
    return f"{STEAM}/compatdata/{steam_id}/pfx/drive_c/users/steamuser/Documents"


MENU = f"{documents(805550)}/Assetto Corsa Competizione/Config/menuSettings.json"


class Graphics(unittest.TestCase):
    def setUp(self):
        self.home = pathlib.Path(tempfile.mkdtemp())

    def write(self, file, text, encoding="utf-8"):
        path = self.home / file
        path.parent.mkdir(parents=True, exist_ok=True)
        path.write_text(text, encoding)
        return path

    def program(self, adapters, **options):
        return Program(HOME=str(self.home), VK_ICD_FILENAMES=str(BUILD / "stand-in-vulkan.json"),
                       STAND_IN_ADAPTERS=adapters, **options)

    def assert_has(self, answer, **fields):
        self.assertEqual({name: answer[name] for name in fields}, fields)

    def test_advice_follows_the_game_s_file_and_the_card(self):
        with self.program("2 12282 NVIDIA GeForce RTX 4070") as program:
            program.wait_for_log("Hardware detected: GPU=NVIDIA GeForce RTX 4070 (Nvidia), VRAM=12282MB")  # unasked
            both = ('{"graphicOptions":{%s"shadowQuality":3,"bloomLevel":0.8,"useFullscreen":1},'
                    '"customGraphicOptions":{"shadowQuality":0,"dLSSEnable":"1"}}')
            menu = self.write(MENU, both % "", "utf-16-le")
            self.assert_has(program.command("get_graphics_settings"), shadows="Low", bloom_level=0.8, resolution_x=1920,
                            fullscreen_mode="Fullscreen", upscaler="DlssBalanced", source_file=str(menu))
            self.write(MENU, both % '"gfxPreset":3,', "utf-16-le")
            self.assert_has(program.command("get_graphics_settings_from_path", path=str(menu)), shadows="Epic")
            self.write(MENU, both % '"resolution":{"x":2560.0},', "utf-16-le")
            with self.assertRaisesRegex(Refused, '^"Parse error: '):
                program.command("get_graphics_settings", game="ACC")

            self.write(MENU, TRIPLE)
            self.assertEqual([(each["setting_name"], each["current_value"], each["recommended_value"], each["estimated_fps_gain"])
                              for each in program.command("get_performance_recommendations")],
                             [("dLSSEnable", "Disabled", "DLSS Balanced", 25), ("mirrorQualityLevel", "Epic", "Medium", 15),
                              ("maxCarsVisible", "40", "16", 10)])
            self.assertEqual([issue["id"] for issue in program.command("get_performance_issues")],
                             ["no-upscaler-triple", "high-mirrors-triple"])

    def test_the_card_is_taken_and_a_reset_tells_the_status_again(self):
        adapters = "1 8000 AMD Radeon Graphics (RADV RENOIR)\n2 16368 AMD Radeon RX 7800 XT (RADV NAVI32)"
        with self.program(adapters) as program, simulator("acc", "--cars", "2", named="AC2-Win64-Shipping.exe") as game:
            try:
                self.assert_has(program.command("get_hardware_info"), gpu_name="AMD Radeon RX 7800 XT (RADV NAVI32)",
                                gpu_vram_mb=16368, gpu_vendor="Amd", tier="High")
                self.assertTrue(program.command("check_system_requirements")["has_vulkan"])

                def frames():
                    return program.command("get_performance_snapshot")["total_packets"]
                wait_until(lambda: frames() > 30, 60, "frames")
                program.script("window.told = [];"
                               "await shell.events.listen('performance-status-changed', (news) => told.push(news))")
                program.command("reset_performance_monitor")
                # Only the first frame of a count has no rate yet
                wait_until(lambda: program.script("return told.some((news) => news.telemetry_rate_hz === 0)"),
                           what="the status")
            finally:
                game.kill()

    def test_a_graphics_driver_that_aborts_or_hangs_does_not_take_the_program_with_it(self):
        for fault in ("abort", "hang"):
            with self.subTest(fault), self.program(fault) as program:
                self.assert_has(program.command("get_hardware_info"), gpu_name="Unknown GPU (WMI failed)", gpu_vram_mb=0,
                                gpu_vendor="Unknown", tier="Low")

    @unittest.skipIf(BUILD.name == "release", "a release knows the true plug-in alone")
    def test_the_plug_in_gets_into_le_mans_ultimate(self):
        self.write(f"{LMU}/Le Mans Ultimate.exe", "")
        registry = self.write(f"{LMU}/UserData/player/CustomPluginVariables.JSON", "{")
        stand_in = (ROOT / "tests/simulator/lmu_plugin.txt").read_text()
        (self.home / "program").mkdir()
        with self.program("", binary=shutil.copy(BUILD / "corvex_lumora", self.home / "program")) as program:
            program.click("a[href='/settings/simulators']")
            program.wait_for_page(f"Get {LIBRARY} (the rFactor 2 shared memory plug-in), put it into {self.home / LMU}/Plugins")
            installed = self.write(f"{LMU}/Plugins/{LIBRARY}", "the driver's own")
            program.click("main button.main")
            program.wait_for_page("The plug-in is installed and enabled.")
            self.assertEqual([file.read_text() for file in registry.parent.glob("*.JSON.backup.*")], ["{"])

            registry.write_text('{"Other.dll":{" Enabled":0}}')
            shipped = self.write(f"program/resources/plugins/{LIBRARY}", stand_in.replace("S", "s", 1))
            refused = program.command("install_lmu_plugin")
            self.assert_has(refused, success=False, dll_copied=False, config_updated=True)
            self.assertRegex(refused["message"], r"^DLL copy failed: Bundled plugin DLL checksum mismatch\. ")
            self.assertEqual(installed.read_text(), "the driver's own")

            shipped.write_text(stand_in)
            self.assert_has(program.command("install_lmu_plugin"), success=True, dll_copied=True)
            self.assertEqual(installed.read_text(), stand_in)
            self.assertEqual(json.loads(registry.read_text())["Other.dll"], {" Enabled": 0})
            self.assert_has(program.command("check_lmu_plugin_status"), dll_installed=True, config_valid=True, dll_shipped=True)


if __name__ == "__main__":
    unittest.main()

"""The installer, under Wine. Its old version is the same program, called 1.6.0."""
import os
import pathlib
import subprocess
import unittest
from tempfile import TemporaryDirectory

from program import BUILD

ROOT = pathlib.Path(__file__).resolve().parents[2]
DRIVE = pathlib.Path(os.environ["HOME"]) / ".wine/drive_c"
INSTALLED = DRIVE / "Program Files/Corvex Lumora"


def wine(*command):
    return subprocess.run([ROOT / "tools/under_wine", *command], stdout=subprocess.PIPE, text=True, errors="replace")


def registry(key):
    return wine("reg.exe", "query", key, "/s").stdout


class Installer(unittest.TestCase):
    def make(self, version):
        folder = self.enterContext(TemporaryDirectory())
        made = subprocess.run([ROOT / "tools/windows_installer/make", BUILD, folder, version], check=True,
                              stdout=subprocess.PIPE, text=True)
        return made.stdout.strip()

    def test_it_installs_upgrades_and_leaves_nothing_but_the_drivers_data(self):
        old, new = self.make("1.6.0"), self.make("1.7.0")
        self.assertEqual(wine("msiexec.exe", "/i", old, "/qn").returncode, 0)
        (INSTALLED / "corvex_lumora.exe").write_text("of the old version")
        data = DRIVE / "users/driver.txt"
        data.write_text("laps")

        self.assertEqual(wine("msiexec.exe", "/i", new, "/qn").returncode, 0)
        uninstall = r"HKLM\Software\Microsoft\Windows\CurrentVersion\Uninstall"
        self.assertEqual((registry(uninstall).count("Corvex Lumora"), registry(uninstall).count("1.7.0")), (1, 1))
        self.assertEqual((INSTALLED / "corvex_lumora.exe").read_bytes()[:2], b"MZ")
        licenses = (INSTALLED / "LICENSES.txt").read_text(errors="replace")
        self.assertEqual([name for name in ("libonig-dev", "uplot", "onnxruntime", "webview2") if name not in licenses], [])
        self.assertIn(r'corvex_lumora.exe" "%1"', registry(r"HKCR\corvex"))
        self.assertEqual(sorted(file.stem for file in DRIVE.rglob("*.lnk")), ["Corvex Castora", "Corvex Lumora"])
        self.assertEqual(wine(INSTALLED / "corvex_lumora.exe", "--list-graphics-adapters").returncode, 0)
        libraries = {file.name for file in INSTALLED.glob("*.dll")}
        self.assertLessEqual({"WebView2Loader.dll", "onnxruntime.dll", "corvex_llama.dll", "msvcp140.dll"}, libraries)

        self.assertEqual(wine("msiexec.exe", "/x", new, "/qn").returncode, 0)
        self.assertFalse(INSTALLED.exists())
        self.assertEqual(list(DRIVE.rglob("*.lnk")), [])
        self.assertNotIn("corvex_lumora", registry(r"HKCR\corvex"))
        self.assertEqual(data.read_text(), "laps")


if __name__ == "__main__":
    unittest.main()

"""The installer, under Wine. Its old version is the same program, called 1.6.0."""
import functools
import http.server
import os
import pathlib
import subprocess
import threading
import unittest
from tempfile import TemporaryDirectory

from program import BUILD, Program, Refused

ROOT = pathlib.Path(__file__).resolve().parents[2]
DRIVE = pathlib.Path(os.environ["HOME"]) / ".wine/drive_c"
INSTALLED = DRIVE / "Program Files/Corvex Lumora"


def wine(*command):
    return subprocess.run([ROOT / "tools/under_wine", *command], stdout=subprocess.PIPE, text=True, errors="replace")


def registry(key):
    return wine("reg.exe", "query", key, "/s").stdout


class Quiet(http.server.SimpleHTTPRequestHandler):
    def log_message(self, *_):
        pass


class Maker:
    """Publishes updates, as tools/make_update makes them."""

    def __init__(self, folder):
        self.folder = pathlib.Path(folder)
        self.key = self.folder / "key.pem"
        subprocess.run(["openssl", "genpkey", "-algorithm", "ed25519", "-out", self.key], check=True)
        shown = subprocess.run(["openssl", "pkey", "-in", self.key, "-pubout"], check=True, stdout=subprocess.PIPE, text=True)
        self.public_key = shown.stdout.splitlines()[1]
        self.server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), functools.partial(Quiet, directory=folder))
        self.address = f"http://127.0.0.1:{self.server.server_port}"
        threading.Thread(target=self.server.serve_forever, daemon=True).start()

    def publish(self, version, installer, key=None):
        with (self.folder / "latest.json").open("w") as manifest:
            subprocess.run([ROOT / "tools/announce_update", key or self.key, self.address, version, "Quicker.",
                            f"windows={installer}"], check=True, stdout=manifest)


class Installer(unittest.TestCase):
    def make(self, version, program="corvex_lumora", folder=None):
        build = pathlib.Path(self.enterContext(TemporaryDirectory()))
        for file in BUILD.iterdir():
            if file.suffix in (".dll", ".txt", ".ico") or file.name == "resources":
                (build / file.name).symlink_to(file)
        (build / "corvex_lumora.exe").symlink_to(BUILD / f"{program}.exe")
        made = subprocess.run([ROOT / "tools/windows_installer/make", build, folder or self.enterContext(TemporaryDirectory()),
                               version], check=True, stdout=subprocess.PIPE, text=True)
        return pathlib.Path(made.stdout.strip())

    def install(self, installer, *more):
        self.assertEqual(wine("msiexec.exe", "/i", installer, "/qn", *more).returncode, 0)

    def accept_update(self, program):
        """A page looks for one only 20 s after it has come, which may be before the test has published it."""
        program.ask("POST", "/refresh", {})
        program.click("button", "Install and restart")
        program.follow_restart()

    def test_it_installs_upgrades_and_leaves_nothing_but_the_drivers_data(self):
        old, new = self.make("1.6.0"), self.make("1.7.0")
        self.install(old, r"INSTALLDIR=C:\Racing")
        (DRIVE / "Racing/corvex_lumora.exe").write_text("of the old version")
        data = DRIVE / "users/driver.txt"
        data.write_text("laps")

        self.install(new, r"INSTALLDIR=C:\Program Files\Corvex Lumora")
        self.assertFalse((DRIVE / "Racing").exists())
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

        self.assertNotEqual(wine("msiexec.exe", "/i", old, "/qn").returncode, 0)
        self.assertIn("1.7.0", registry(uninstall))

        # As the next version would remove it. With a shortcut, Windows also takes its pin off the taskbar.
        self.assertEqual(wine("msiexec.exe", "/x", new, "/qn", "UPGRADINGPRODUCTCODE=next").returncode, 0)
        self.assertEqual(len(list(DRIVE.rglob("*.lnk"))), 2)
        self.install(new)

        self.assertEqual(wine("msiexec.exe", "/x", new, "/qn").returncode, 0)
        self.assertFalse(INSTALLED.exists())
        self.assertEqual(list(DRIVE.rglob("*.lnk")), [])
        self.assertNotIn("corvex_lumora", registry(r"HKCR\corvex"))
        self.assertEqual(data.read_text(), "laps")

    def test_an_offered_update_replaces_the_program_and_one_that_fails_leaves_it(self):
        published = self.enterContext(TemporaryDirectory())
        maker, stranger = Maker(published), Maker(self.enterContext(TemporaryDirectory()))
        newer = self.make("1.8.0", folder=published)
        self.addCleanup(wine, "msiexec.exe", "/x", newer, "/qn")
        self.install(self.make("1.7.0", "updating-program"), r"INSTALLDIR=C:\Games & more\100% racing")
        installed = DRIVE / "Games & more/100% racing/corvex_lumora.exe"
        old = installed.read_bytes()

        program = Program(UPDATE_MANIFEST=f"{maker.address}/latest.json", UPDATE_KEY=maker.public_key)
        program.run[-1] = installed
        update = "await shell.updater.check(); await shell.updater.download(); return await shell.updater.install()"

        with program:
            program.command("update_config", updates={"audio": {"volume": 0.25}})
            maker.publish("1.8.0", newer, stranger.key)
            with self.assertRaisesRegex(Refused, "not signed by the maker"):
                program.script(update)

            damaged = pathlib.Path(published) / "damaged.msi"
            damaged.write_text("no installer")
            maker.publish("1.8.0", damaged)
            self.accept_update(program)
            self.assertEqual(installed.read_bytes(), old)
            self.assertEqual(program.script("return (await shell.updater.check()).failure"), "Function failed.")

            maker.publish("1.8.0", newer)
            self.accept_update(program)
            self.assertNotEqual(installed.read_bytes(), old)
            self.assertIsNone(program.script("return await shell.updater.check()"))
            self.assertEqual(list(DRIVE.rglob("Corvex Lumora update/*")), [])
            self.assertEqual(program.command("get_config")["audio"]["volume"], 0.25)


if __name__ == "__main__":
    unittest.main()

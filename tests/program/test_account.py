import io
import os
import signal
import subprocess
import tempfile
import time
import unittest
import zipfile

from program import DATA, Program, Refused, wait_until
from service import Service

KEYS = {"key1": "cxl-abcdef", "key2": "val-234567"}
VERIFY, UPLOAD = "/cxl/verify", "/cxl/support/upload"
TAB, ENTER = "\ue004", "\ue007"


class Keyring:
    """A desktop's, on a bus of its own."""

    def __init__(self, test):
        bus = self.start(test, "dbus-daemon", "--session", "--nofork", "--print-address")
        self.bus = {"DBUS_SESSION_BUS_ADDRESS": bus.stdout.readline().strip()}
        self.daemon = self.start(test, "gnome-keyring-daemon", "--foreground", "--unlock", "--components=secrets",
                                 XDG_DATA_HOME=tempfile.mkdtemp(), **self.bus)
        self.daemon.stdin.write("x")
        self.daemon.stdin.close()
        wait_until(lambda: "true" in self.ask("org.freedesktop.DBus", "/", "org.freedesktop.DBus.NameHasOwner",
                                              "string:org.freedesktop.secrets"), what="the keyring")

    @staticmethod
    def start(test, *command, **environment):
        process = test.enterContext(subprocess.Popen(command, env=os.environ | environment, text=True,
                                                     stdin=subprocess.PIPE, stdout=subprocess.PIPE,
                                                     stderr=subprocess.DEVNULL))
        test.addCleanup(process.kill)
        return process

    def ask(self, who, *question):
        return subprocess.run(["dbus-send", "--session", "--print-reply", f"--dest={who}", *question],
                              env=os.environ | self.bus, capture_output=True, text=True, check=True).stdout

    def entries(self):
        return self.ask("org.freedesktop.secrets", "/org/freedesktop/secrets", "org.freedesktop.Secret.Service.SearchItems",
                        "dict:string:string:service,Corvex Durevarudu account").count("object path")


class Account(unittest.TestCase):
    def setUp(self):
        self.service = self.enterContext(Service())
        self.data = tempfile.mkdtemp()
        self.folder = Program(data=self.data).data / DATA / "Corvex Lumora/data"

    def program(self, **environment):
        return Program(data=self.data, CORVEX_SERVICE=self.service.address, **environment)

    def link(self, program, **keys):
        """Its error."""
        return program.command("verify_cxm_keys", **(KEYS | keys))["error"]

    def tearDown(self):
        texts = {file: file.read_bytes() for file in [*self.folder.glob("logs/*.log"), *self.folder.glob("*.toml")]}
        for upload in self.service.got(UPLOAD)[-1:]:
            bundle = zipfile.ZipFile(io.BytesIO(upload.parts[-1].content))
            texts |= {name: bundle.read(name) for name in bundle.namelist()}
        self.assertTrue(texts)
        for name, text in texts.items():
            self.assertNotRegex(text.lower(), b"abcdef|val-234567|me@home", name)

    def test_a_link_lasts_without_a_keyring_and_no_refusal_changes_it(self):
        file = self.folder / "cxm_account.enc"
        with self.program() as program, Service() as elsewhere:
            self.assertEqual(self.link(program, key1="CXL-ABCDE1"), "Invalid Key 1 format. Expected CXL-XXXXXX")
            self.assertEqual(self.link(program, key2="VAL-ABCDEFG"), "Invalid Validation Key format. Expected VAL-XXXXXX")
            self.assertIsNone(self.link(program))
            self.assertEqual([each.text for each in self.service.got(VERIFY)], ['{"key_1":"CXL-ABCDEF","key_2":"VAL-234567"}'])
            first = file.read_bytes()
            self.assertEqual((len(first), file.stat().st_mode & 0o777), (94, 0o600))
            self.assertIsNone(self.link(program))
            self.assertNotEqual(file.read_bytes(), first)

            for answer, error in [
                ({"status": 401}, "Server error: 401 Unauthorized"),
                ({"status": 401, "cut_off": True}, "Server error: 401 Unauthorized"),
                ({"status": 405}, "Server error. Please try again later."),
                ({"text": "<html>"}, "Invalid response from server"),
                ({"text": '{"success":true}'}, "Invalid response: missing data"),
                ({"status": 307, "redirect": elsewhere.address + VERIFY}, "Server error: 307 Temporary Redirect"),
                ({"cut_off": True}, "Invalid response from server"),
                ({"endless": True}, "Invalid response from server"),
                ({"closed": True}, "Network error: "),
            ]:
                self.service.next(VERIFY, **answer)
                self.assertIn(error, self.link(program, key1="CXL-ZZZZZZ"), answer)
                self.assertEqual(program.command("get_cxm_account")["key_1"], "CXL-ABCDEF")
            self.assertEqual(elsewhere.requests, [])
        with self.program() as program:
            self.assertTrue(program.command("is_cxm_linked"))
            self.assertEqual(program.command("get_driver_info")["elo"], 1523.5)
            asked = "\n".join(each.text for each in self.service.got("/cxl/driverinfo"))
            self.assertRegex(asked, r'(?m)^{"key_1":"CXL-ABCDEF","key_2":"VAL-234567","app_version":"\d')

    def test_the_keyring_brings_the_file_back_but_not_what_was_unlinked(self):
        keyring = Keyring(self)
        with self.program(**keyring.bus) as program:
            self.assertIsNone(self.link(program))
        self.assertEqual(keyring.entries(), 3)
        (self.folder / "cxm_account.enc").unlink()
        with self.program(**keyring.bus) as program:
            self.assertTrue(program.command("is_cxm_linked"))
            self.assertTrue((self.folder / "cxm_account.enc").exists())
            program.command("clear_cxm_account")
            self.assertEqual(keyring.entries(), 0)

            keyring.daemon.send_signal(signal.SIGSTOP)
            self.assertIsNone(self.link(program))
            program.wait_for_log("Keyring save timed out after 5s")
            program.command("clear_cxm_account")
            keyring.daemon.send_signal(signal.SIGCONT)
            wait_until(lambda: keyring.entries() == 3, what="the late write")
        with self.program(**keyring.bus) as program:
            self.assertFalse(program.command("is_cxm_linked"))
            self.assertEqual(keyring.entries(), 0)

    def test_a_report_goes_without_keys_that_were_rejected(self):
        def report(**more):
            return program.command("upload_log_bundle", appName="Lumora", appVersion="1", os="", bugTitle="Größe", **more)

        def names(upload):
            return " ".join(part.name for part in upload.parts)

        with self.program() as program:
            logs = self.folder / "logs"
            running = {file.name for file in logs.glob("*.log")}
            large = os.urandom(1 << 21)
            for name, hours in {"47.log": 47, "49.log": 49, "tomorrow.log": -24, "A.LOG": 0, "notes.txt": 0}.items():
                (logs / name).write_bytes(large)
                os.utime(logs / name, (time.time() - hours * 3600,) * 2)
            self.link(program)
            self.service.next(UPLOAD, status=401, text="<p>CXL-ABCDEF\nVAL-234567 of me@home.example is unknown")
            self.assertEqual(report(email=" me@home.example")["ticketId"], "T-1")
            program.wait_for_log("body: <p>********** ********** of *************** is unknown")
            self.assertEqual(report(email="me@home.example")["ticketId"], "T-2")
            with self.assertRaises(Refused) as refusal:
                report()
            self.assertEqual(refusal.exception.error, {"code": "keys_rejected"})

        first, second, third = self.service.got(UPLOAD)
        self.assertEqual(names(first), "appName appVersion key_1 key_2 email os bugTitle logBundle")
        self.assertEqual({names(second), names(third)}, {"appName appVersion email os bugTitle logBundle"})
        self.assertEqual([part.content.decode() for part in second.parts[:-1]], ["Lumora", "1", "me@home.example", "", "Größe"])
        self.assertNotIn("Expect", first.headers)
        self.assertEqual(first.parts[-1], second.parts[-1])
        self.assertEqual(first.parts[-1][2:], ("logs.zip", "application/zip"))
        bundle = zipfile.ZipFile(io.BytesIO(third.parts[-1].content))
        self.assertEqual(set(bundle.namelist()), running | {"47.log", "tomorrow.log", "settings.toml"})
        self.assertTrue(bundle.read("47.log") == large)
        self.assertTrue(any(b"Non-JSON response" in bundle.read(name) for name in running))

    def open_page(self, program):
        wait_until(lambda: program.script("""const link = document.querySelector("a[href='/settings/account']");
                                             link?.click(); return link !== null"""), what="the page")

    def shows(self, program, *texts):
        page = "return document.querySelector('main').innerText"
        wait_until(lambda: all(text in program.script(page) for text in texts), what=f"the page with {texts}")

    def test_the_page_by_keyboard(self):
        def keys(selector, typed):
            program.script("document.querySelector(arguments[0]).focus()", selector)
            strokes = [{"type": way, "value": key} for key in typed for way in ("keyDown", "keyUp")]
            program.ask("POST", "/actions", {"actions": [{"type": "key", "id": "keyboard", "actions": strokes}]})

        self.service.tickets.append({"ticketId": "T-1", "status": "closed", "reply": "<b>Mended</b>"})
        with self.program() as program:
            self.open_page(program)
            self.shows(program, "Link account")
            keys("main input", f" cxl-abcdef{TAB}val-23456{ENTER}")
            self.shows(program, "Invalid Validation Key format")
            keys("main label + label input", f"7 {ENTER}")
            self.shows(program, "Ann Apex", "1,524", "<b>Mended</b>")
            keys("main input", f"no voice{TAB}since monza{TAB}{TAB}{ENTER}")
            self.shows(program, "Your report is ticket T-2", "no voice", "open · Mar 14, 2026")
            keys("main button", ENTER)
            self.shows(program, "Remove both keys")
            keys("main button", TAB + ENTER)
            self.shows(program, "Link account")
            self.assertFalse(program.command("is_cxm_linked"))

    def test_without_a_service_nothing_is_offered(self):
        with Program(data=self.data) as program:
            self.open_page(program)
            self.shows(program, "This build has no account service", "Version 1.", str(self.folder / "logs"))
            self.assertEqual(program.script("return document.querySelectorAll('main :is(input, button)').length"), 0)
            self.assertEqual(program.command("get_cxm_profile_url"), "")
            self.assertEqual(self.link(program), "Network error: no service configured")


if __name__ == "__main__":
    unittest.main()

import os
import pathlib
import shutil
import subprocess
import tempfile
import unittest

from program import ROOT, Program, Refused


class AccHook(unittest.TestCase):
    def setUp(self):
        self.home = pathlib.Path(tempfile.mkdtemp())

    def write(self, file, text):
        path = self.home / file
        path.parent.mkdir(parents=True, exist_ok=True)
        path.write_text(text)
        return path

    def test_it_is_installed_at_the_start_and_gives_the_user_s_own_library_back(self):
        library, folder = self.home / "games", "Assetto Corsa Competizione"
        self.write(".steam/steam/steamapps/libraryfolders.vdf", f'"libraryfolders" {{ "1" {{ "path" "{library}" }} }}')
        self.write("games/steamapps/appmanifest_805550.acf", f'"AppState" {{ "installdir" "{folder}" }}')
        installed = self.write(f"games/steamapps/common/{folder}/AC2/Binaries/Win64/hid.dll", "the user's own")
        shipped = self.write("program/resources/acc/hid.dll", "hook 1")
        program = shutil.copy(ROOT / "build/address/corvex_lumora", self.home / "program")

        with Program(binary=program, HOME=str(self.home)) as program:
            program.wait_for_log("[ACC_HOOK] Auto-reinstalled hook on startup")
            self.assertEqual(installed.read_text(), "hook 1")
            shipped.write_text("hook 2")
            self.assertEqual(program.command("get_acc_hook_status"), "outdated")
            self.assertEqual(program.command("install_acc_hook"), str(installed))

            game = subprocess.Popen(["ACC.exe", "60"], executable="/bin/sleep")
            self.assertTrue(program.command("is_acc_running"))
            with self.assertRaisesRegex(Refused, "ACC is currently running"):
                program.command("uninstall_acc_hook")
            game.kill()
            game.wait()
            self.assertEqual(installed.read_text(), "hook 2")
            program.command("uninstall_acc_hook")
            self.assertEqual(installed.read_text(), "the user's own")

    def test_a_library_in_the_current_folder_never_gets_into_the_game(self):
        self.write("resources/acc/hid.dll", "planted")
        self.addCleanup(os.chdir, os.getcwd())
        os.chdir(self.home)
        with Program() as program:
            program.wait_for_log("[ACC_HOOK] Auto-install skipped: no bundled DLL resolvable")
            self.assertEqual(program.command("get_acc_hook_status"), "acc_not_found")


if __name__ == "__main__":
    unittest.main()

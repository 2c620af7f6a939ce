import os
import pathlib
import tempfile
import unittest

from program import Program


class AccHook(unittest.TestCase):
    def test_a_library_in_the_current_folder_never_gets_into_the_game(self):
        planted = pathlib.Path(tempfile.mkdtemp())
        (planted / "resources/acc").mkdir(parents=True)
        (planted / "resources/acc/hid.dll").write_text("planted")
        self.addCleanup(os.chdir, os.getcwd())
        os.chdir(planted)
        with Program() as program:
            program.wait_for_log("[ACC_HOOK] Auto-install skipped: no bundled DLL resolvable")
            self.assertEqual(program.command("get_acc_hook_status"), "acc_not_found")


if __name__ == "__main__":
    unittest.main()

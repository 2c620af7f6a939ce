import unittest

from program import Program, Refused


class Window(unittest.TestCase):
    def test_the_page_talks_to_the_program(self):
        with Program() as program:
            self.assertEqual(program.script("return await shell.app.version()"), "1.7.0")
            with self.assertRaises(Refused):
                program.command("no_such_command")


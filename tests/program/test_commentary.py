"""The booth calls a race in the real program, with stand-ins for the game, the voice, the language model and the service."""
import json
import re
import time
import unittest

from program import wait_until
from studio import Studio
from test_models import WRITER, install_language_model
from test_voice import Speaking

COMMENTARY = "/api/commentary/"


@unittest.skipUnless(WRITER.exists(), "the commentary runs only with a language model")
class Booth(Studio):
    def start_program(self, data=None, edition="broadcast"):
        self.program = self.enterContext(Speaking(VITE_APP_MODE=edition, CORVEX_SERVICE=self.service.address))
        install_language_model(self.program)

    def status(self):
        return self.program.command("get_commentary_status")

    def go_live(self):
        self.program.command("commentary_go_live")
        wait_until(lambda: self.status()["status"] == "waiting", 120, "the loaded model")

    def transcript(self):
        return self.answer(COMMENTARY + "transcript")["lines"]

    def calls(self):
        """All that was written or spoken since the start: what kind of call, and its words."""
        found = re.findall(r'\[COMMENTARY\] (?:transcript \+=|spoke) \((\w+)[^)]*\) (".*")', self.program.log())
        return [(kind, json.loads(words)) for kind, words in found]

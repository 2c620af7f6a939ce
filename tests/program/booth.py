"""A broadcaster's program with a commentary booth: the stand-in voice spells, the stand-in language model repeats."""
from program import wait_until
from studio import FIRST_CAR, Studio
from test_models import hurrying, install_language_model
from test_voice import Speaking


class Booth(Studio):
    def start_program(self, data=None, edition="broadcast"):
        self.program = self.enterContext(Speaking(VITE_APP_MODE=edition, CORVEX_SERVICE=self.service.address))
        self.program.command("update_config", updates={"ai_coach": {"force_cpu_mode": True}})
        install_language_model(self.program)
        self.enterContext(hurrying(self.program))  # or the booth waits for the model while the race goes by

    def status(self):
        return self.program.command("get_commentary_status")

    def go_live(self, **booth):
        if booth:
            self.program.command("commentary_set_booth", **booth)
        self.program.command("commentary_go_live")
        self.wait_for_silence(120)

    def wait_for_silence(self, seconds=60):
        wait_until(lambda: self.status()["status"] == "waiting", seconds, "the booth to have nothing to do")

    def transcript(self):
        return self.answer("/api/commentary/transcript")["lines"]

    def start_race(self, *arguments, field=20, **options):
        """From its formation lap on, however long the program took to find the game. Answers its cars, too."""
        game = self.start_game("--kind", "practice", "--cars", field, *arguments, **options)
        self.join("viewer")
        cars = self.wait_for_cars("viewer", field)
        game.tell("new-session race")
        return game, {car["id"] - FIRST_CAR: car for car in cars}

import { type Answer, program } from "../bridge/program";
import { settings } from "./settings.svelte";

// The AI coach's language model. Loading and answering take long, and go on while other pages are open.
class LanguageModel {
  status = $state.raw<Answer<"get_ai_coach_status">>();
  refusal = $state.raw<unknown>();
  answer = $state<string>();
  #working = $state(0);

  get busy() {
    return this.#working > 0 || this.status?.busy === true;
  }

  look = async () => void (this.status = await program.get_ai_coach_status());
  load = () => this.#work(() => program.load_ai_model());
  unload = () => this.#work(() => program.unload_ai_model());

  ask = (question: string) =>
    this.#work(async () => {
      this.answer = undefined;
      this.answer = await program.test_ai_coach_command({ command: { kind: "FreeForm", value: question } });
    });

  // The model of before is unloaded, so that the next question gets the one that was chosen.
  chooseSize = (modelSize: string) =>
    this.#work(async () => {
      const outcome = await program.set_ai_coach_model_size({ modelSize });
      const { model_size, model_path } = await program.get_ai_coach_status();
      settings.know({ ai_coach: { model_size, model_path } });
      if (outcome === "reload_required") await program.unload_ai_model();
    });

  // Who has fetched only one size wants that one.
  async downloaded(modelSize: string) {
    const chosen = await program.get_llm_model_info({ tier: settings.config.ai_coach.model_size });
    if (!chosen.installed) await this.chooseSize(modelSize);
  }

  async #work(work: () => Promise<unknown>) {
    this.refusal = undefined;
    ++this.#working;
    try {
      await work();
    } catch (reason) {
      this.refusal = reason;
    }
    await this.look().finally(() => --this.#working);
  }
}
export const languageModel = new LanguageModel();

import { type Answer, type Events, listen, program } from "../bridge/program";
import { languageModel } from "./languageModel.svelte";
import { voice } from "./voice.svelte";

export type Model = "voice" | "speech" | "1B" | "3B";
type Info = Answer<"get_voice_model_info">;

interface Commands {
  info(): Promise<Info>;
  check?(): Promise<boolean>; // reads every file
  download(): Promise<unknown>;
}
const language = (tier: string): Commands => ({
  info: () => program.get_llm_model_info({ tier }),
  download: () => program.download_llm_model({ tier }).then(() => languageModel.downloaded(tier)),
});
const commands: Record<Model, Commands> = {
  voice: {
    info: () => program.get_voice_model_info(),
    check: () => program.check_piper_models_exist(),
    download: () => program.download_piper_models().then(() => voice.reload()),
  },
  speech: {
    info: () => program.get_whisper_model_info(),
    check: () => program.check_whisper_model_exists(),
    download: () => program.download_whisper_model(),
  },
  "1B": language("1B"),
  "3B": language("3B"),
};

// The models and the one download that may run. It goes on while the driver looks at other pages.
class Downloads {
  info = $state<{ [Name in Model]?: Info }>({});
  intact = $state<{ [Name in Model]?: boolean }>({}); // of those that were checked in this run
  refusal = $state<{ [Name in Model]?: unknown }>({});
  running = $state<Model>();
  progress = $state.raw<Events["download-progress"]>();
  #isCancelled = false;

  isReady = (model: Model) => this.info[model]?.installed === true && this.intact[model] !== false;

  async look(model: Model) {
    try {
      const { installed } = (this.info[model] = await commands[model].info());
      if (installed && this.running !== model) this.intact[model] ??= await commands[model].check?.();
    } catch (reason) {
      this.refusal[model] = reason;
    }
  }

  async start(model: Model) {
    this.running = model;
    this.progress = this.refusal[model] = undefined;
    this.#isCancelled = false;
    const stop = await listen("download-progress", (progress) => (this.progress = progress));
    try {
      await commands[model].download();
      this.intact[model] = true;
      await this.look(model);
    } catch (reason) {
      if (!this.#isCancelled) this.refusal[model] = reason;
    }
    stop();
    this.running = undefined;
  }

  // `start` ends as soon as the program has let go.
  async cancel() {
    this.#isCancelled = true;
    await program.cancel_model_download();
  }
}
export const downloads = new Downloads();

import { program } from "../bridge/program";
import { settings } from "./settings.svelte";
import { text } from "./texts.svelte";
import { whenEngineIsFree } from "./voice.svelte";

// A voice says a line to show itself, one at a time.
class VoiceSample {
  playing = $state.raw<{ id: string }>(); // or being made
  refusal = $state<unknown>();

  async play(id: string, name: string) {
    const mine = (this.playing = { id });
    this.refusal = undefined;
    const lang = settings.config.audio.voice_language;
    const seconds = await whenEngineIsFree(
      () => program.test_voice_preview({ voiceId: id, text: text("voice.sample", { name }), lang }),
      () => this.playing === mine,
    ).catch(this.#refuse);
    if (seconds && !this.playing) await this.stop(); // it was stopped while it was being made
    setTimeout(() => this.playing === mine && (this.playing = undefined), (seconds ?? 0) * 1000);
  }

  async stop() {
    this.playing = undefined;
    await program.stop_voice_preview().catch(this.#refuse);
  }

  #refuse = (why: unknown) => void (this.refusal = why);
}
export const voiceSample = new VoiceSample();

import { type Answer, program } from "../bridge/program";
import { every } from "./every";

// The engine is busy for a moment whenever the coach makes a line.
export async function whenEngineIsFree<T>(ask: () => Promise<T>, wanted = () => true): Promise<T | undefined> {
  const giveUp = Date.now() + 10_000;
  while (wanted()) {
    try {
      return await ask();
    } catch (refusal) {
      if (refusal !== "Failed to lock TTS engine" || Date.now() >= giveUp) throw refusal;
    }
    await new Promise((again) => setTimeout(again, 250));
  }
}

class Voice {
  status = $state.raw<Answer<"get_voice_status">>();

  look = async () => void (this.status = await program.get_voice_status().catch(() => undefined));
  // For an effect of the page that shows it
  watch = (ms: number) => every(ms, this.look);

  // Why it failed is part of the status.
  async reload() {
    await program.reload_tts_engine().catch(() => {});
    await this.look();
  }
}
export const voice = new Voice();

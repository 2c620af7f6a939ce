import { program } from "../bridge/program";
import { settings } from "./settings.svelte";

// What the program is heard on. The broadcast edition keeps its own, for the commentary.
export const outputDevice = {
  get chosen() {
    const { audio, commentary } = settings.config;
    return (settings.edition === "broadcast" ? commentary.audio_device : audio.output_device) || "default";
  },

  choose(device: string) {
    const audio = { output_device: device };
    if (settings.edition !== "broadcast") {
      settings.know({ audio });
      return program.set_audio_output_device({ device });
    }
    settings.know({ audio, commentary: { audio_device: device } });
    return program.commentary_set_audio_device({ device });
  },
};

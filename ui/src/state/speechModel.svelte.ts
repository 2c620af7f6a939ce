import { type Answer, program } from "../bridge/program";

// The model that understands the driver. A press of the button and the program's start load it too.
class SpeechModel {
  status = $state.raw<Answer<"get_whisper_status">>();

  look = async () => void (this.status = await program.get_whisper_status());

  // Why it failed is part of the status.
  load = async () => {
    this.status = { loaded: false, loading: true, error: "" };
    await program.load_whisper_model({}).catch(() => {});
    await this.look();
  };
}
export const speechModel = new SpeechModel();

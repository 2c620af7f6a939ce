import { pin } from "../pin.svelte";

// Answers why the command was not sent to the game; nothing if it was.
export async function steer(command: "focus" | "set" | "hud" | "replay", request: object): Promise<string> {
  try {
    const { success, message } = await pin.post<{ success: boolean; message: string }>(`/api/camera/${command}`, request);
    return success ? "" : message;
  } catch (failure) {
    return (failure as Error).message;
  }
}

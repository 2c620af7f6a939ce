import { type Events, listen } from "../bridge/program";

const kept = 30;

// What the coach said since the session began, newest first, and how much it holds back.
class Coaching {
  lines = $state.raw<Events["coaching-tip-added"][]>([]);
  throttle = $state.raw<Events["coaching-throttle-changed"]>();

  async start() {
    await Promise.all([
      listen("coaching-tip-added", (line) => (this.lines = [line, ...this.lines].slice(0, kept))),
      listen("coaching-throttle-changed", (throttle) => (this.throttle = throttle)),
      listen("session-changed", ({ new_session }) => {
        if (new_session) this.lines = [];
      }),
    ]);
  }
}
export const coaching = new Coaching();

import { type Answer, type Events, listen, program } from "../bridge/program";

const kept = 30;

// What the coach has said since the session began, newest first, and how much it holds back.
class Coaching {
  lines = $state.raw<Answer<"get_session_coaching_tips">>([]);
  throttle = $state.raw<Events["coaching-throttle-changed"]>();
  #session?: number;

  async start() {
    await Promise.all([
      listen("coaching-throttle-changed", (throttle) => (this.throttle = throttle)),
      listen("connection-status-changed", () => (this.#session = undefined)),
      listen("session-changed", () => (this.#session = undefined)),
    ]);
  }

  // The id of the session that is being recorded: while there is one, it is the newest.
  async runningSession() {
    if (!this.#session && (await program.get_session_stats()))
      this.#session = (await program.get_sessions_with_tips({ includeWithoutTips: true }))[0]?.session_id;
    return this.#session;
  }

  // No event tells that a line was spoken, so the page that shows them looks now and then.
  async look() {
    const sessionId = await this.runningSession();
    const all = sessionId ? await program.get_session_coaching_tips({ sessionId }) : [];
    // Who has no voice, or has switched it off, reads his lines.
    const said = all.filter((line) => line.status === "played" || line.skip_reason === "voice_failed").reverse();
    this.lines = said.sort((a, b) => (b.played_time ?? 0) - (a.played_time ?? 0)).slice(0, kept);
  }
}
export const coaching = new Coaching();

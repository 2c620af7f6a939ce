import { type Answer, type Events, listen, program } from "../bridge/program";

const kept = 30;
export const untilStored = 5000; // ms after a session has begun

// What the coach has said since the session began, newest first, and how much it holds back.
class Coaching {
  lines = $state.raw<Answer<"get_session_coaching_tips">>([]);
  throttle = $state.raw<Events["coaching-throttle-changed"]>();
  #session?: number;
  #sessionBegan = 0;

  async start() {
    await Promise.all([
      listen("coaching-throttle-changed", (throttle) => (this.throttle = throttle)),
      listen("connection-status-changed", () => this.#forgetSession()),
      listen("session-changed", () => this.#forgetSession()),
    ]);
  }

  #forgetSession() {
    this.#session = undefined;
    this.#sessionBegan = performance.now();
  }

  // The id of the session that is being recorded: while there is one, it is the newest. Until the next one is stored,
  // that is the one before, and not worth remembering.
  async runningSession() {
    if (this.#session || !(await program.get_session_stats())) return this.#session;
    const newest = (await program.get_sessions_with_tips({ includeWithoutTips: true }))[0]?.session_id;
    if (performance.now() - this.#sessionBegan > untilStored) this.#session = newest;
    return newest;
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

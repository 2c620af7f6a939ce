import type { Answer, Commands, Events, Shell } from "./program";

// A program that answers from a list, for tests and pictures:
//
//     const program = play({ get_user_games: ["acc"], get_telemetry: refused("no game") });
//     program.tell("session-changed", { session_phase: 5, new_session: true });
//     expect(program.asked("update_config")).toEqual([{ updates: { coaching: { enabled: false } } }]);
export type Recording = {
  [Name in keyof Commands]?: Answer<Name> | Refused | Silent | ((given: Given<Name>) => Answer<Name> | Refused | Silent);
};
type Given<Name extends keyof Commands> = NonNullable<Parameters<Commands[Name]>[0]>;

class Refused {
  constructor(readonly reason: unknown) {}
}
class Silent {}
export const refused = (reason: unknown) => new Refused(reason);
export const silent = new Silent(); // never answers

export function play(recording: Recording) {
  const calls: { command: string; given: object }[] = [];
  const listeners = new Map<string, Set<(payload: unknown) => void>>();

  const shell: Shell = {
    opener: { reveal: async () => {} },
    async invoke(command, given = {}) {
      calls.push({ command, given });
      const recorded: unknown = recording[command as keyof Commands];
      const answer = typeof recorded === "function" ? await recorded(given) : recorded;
      if (answer instanceof Silent) return new Promise(() => {});
      if (answer instanceof Refused) throw answer.reason;
      if (answer === undefined) throw `Command ${command} not found`;
      return structuredClone(answer);
    },
    app: { name: async () => "Corvex Lumora", version: async () => "1.0.0" },
    process: { restart: async () => null },
    updater: { check: async () => null, download: async () => null, install: async () => null },
    events: {
      async listen(event, hear) {
        const listening = listeners.get(event) ?? new Set();
        listeners.set(event, listening.add(hear));
        return () => void listening.delete(hear);
      },
    },
  };
  window.shell = shell;
  return {
    tell<Name extends keyof Events>(event: Name, payload: Events[Name]) {
      listeners.get(event)?.forEach((hear) => hear(payload));
    },
    asked<Name extends keyof Commands>(command: Name) {
      return calls.filter((call) => call.command === command).map((call) => call.given as Given<Name>);
    },
  };
}

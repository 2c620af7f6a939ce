import { type Answer, listen, program } from "../bridge/program";
import type { TextKey } from "./texts.svelte";
import { whenEngineIsFree } from "./voice.svelte";

export type Config = Answer<"get_config">;

// "coaching.enabled", "coaching.levels.2.intensity": every value of the settings that has a name in the texts.
type PathIn<T> = T extends readonly unknown[] ? never
  : { [Key in keyof T & string]: T[Key] extends object ? `${Key}.${PathIn<T[Key]>}` : Key }[keyof T & string];
type Named<Key> = Key extends `setting.${infer Path}` ? (Path extends PathIn<Config> ? Path : never) : never;
export type Setting = Named<TextKey>;
export type ValueOf<Path extends string, T = Config> = Path extends `${infer Key}.${infer Rest}`
  ? ValueOf<Rest, T[Key & keyof T]>
  : T[Path & keyof T];

// What else a setting asks for, besides being written.
const afterwards: { [Path in Setting]?: () => Promise<unknown> } = {
  "ai_coach.enabled": async () => {
    if (!settings.config.ai_coach.enabled) await Promise.all([program.unload_whisper_model(), program.unload_ai_model()]);
  },
  "ai_coach.force_cpu_mode": () => program.unload_ai_model(), // it holds from the next load
  "audio.enabled": () => whenEngineIsFree(() => program.set_audio_enabled({ enabled: settings.config.audio.enabled })),
  "telemetry.acc_broadcasting_port": () => program.reload_acc_broadcasting(),
  "telemetry.acc_broadcasting_password": () => program.reload_acc_broadcasting(),
  "telemetry.f1_udp_port": () => reconnect("f1"),
  "telemetry.forza_udp_port": () => reconnect("forza"),
};
async function reconnect(game: string) {
  if (settings.config.telemetry.selected_game !== game) return;
  await program.connect_to_game({ gameId: game }).catch(() => {}); // not there yet: the program goes on trying
}

type Tree = { [key: string]: unknown };
const keys = (path: string) => path.split(".");

class Settings {
  config = $state.raw({} as Config);
  units = $derived(this.config.ui?.units); // by themselves: no chart is drawn anew for another setting
  edition = $state<Answer<"get_app_mode">>("coaching"); // as which the program was started

  async start() {
    await listen("settings-changed", () => void this.#renew());
    [this.edition, this.config] = await Promise.all([program.get_app_mode(), program.get_config()]);
  }

  // Whoever has changed them: a button on the wheel, another window, or the program, which follows the driver to his game
  async #renew() {
    this.config = await program.get_config().catch(() => this.config);
  }

  get<Path extends Setting>(path: Path): ValueOf<Path> {
    return keys(path).reduce<unknown>((tree, key) => (tree as Tree)[key], this.config) as ValueOf<Path>;
  }

  // Throws the program's reason when it refuses the value; the setting is then as it was.
  async change<Path extends Setting>(path: Path, value: ValueOf<Path>) {
    const updates = keys(path).reduceRight<unknown>((inner, key) => ({ [key]: inner }), value) as Tree;
    await program.update_config({ updates });
    this.know(updates);
    await afterwards[path]?.();
  }

  // What the program has written
  know(updates: Tree) {
    this.config = merged(this.config as unknown as Tree, updates) as unknown as Config;
  }
}
export const settings = new Settings();

function merged(tree: Tree, updates: Tree): Tree {
  const result = { ...tree };
  for (const [key, value] of Object.entries(updates)) {
    const old = result[key];
    result[key] = isTree(value) && isTree(old) ? merged(old, value) : value;
  }
  return result;
}
const isTree = (value: unknown): value is Tree => typeof value === "object" && value !== null && !Array.isArray(value);

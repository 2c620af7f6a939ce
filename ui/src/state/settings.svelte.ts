import { type Answer, listen, program } from "../bridge/program";
import type { TextKey } from "./texts.svelte";

export type Config = Answer<"get_config">;

// "coaching.enabled", "coaching.levels.2.intensity": every value of the settings that has a name in the texts.
type PathIn<T> = T extends readonly unknown[] ? never
  : { [Key in keyof T & string]: T[Key] extends object ? `${Key}.${PathIn<T[Key]>}` : Key }[keyof T & string];
type Named<Key> = Key extends `setting.${infer Path}` ? (Path extends PathIn<Config> ? Path : never) : never;
export type Setting = Named<TextKey>;
export type ValueOf<Path extends string, T = Config> = Path extends `${infer Key}.${infer Rest}`
  ? ValueOf<Rest, T[Key & keyof T]>
  : T[Path & keyof T];

// Settings that another command than update_config writes.
const doors: { [Path in Setting]?: (value: ValueOf<Path>) => Promise<unknown> } = {};

type Tree = { [key: string]: unknown };
const keys = (path: string) => path.split(".");

class Settings {
  config = $state.raw({} as Config);

  async start() {
    await listen("coaching-config-changed", (coaching) => (this.config = { ...this.config, coaching }));
    this.config = await program.get_config();
  }

  get<Path extends Setting>(path: Path): ValueOf<Path> {
    return keys(path).reduce<unknown>((tree, key) => (tree as Tree)[key], this.config) as ValueOf<Path>;
  }

  // Throws the program's reason when it refuses the value; the setting is then as it was.
  async change<Path extends Setting>(path: Path, value: ValueOf<Path>) {
    const updates = keys(path).reduceRight<unknown>((inner, key) => ({ [key]: inner }), value) as Tree;
    const door = doors[path] as ((value: ValueOf<Path>) => Promise<unknown>) | undefined;
    await (door ? door(value) : program.update_config({ updates }));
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

import english from "../../../assets/texts/pages/en-us.json";
import { program } from "../bridge/program";

export type TextKey = keyof typeof english;
type Values = Record<string, string | number>;

// What the pages say, in the language that the driver chose. A text that a language lacks stays English.
class Texts {
  language = $state("en-us");
  #texts = $state.raw<Record<string, string>>(english);

  async speak(language: string) {
    if (language === this.language) return;
    const translated = await program.get_ui_texts({ locale: language }).catch(() => ({}));
    this.#texts = { ...english, ...translated };
    this.language = language;
    document.documentElement.lang = language;
  }

  find = (key: string): string | undefined => this.#texts[key];

  // A value of 1 takes the text under the key's name with "_one" behind it, where there is one.
  say(key: string, values: Values = {}): string {
    const single = Object.values(values).includes(1) ? this.#texts[key + "_one"] : undefined;
    return (single ?? this.#texts[key] ?? key).replace(/\{(\w+)\}/g, (gap, name) => String(values[name] ?? gap));
  }
}
export const texts = new Texts();

// Each has its own name among the English texts.
export const languageKey = "setting.audio.voice_language.";
export const languages = Object.keys(english)
  .filter((key) => key.startsWith(languageKey))
  .map((key) => key.slice(languageKey.length));

export const text = (key: TextKey, values?: Values) => texts.say(key, values);

// Some commands refuse in English, and may put these words into others.
const englishRefusals = Object.entries(english).filter(([key]) => key.startsWith("refusal."));
// Some of it helps no driver, as a whole web page in place of the service's answer.
const tooTechnical: [RegExp | string, TextKey][] = [
  ["GGUF download failed", "refusal.download_failed"],
  ["Download interrupted", "refusal.download_damaged"],
  [/(Failed to parse (API )?response: |API returned HTTP \d+: *<).*/s, "refusal.unreadable_answer"],
];

// Why something did not work: commands refuse with a key of ours, with words, or with a record that holds either.
export function reason(refusal: unknown): string {
  const { message, code } = (refusal ?? {}) as { message?: unknown; code?: unknown };
  const told = texts.say(String(message ?? code ?? refusal));
  const said = tooTechnical.reduce((all, [words, key]) => all.replace(words, english[key]), told);
  return englishRefusals.reduce((all, [key, words]) => all.replace(words, () => texts.say(key)), said);
}

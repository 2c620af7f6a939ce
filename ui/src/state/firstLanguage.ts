import { settings } from "./settings.svelte";
import { languages } from "./texts.svelte";

const offered = "system-language-offered";
const main = (tag: string) => tag.split("-")[0]; // "de-AT" is "de"

// The first start speaks the system's language, and its first step shows that one as chosen. It does so once: who
// goes back to English there keeps it.
export async function beginInSystemLanguage() {
  const isUntouched = !settings.config.onboarding_completed && settings.get("audio.voice_language") === "en-us";
  if (!isUntouched || localStorage.getItem(offered)) return;
  localStorage.setItem(offered, "true");
  const spoken = navigator.languages.map((tag) => languages.find((own) => main(own) === main(tag))).find(Boolean);
  if (spoken && spoken !== "en-us") await settings.change("audio.voice_language", spoken).catch(() => {});
}

import { settings } from "./settings.svelte";
import { languages } from "./texts.svelte";

const main = (tag: string) => tag.split("-")[0]; // "de-AT" is "de"

// The first start speaks the system's language, and its first step shows that one as chosen. It does so once: who
// goes back to English there keeps it. This store outlives the settings and serves both editions, so the mark names the
// settings that it is about, by the salt that each file of them has.
export async function beginInSystemLanguage() {
  const isUntouched = !settings.config.onboarding_completed && settings.get("audio.voice_language") === "en-us";
  const offered = `system-language-offered-${settings.config.livery.id_salt}`;
  if (!isUntouched || localStorage.getItem(offered)) return;
  localStorage.setItem(offered, "true");
  const spoken = navigator.languages.map((tag) => languages.find((own) => main(own) === main(tag))).find(Boolean);
  if (spoken && spoken !== "en-us") await settings.change("audio.voice_language", spoken).catch(() => {});
}

// A page as it looks with recorded answers: `npx vite`, then /pictures/?now-driving or /pictures/?now-driving&de
import { play } from "../src/bridge/recorded";
import { pictures, recording } from "./recordings";

const translations = import.meta.glob<Record<string, string>>("../../assets/texts/pages/*.json", { import: "default" });

const [name = "", language = "en-us"] = location.search.slice(1).split("&");
const picture = pictures[name];
if (picture) {
  const answers = recording(picture);
  const config = answers.get_config as unknown as { audio: object };
  const program = play({
    ...answers,
    get_config: { ...config, audio: { ...config.audio, voice_language: language } } as never,
    get_ui_texts: await translations[`../../assets/texts/pages/${language}.json`]!(),
  });
  history.replaceState(null, "", picture.path);
  await import("../src/main");
  for (const { event, payload } of picture.told ?? []) program.tell(event as never, payload as never);
  document.documentElement.dataset.ready = "";
} else {
  for (const each of Object.keys(pictures)) {
    const link = document.createElement("a");
    link.href = `?${each}`;
    link.textContent = each;
    document.body.append(link, document.createElement("br"));
  }
}

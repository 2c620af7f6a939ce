// A page as it looks with recorded answers. `npx vite`, then /pictures/ lists them all.
import { play } from "../src/bridge/recorded";
import { pictures, recording } from "./recordings";

const translations = import.meta.glob<Record<string, string>>("../../assets/texts/pages/*.json", { import: "default" });

// The recordings are of the spring of 2026, and shall not grow old.
const age = Date.now() - Date.UTC(2026, 2, 15);
const { now } = Date;
Date.now = () => now() - age;

const [name = "", language = "en-us"] = location.search.slice(1).split("&");
const picture = pictures[name];
const texts = () => translations[`../../assets/texts/pages/${language}.json`]!();
if (name.startsWith("instruments-")) {
  await (await import("./instruments")).showInstruments(name, await texts(), language);
  await standStill();
} else if (picture) {
  const answers = recording(picture);
  const { audio } = answers.get_config as { audio?: { voice_language: string } };
  if (audio) audio.voice_language = language;
  const program = play({ ...answers, get_ui_texts: await texts() });
  Object.assign(window, { recorded: program }); // tests look at what the page has asked
  localStorage.clear();
  for (const [key, value] of Object.entries(picture.stored ?? {})) localStorage.setItem(key, value);
  history.replaceState(null, "", picture.path);
  await import("../src/main");
  for (const { event, payload } of picture.told ?? []) program.tell(event as never, payload as never);
  await standStill();
} else {
  for (const each of Object.keys(pictures)) {
    const link = document.createElement("a");
    link.href = `?${each}`;
    link.textContent = each;
    document.body.append(link, document.createElement("br"));
  }
}

async function standStill() {
  // Long enough for what comes late: the shape of a page that loads
  await new Promise((resolve) => setTimeout(resolve, 300));
  while (document.querySelector(".chart:not(:has(canvas))")) await new Promise(requestAnimationFrame);
  await Promise.all([...document.fonts].map((font) => font.load())); // "ready" knows only those that were drawn already
  await new Promise(requestAnimationFrame);
  if (picture?.scrolled) document.querySelector("main")!.scrollTop = 1e6;
  document.documentElement.dataset.ready = "";
}

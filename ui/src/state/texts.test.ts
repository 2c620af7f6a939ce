import { expect, test } from "vitest";

import { play } from "../bridge/recorded";
import { languageKey, languages, reason, texts } from "./texts.svelte";

const files = import.meta.glob<Record<string, string>>("../../../assets/texts/pages/*.json", {
  eager: true,
  import: "default",
});
const file = (language: string) => `../../../assets/texts/pages/${language}.json`;
const gaps = (texts: Record<string, string>) =>
  Object.fromEntries(
    Object.entries(texts)
      .filter(([key]) => !key.startsWith(languageKey))
      .map(([key, text]) => [key, text.match(/\{\w+\}/g)?.sort()]),
  );

test("the pages speak every language that can be chosen", () => {
  expect(Object.keys(files).sort()).toEqual([...languages].sort().map(file));
});

test.each(Object.keys(files))("%s has every text of the English one, with the same gaps", (name) => {
  expect(gaps(files[name]!)).toEqual(gaps(files[file("en-us")]!));
});

test("what the program refuses in English is said in the driver's language, also within other words", async () => {
  play({ get_ui_texts: ({ locale }) => files[file(locale)]! });
  await texts.speak("de");
  const unreachable = "Could not reach the download server. Please check your internet connection and try again.";
  const told = /^Der Download ist fehlgeschlagen: Der Server ist nicht erreichbar\. [^:]+$/;
  expect(reason(`GGUF download failed: ${unreachable}`)).toMatch(told);
  expect(reason({ message: `Der Download ist fehlgeschlagen: ${unreachable}` })).toMatch(told);
  expect(reason("Disk full")).toBe("Disk full");
  expect(reason("Download interrupted")).toMatch(/^Die heruntergeladene Datei /);
  const noJson = "[json.exception.parse_error.101] parse error at line 1, column 1: syntax error; last read: '<'";
  for (const answer of [`Failed to parse response: ${noJson}`, `Failed to parse API response: ${noJson}`, "API returned HTTP 502: <html>\n</html>"])
    expect(reason(answer)).toBe("Die Antwort des Servers war nicht lesbar. Versuch es später noch mal.");
  await texts.speak("en-us");
  expect(reason(`GGUF download failed: ${unreachable}`)).toBe(`The download failed: ${unreachable}`);
});

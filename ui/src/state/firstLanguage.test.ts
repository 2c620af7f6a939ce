import { beforeEach, expect, test, vi } from "vitest";

import { config, everything } from "../../pictures/recordings";
import { play } from "../bridge/recorded";
import { beginInSystemLanguage } from "./firstLanguage";
import { settings } from "./settings.svelte";

beforeEach(() => localStorage.clear());

async function start(system: string[], onboarding_completed = false, voice_language = "en-us", id_salt = "5a17") {
  vi.spyOn(navigator, "languages", "get").mockReturnValue(system);
  const own = { ...config, onboarding_completed, audio: { ...config.audio, voice_language }, livery: { id_salt } };
  const program = play({ ...everything, get_config: own, update_config: [] as never });
  await settings.start();
  await beginInSystemLanguage();
  return program.asked("update_config").map(({ updates }) => updates);
}
const chosen = (voice_language: string) => [{ audio: { voice_language } }];

test.each([
  [["de-AT", "en"], chosen("de")],
  [["nl-NL", "pt-BR"], chosen("pt")],
  [["en-GB", "de"], []],
  [["ja"], []],
])("a first start on a system in %s", async (system, written) => {
  expect(await start(system)).toEqual(written);
});

test("what the driver has chosen stays", async () => {
  expect(await start(["de"], true)).toEqual([]);
  expect(await start(["de"], false, "fr")).toEqual([]);
  expect(await start(["de"])).toEqual(chosen("de"));
  expect(await start(["de"])).toEqual([]); // he went back to English, and closed the program
});

test("settings of their own, of the other edition or after the old ones were deleted, begin in it, too", async () => {
  expect(await start(["de"])).toEqual(chosen("de"));
  expect(await start(["de"], false, "en-us", "0c3a")).toEqual(chosen("de"));
  for (const id_salt of ["5a17", "0c3a"]) expect(await start(["de"], false, "en-us", id_salt)).toEqual([]);
});

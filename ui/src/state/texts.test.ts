import { expect, test } from "vitest";
import { languageKey, languages } from "./texts.svelte";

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

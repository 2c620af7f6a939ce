import { expect, test } from "vitest";

const languages = import.meta.glob<Record<string, string>>("../../../assets/texts/pages/*.json", {
  eager: true,
  import: "default",
});
const file = (language: string) => `../../../assets/texts/pages/${language}.json`;
const gaps = (texts: Record<string, string>) =>
  Object.fromEntries(Object.entries(texts).map(([key, text]) => [key, text.match(/\{\w+\}/g)?.sort()]));

test("the pages speak seven languages", () => {
  expect(Object.keys(languages).sort()).toEqual(["de", "en-us", "es", "fr", "hi", "it", "pt"].map(file));
});

test.each(Object.keys(languages))("%s has every text of the English one, with the same gaps", (name) => {
  expect(gaps(languages[name]!)).toEqual(gaps(languages[file("en-us")]!));
});

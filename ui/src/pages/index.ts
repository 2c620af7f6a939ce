import type { Component } from "svelte";

import type { TextKey } from "../state/texts.svelte";
import Now from "./drive/Now.svelte";

interface Page {
  path: string;
  title: TextKey;
  page: Component;
}

// The navigation, from top to bottom. A page that is not here does not exist.
export const sections: { title: TextKey; pages: Page[] }[] = [
  { title: "section.drive", pages: [{ path: "/", title: "page.now", page: Now }] },
];
export const pages = sections.flatMap((section) => section.pages);

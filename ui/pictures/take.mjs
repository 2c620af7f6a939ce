// Pictures of every page in each of its states:
//   node pictures/take.mjs FOLDER [--size 1920x1080] [--scale 2] [--language de] [NAME...]
import { mkdir, writeFile } from "node:fs/promises";
import { parseArgs } from "node:util";

import { openBrowser } from "./browser.mjs";

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    size: { type: "string", default: "1300x900" },
    scale: { type: "string", default: "1" },
    language: { type: "string", default: "en-us" },
  },
});
const [folder, ...names] = positionals;
const [width, height] = values.size.split("x").map(Number);

await mkdir(folder, { recursive: true });
const browser = await openBrowser({ width, height, scale: Number(values.scale) });
for (const name of names.length ? names : await browser.names()) {
  await browser.show(name, values.language);
  await writeFile(`${folder}/${name}.png`, await browser.picture());
}
await browser.close();

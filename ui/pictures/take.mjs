// Pictures of every page in each of its states: node pictures/take.mjs FOLDER [--scale 2] [--language de] [NAME...]
import { mkdir, writeFile } from "node:fs/promises";
import { parseArgs } from "node:util";

import { createServer } from "vite";

import { openBrowser } from "./browser.mjs";

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    scale: { type: "string", default: "1" },
    language: { type: "string", default: "en-us" },
    size: { type: "string", default: "1300x900" },
  },
});
const [folder, ...names] = positionals;
const [width, height] = values.size.split("x").map(Number);
await mkdir(folder, { recursive: true });

const server = await createServer({ server: { port: 0, host: "127.0.0.1" }, logLevel: "error" });
await server.listen();
const address = `http://127.0.0.1:${server.httpServer.address().port}/pictures/`;
const { pictures } = await server.ssrLoadModule("/pictures/recordings.ts");
const browser = await openBrowser({ width, height, scale: Number(values.scale) });
for (const name of names.length ? names : Object.keys(pictures)) {
  await browser.open(`${address}?${name}&${values.language}`);
  await browser.until("return document.documentElement.dataset.ready !== undefined");
  await new Promise((resolve) => setTimeout(resolve, 400));
  await writeFile(`${folder}/${name}.png`, await browser.picture());
}
await browser.close();
await server.close();

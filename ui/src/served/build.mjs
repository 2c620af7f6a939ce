// Builds what the stream server hands out, into dist-served. The server has no route for scripts, so the pages are one
// HTML file with its script inside.
import { copyFileSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";

import { svelte } from "@sveltejs/vite-plugin-svelte";
import { build } from "vite";

const [here, out] = ["src/served", "dist-served"];
const read = (file) => readFileSync(file, "utf8");

async function page() {
  const { output } = await build({
    configFile: false,
    logLevel: "warn",
    plugins: [svelte()],
    build: {
      write: false,
      target: "chrome103", // what stream software embeds is years behind the browsers
      cssCodeSplit: false,
      modulePreload: false,
      rollupOptions: { input: `${here}/entry.ts`, output: { format: "iife", inlineDynamicImports: true } },
    },
  });
  const part = (ending) => output.find(({ fileName }) => fileName.endsWith(ending));
  return `<!doctype html>
<html lang="en" data-units="metric">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Corvex Castora</title>
<link rel="icon" href="/images/cxc-hero.png">
<link rel="stylesheet" href="/overlay.css">
<style>${part(".css").source}</style>
<body>
<script>${part(".js").code.replace(/<(\/script|!--)/gi, "\\x3C$1")}</script>
`;
}

// Copies a family's files, and answers their rules.
function faces(family, folder, weights, subsets, nameOf) {
  const id = folder.split("/")[1];
  const ranges = JSON.parse(read(`node_modules/${folder}/unicode.json`));
  return weights.flatMap((weight) =>
    subsets.map((subset) => {
      const name = `${nameOf(id, weight, subset)}.woff2`;
      copyFileSync(`node_modules/${folder}/files/${id}-${subset}-${weight}-normal.woff2`, `${out}/fonts/${name}`);
      return `@font-face { font-family: "${family}"; font-weight: ${weight === "wght" ? "300 900" : weight}; font-display: block;
  src: url("/fonts/${name}") format("woff2"); unicode-range: ${ranges[subset]}; }\n`;
    }),
  );
}

function fonts() {
  const latin = ["latin", "latin-ext"];
  const byWeight = (id, weight) => `${id}-${weight}`;
  const byBoth = (...parts) => parts.join("-");
  return [
    faces("Barlow Condensed", "@fontsource/barlow-condensed", [400, 500, 600, 700, 800], ["latin"], byWeight),
    faces("Inter", "@fontsource/inter", [400], ["latin"], byWeight),
    faces("Figtree Variable", "@fontsource-variable/figtree", ["wght"], latin, (id, _, subset) => `${id}-${subset}`),
    faces("Rajdhani", "@fontsource/rajdhani", [600, 700], [...latin, "devanagari"], byBoth),
    faces("Titillium Web", "@fontsource/titillium-web", [400, 600, 700], latin, byBoth),
  ].flat().join("");
}

const html = await page();
rmSync(out, { recursive: true, force: true });
for (const folder of ["fonts", "images"]) mkdirSync(`${out}/${folder}`, { recursive: true });
writeFileSync(`${out}/page.html`, html);
writeFileSync(`${out}/fonts/fonts.css`, fonts());
writeFileSync(`${out}/overlay.css`, `@import "/fonts/fonts.css";\n${read("src/look/tokens.css")}${read(`${here}/overlay.css`)}`);
for (const image of readdirSync(`${here}/images`).filter((name) => name.endsWith(".png")))
  copyFileSync(`${here}/images/${image}`, `${out}/images/${image}`);

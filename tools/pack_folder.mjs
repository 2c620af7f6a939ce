// pack_folder.mjs FOLDER NAME OUT   writes OUT/NAME.cpp, NAME.S and NAME.packed: every file of the folder,
// compressed, as the shell::AssetSet packed::NAME. Scripts are hashed, so that a page's policy can admit them.
import { createHash } from "node:crypto";
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join, relative } from "node:path";
import { brotliCompressSync } from "node:zlib";

const [folder, name, out, section] = process.argv.slice(2);
const paths = readdirSync(folder, { recursive: true, withFileTypes: true })
  .filter((entry) => entry.isFile())
  .map((entry) => "/" + relative(folder, join(entry.path ?? entry.parentPath, entry.name)))
  .sort();

const hash = (script) => `'sha256-${createHash("sha256").update(script).digest("base64")}'`;
const inline_scripts = (page) =>
  [...page.matchAll(/<script(?![^>]*\ssrc=)[^>]*>([^]*?)<\/script>/gi)].map((match) => match[1]);

const packed = [];
const rows = [];
const everywhere = [];
let offset = 0;
for (const path of paths) {
  const content = readFileSync(join(folder, path));
  const compressed = brotliCompressSync(content);
  const own = path.endsWith(".html") ? inline_scripts(content.toString()).map(hash) : [];
  if (path.endsWith(".js")) everywhere.push(hash(content));
  rows.push(`    {${JSON.stringify(path)}, {packed_${name}_bytes + ${offset}, ${compressed.length}}, "${own.join(" ")}"},`);
  packed.push(compressed);
  offset += compressed.length;
}

writeFileSync(join(out, `${name}.packed`), Buffer.concat(packed));
writeFileSync(
  join(out, `${name}.S`),
  `    ${section}
    .global packed_${name}_bytes
packed_${name}_bytes:
    .incbin "${join(out, `${name}.packed`)}"
`,
);
writeFileSync(
  join(out, `${name}.cpp`),
  `#include "shell/assets.h"

extern "C" const char packed_${name}_bytes[${Math.max(offset, 1)}];

namespace packed {
extern const shell::AssetSet ${name};

static constexpr shell::Asset files[] = {
${rows.join("\n")}
};
const shell::AssetSet ${name}{files, "${everywhere.join(" ")}"};
}
`,
);

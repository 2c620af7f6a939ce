// All overlays of an edition side by side, over a bright and a dark picture: /pictures/?instruments-coaching, or
// -broadcast; with -longest behind it they show the longest values that they can be given.
import "../src/look/fonts.css";
import "../src/look/tokens.css";

import { mount } from "svelte";

import { catalogue } from "../src/bridge/overlays";
import { load, type OverlayKey } from "../src/overlays/all";
import Instrument from "../src/overlays/Instrument.svelte";
import { makeKit } from "../src/overlays/kit";
import { samplesIn } from "../src/overlays/samples";

function longest(field: string, value: unknown) {
  if (typeof value === "string" && /name$|^driver\d$|team|model|text$|recommendation|description/.test(field))
    return `${value} Wolfeschlegelsteinhausen-Bergerdorff`.slice(0, 64);
  if (typeof value === "string" && /number$/.test(field)) return "888";
  if (field === "remaining") return "23:58:58";
  if (field === "remaining_ms") return 86_338_000;
  if (typeof value === "string" && /^\d:\d\d\.\d{3}$/.test(value)) return "9:58.888";
  if (typeof value === "number" && /^(speed|litres|lap|laps_left|stop_lap|litres_to_add|leader_lap|total_laps)$/.test(field)) return 388;
  return value;
}

export async function showInstruments(name: string, texts: Record<string, string>, language: string) {
  const keys = (Object.keys(catalogue) as OverlayKey[]).filter((key) => name.includes(catalogue[key].edition));
  const samples = samplesIn((key) => texts[key]);
  const feeds = name.endsWith("longest") ? JSON.parse(JSON.stringify(samples), longest) : samples;
  const kit = makeKit((key) => texts[key], language, "metric");
  await Promise.all(keys.map(load));

  document.documentElement.lang = language;
  document.body.style.cssText = `margin: 0; min-height: 100vh; display: flex; flex-wrap: wrap; gap: 8px; align-content: start;
    background: repeating-linear-gradient(60deg, #e8f0f8 0 260px, #20241f 260px 520px)`;
  document.head.appendChild(document.createElement("style")).textContent = "* { animation-play-state: paused !important }";
  const scale = name.includes("broadcast") ? 1 / 3 : 0.5;
  for (const key of keys.sort((a, b) => catalogue[b].height - catalogue[a].height)) {
    const [width, height] = [Math.min(catalogue[key].width, 1920) * scale, Math.min(catalogue[key].height, 700) * scale];
    const target = document.body.appendChild(document.createElement("div"));
    target.id = key;
    target.style.cssText = `position: relative; width: ${width}px; height: ${height}px`;
    mount(Instrument, { target, props: { key, feeds, kit, width, height, transparent: true } });
  }
}

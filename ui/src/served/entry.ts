import { type Component, mount } from "svelte";

import base from "../look/base.css?inline";
import controls from "../look/controls.css?inline";
import "../parts/wheelOverNumbers";
import CommentaryCard from "./air/CommentaryCard.svelte";
import OnAir from "./air/OnAir.svelte";
import CameraControl from "./camera/CameraControl.svelte";
import Dashboard from "./Dashboard.svelte";
import desk from "./desk.css?inline";
import { commentaryCard, desks, servedPages } from "./pages";
import RaceControl from "./stewards/RaceControl.svelte";

// The stream server answers every page's address with the same file.
const page = servedPages.find(({ path }) => path === location.pathname);
const target = document.body;
if (page !== commentaryCard) document.title = page?.title ?? "Corvex Castora | Overlays";

if (page?.overlay) {
  mount(OnAir, { target, props: { key: page.overlay, title: page.title, size: page.size! } });
} else if (page === commentaryCard) {
  mount(CommentaryCard, { target });
} else {
  // Not on air, where the page has to stay transparent
  document.head.prepend(Object.assign(document.createElement("style"), { textContent: base + controls + desk }));
  const shown: Component = page === desks.camera ? CameraControl : page === desks.stewards ? RaceControl : Dashboard;
  mount(shown, { target });
}

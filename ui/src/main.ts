import "./look/fonts.css";
import "./look/tokens.css";
import "./look/base.css";
import "./look/controls.css";
import "./look/review.css";
import "./parts/wheelOverNumbers";

import { mount } from "svelte";

import App from "./App.svelte";
import { reportFaults } from "./bridge/faults";
import { program } from "./bridge/program";
import { account } from "./state/account.svelte";
import { coaching } from "./state/coaching.svelte";
import { connection } from "./state/connection.svelte";
import { beginInSystemLanguage } from "./state/firstLanguage";
import { settings } from "./state/settings.svelte";
import { texts } from "./state/texts.svelte";
import { rememberPosition } from "./state/windowPosition";

reportFaults();

async function start() {
  await settings.start();
  await beginInSystemLanguage();
  await Promise.all([texts.speak(settings.config.audio.voice_language), connection.start(), coaching.start(), account.load()]);
}
const started = start();
const fonts = Promise.all([...document.fonts].map((font) => font.load())); // so that no text jumps
mount(App, { target: document.getElementById("page")!, props: { started } });
await Promise.allSettled([started, fonts]);
// Not when it is painted: a hidden window never paints.
await program.show_main_window();
rememberPosition();

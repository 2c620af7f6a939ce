import "../look/fonts.css";
import "../look/tokens.css";
import "../look/base.css";
import "../look/controls.css";

import { mount } from "svelte";

import { reportFaults } from "../bridge/faults";
import { listen, program } from "../bridge/program";
import { connection } from "../state/connection.svelte";
import { texts } from "../state/texts.svelte";
import LayoutEditor from "./LayoutEditor.svelte";

reportFaults();
const speak = async () => texts.speak((await program.get_overlay_look()).language);
await listen("overlay-settings-update", speak); // which also tells of another language
await Promise.all([speak(), connection.start()]);
mount(LayoutEditor, { target: document.getElementById("page")! });

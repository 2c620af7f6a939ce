import "../look/fonts.css";
import "../look/tokens.css";
import "../look/base.css";
import "../look/controls.css";

import { mount } from "svelte";

import { reportFaults } from "../bridge/faults";
import { program } from "../bridge/program";
import { texts } from "../state/texts.svelte";
import LayoutEditor from "./LayoutEditor.svelte";

reportFaults();
await texts.speak((await program.get_overlay_look()).language);
mount(LayoutEditor, { target: document.getElementById("page")! });

// @vitest-environment node
import { afterAll, beforeAll, expect, test, vi } from "vitest";

import { expectAsApproved } from "./approved.mjs";
import { openBrowser } from "./browser.mjs";
import { pictures } from "./recordings.ts";

let browser;
beforeAll(async () => {
  browser = await openBrowser();
}, 300_000);
afterAll(() => browser?.close(), 60_000);

const instruments = ["instruments-coaching", "instruments-broadcast"];

test.each([...Object.keys(pictures), ...instruments])("%s looks as approved", { timeout: 60_000 }, async (name) => {
  await browser.show(name);
  const compare = async () => expectAsApproved(name, await browser.picture());
  await vi.waitFor(compare, { timeout: 20_000, interval: 200 }); // on a busy machine some of a page comes late
});

// Words may be cut short on purpose, with an ellipsis or in the ticker; nothing else leaves its overlay or its cell.
test.each(instruments.flatMap((name) => [name, `${name}-longest`]))("nothing overflows in %s", { timeout: 60_000 }, async (name) => {
  await browser.show(name, "de");
  const spilled = await browser.run(`
    const spilled = [], range = document.createRange();
    for (const overlay of document.querySelectorAll(".instrument")) {
      const place = overlay.parentElement.getBoundingClientRect();
      const texts = document.createTreeWalker(overlay, NodeFilter.SHOW_TEXT);
      while (texts.nextNode()) {
        const text = texts.currentNode;
        range.selectNode(text);
        const box = range.getBoundingClientRect(), middle = (box.top + box.bottom) / 2;
        let mayBeCut = false;
        for (let at = text.parentElement; at !== overlay; at = at.parentElement) {
          const style = getComputedStyle(at);
          mayBeCut ||= style.textOverflow === "ellipsis" || style.animationName !== "none" || style.webkitLineClamp > 0;
        }
        const { overflow, lineHeight, fontSize } = getComputedStyle(text.parentElement);
        const losesTails = overflow === "hidden" && parseFloat(lineHeight) < 1.1 * parseFloat(fontSize);
        const sideways = !mayBeCut && (box.left < place.left - 1 || box.right > place.right + 1);
        if (text.data.trim() && (losesTails || sideways || middle < place.top || middle > place.bottom))
          spilled.push(overlay.parentElement.id + ": " + text.data);
      }
    }
    return spilled`);
  expect(spilled).toEqual([]);
});

test("no line of a session is cut short where dates are long", { timeout: 60_000 }, async () => {
  await browser.show("sessions", "pt");
  const lines = (which) => browser.run(`return [...document.querySelectorAll(".session .line")].filter((line) => ${which}).length`);
  await expect.poll(() => lines("true")).toBeGreaterThan(0);
  expect(await lines("line.scrollWidth > line.clientWidth")).toBe(0);
});

test("a name that is too long for its list does not widen the page", { timeout: 60_000 }, async () => {
  await browser.show("progress");
  await expect.poll(() => browser.run("return document.querySelectorAll('main option').length")).toBeGreaterThan(0);
  const beyond = await browser.run(`
    const page = document.querySelector("main");
    for (const option of page.querySelectorAll("option")) option.text = "Autodromo Internazionale ".repeat(12);
    return page.scrollWidth - page.clientWidth`);
  expect(beyond).toBe(0);
});

async function tabTo(role) {
  for (let steps = 0; steps < 100; ++steps) {
    await browser.press("Tab");
    if (await browser.run(`return document.activeElement.matches('${role}')`)) return;
  }
  throw new Error(`${role} cannot be reached`);
}

test("a game is chosen and a session read by keys alone", { timeout: 60_000 }, async () => {
  const heading = (level) => browser.run(`return document.querySelector("main h${level}").textContent`);
  await browser.show("now-waiting");
  await tabTo("input[type=radio]");
  await browser.press("ArrowDown", "ArrowDown");
  expect(await heading(1)).toBe("Assetto Corsa EVO");

  await browser.run("document.activeElement.blur()");
  await tabTo('a[href="/review/sessions"]');
  await browser.press("Enter");
  await tabTo("[role=listbox]");
  await browser.press("ArrowDown");
  const chosen = () => browser.run(`return document.querySelector("[aria-selected=true] .track")?.textContent`);
  await expect.poll(chosen).toBe("Monza");
  await browser.press("End");
  await expect.poll(chosen).toBe("Brands Hatch");
});

test("an overlay is switched on and resized by keys alone", { timeout: 60_000 }, async () => {
  const asked = (command) => browser.run(`return recorded.asked("${command}").length`);
  await browser.show("overlays");
  await tabTo("li [role=switch][aria-checked=false]");
  await browser.press("Space");
  await expect.poll(() => asked("set_overlay_enabled")).toBe(1);
  await tabTo("li input[type=range]");
  await browser.press("ArrowUp");
  await expect.poll(() => asked("update_overlay_scale")).toBe(1);
});

test("a session is deleted only when that is meant", { timeout: 60_000 }, async () => {
  const button = (words) =>
    browser.run(`return [...document.querySelectorAll("button")].find(b => b.textContent === "${words}")?.click() !== null`);
  const asked = () => browser.run(`return document.querySelector("[role=group] p")?.textContent ?? ""`);
  await browser.show("sessions");
  await button("Delete session");
  await expect.poll(asked).toMatch(/^.+, Sat, Mar 14, .+permanently/); // which of them
  await browser.press("Enter"); // on "Keep it"
  await expect.poll(asked).toBe("");
  await browser.press("Enter"); // on the button again
  await expect.poll(asked).toContain("permanently");
  await browser.run(`document.querySelector("[role=group] .grave").click()`);
  await expect.poll(() => browser.run(`return document.activeElement.getAttribute("role")`)).toBe("listbox");
});

const click = (words) =>
  browser.run(`[...document.querySelectorAll("main :is(a, button)")].find(b => b.textContent.trim() === "${words}").click()`);
const shown = () => browser.run(`return document.querySelector("main").innerText`);
const patiently = { timeout: 60_000 };

test("a lap opens from its session, plays, and Back returns", { timeout: 60_000 }, async () => {
  await browser.show("sessions");
  await click("2:18.714");
  await expect.poll(shown, patiently).toContain("slower than your best, 2:17.902. Pouhon cost the most");
  await click("Replay in 3D");
  await expect.poll(shown, patiently).toContain("Play");
  await click("Play");
  const driven = () => browser.run(`return Number(document.querySelector("[role=slider]").getAttribute("aria-valuenow"))`);
  await expect.poll(driven, patiently).toBeGreaterThan(20);
  await browser.run("history.back()");
  await expect.poll(shown, patiently).toContain("Pouhon cost you the most");
});

test("an old session of one game is still chosen, and in sight, after a look at its lap", { timeout: 60_000 }, async () => {
  await browser.show("sessions");
  await browser.run(`const games = document.querySelector("main select");
    games.value = "lmu";
    games.dispatchEvent(new Event("change", { bubbles: true }))`);
  const chosen = () => browser.run(`return document.querySelector("[aria-selected=true] .track")?.textContent`);
  await expect.poll(chosen, patiently).toBe("Circuit de la Sarthe");
  await browser.run(`document.querySelector("[role=listbox]").focus()`);
  await browser.press("End");
  const place = () => browser.run(`return document.querySelector("[aria-selected=true]")?.ariaPosInSet ?? ""`);
  const last = await browser.run(`return document.querySelector("[role=option]").ariaSetSize`);
  await expect.poll(place, patiently).toBe(last);
  await click("2:18.714");
  await expect.poll(shown, patiently).toContain("slower than your best");
  await browser.run("history.back()");
  await expect.poll(place, patiently).toBe(last);
  expect(await browser.run(`return document.querySelector("main select").value`)).toBe("lmu");
});

test("the first start is done by keys alone, and ends on Now", { timeout: 60_000 }, async () => {
  await browser.show("first-start", "de");
  await tabTo("footer .main");
  await browser.press("Enter", "Enter", "Enter", "Enter");
  await expect.poll(shown, patiently).toContain("Schritt 5 von 5");
  await browser.press("Enter");
  await expect.poll(shown, patiently).toContain("Letzte Session");
});

import { expect, onTestFinished, test, vi } from "vitest";
import { suppressBrowserHabits } from "./browser-habits.page.ts";

type Listener = (event: object) => void;

/** Whether the browser is prevented from handling a key that no listener of the page has used. */
function isKept(platform: string, press: object): boolean {
  const listeners = new Map<string, Listener>();
  const page = {};
  vi.stubGlobal("navigator", { platform });
  vi.stubGlobal("window", page);
  vi.stubGlobal("addEventListener", (type: string, listener: Listener) => listeners.set(type, listener));
  onTestFinished(() => void vi.unstubAllGlobals());
  suppressBrowserHabits();

  const heard: Listener[] = [];
  const node = { addEventListener: (_: string, listener: Listener) => heard.push(listener) };
  const preventDefault = vi.fn();
  const event = { isTrusted: true, composedPath: () => [node], preventDefault, ...press };
  listeners.get("keydown")?.(event);
  Object.assign(event, { currentTarget: page, eventPhase: Event.BUBBLING_PHASE });
  for (const listener of heard.slice(0, 1)) listener(event);
  return preventDefault.mock.calls.length > 0;
}

test.each([
  ["MacIntel", { key: "ˆ", code: "KeyI", metaKey: true, altKey: true }, true],
  ["MacIntel", { key: "ˆ", code: "KeyI", altKey: true }, false],
  ["MacIntel", { key: ",", code: "Comma", metaKey: true }, true],
  ["MacIntel", { key: "p", code: "KeyP", ctrlKey: true }, false],
  ["MacIntel", { key: "q", code: "KeyQ", metaKey: true }, false],
  ["Win32", { key: "p", code: "KeyP", ctrlKey: true }, true],
  ["Win32", { key: "ArrowLeft", code: "ArrowLeft", altKey: true }, true],
  ["Win32", { key: "i", code: "KeyI", ctrlKey: true, altKey: true }, false],
])("on %s, is %j kept from the browser? %s", (platform, press, kept) => {
  expect(isKept(platform, press)).toBe(kept);
});

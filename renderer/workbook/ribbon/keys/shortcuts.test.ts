import { expect, test } from "vitest";
// This import defines the commands with their keys.
import "../index.ts";
import { type KeyPress, resolveGridShortcut, ribbonShortcut } from "./shortcuts.ts";

const NOTHING_HELD: KeyPress = {
  key: "",
  code: "",
  ctrlKey: false,
  metaKey: false,
  altKey: false,
  shiftKey: false,
  repeat: false,
  isComposing: false,
  keyCode: 0,
  defaultPrevented: false,
};

/** Returns the event for a chord such as "Ctrl+Shift+KeyF". "Held" stands for a repeated key. */
function press(chord: string): KeyPress {
  const parts = chord.split("+");
  return {
    ...NOTHING_HELD,
    code: parts.at(-1) ?? "",
    key: parts.at(-1) ?? "",
    ctrlKey: parts.includes("Ctrl"),
    metaKey: parts.includes("Cmd"),
    altKey: parts.includes("Alt"),
    shiftKey: parts.includes("Shift"),
    repeat: parts.includes("Held"),
  };
}

const AT_GRID = { busy: false, modalOpen: false, cellEditing: false, gridTarget: true };

test.each([
  ["Ctrl+Digit1", "format-cells", undefined],
  ["Ctrl+Cmd+Digit1", undefined, undefined],
  ["Cmd+KeyG", undefined, "goto-open"],
  ["Held+Ctrl+KeyG", undefined, undefined],
  ["Held+PageDown", "page-row:1", "page-row:1"],
  ["Alt+PageUp", "page-col:-1", "page-col:-1"],
  ["Ctrl+PageDown", "sheet-step:1", undefined],
  ["Alt+ArrowDown", "choices-open", "choices-open"],
  ["Ctrl+Semicolon", "enter-now:date", undefined],
  ["Ctrl+Shift+Semicolon", "enter-now:time", undefined],
  ["Ctrl+Alt+Semicolon", undefined, undefined],
  ["Ctrl+Minus", "delete-open", undefined],
  ["Shift+F11", "sheet-add", "sheet-add"],
  ["Ctrl+Shift+KeyF", undefined, undefined],
  ["Cmd+Shift+KeyF", undefined, "filter-toggle"],
  ["Ctrl+Shift+KeyT", "autofn:SUM", undefined],
  ["Ctrl+Shift+Digit4", "format:Currency", undefined],
  ["Ctrl+Shift+Digit7", "border:outer", undefined],
  ["Cmd+Shift+Digit7", undefined, "border:outer"],
  ["Cmd+Alt+Digit7", undefined, undefined],
  ["Cmd+Alt+Digit0", undefined, "border:outer"],
  ["Home", "go-row-start", "go-row-start"],
  ["Ctrl+Shift+End", "go-sheet-end:extend", undefined],
  ["End", undefined, undefined],
  ["Shift+Space", "select-rows", "select-rows"],
  ["Ctrl+Space", "select-columns", undefined],
  ["Ctrl+Shift+Space", undefined, undefined],
  ["Space", undefined, undefined],
])("%s is %s on Windows and %s on macOS", (chord, onWindows, onMac) => {
  const result = (isMac: boolean) => resolveGridShortcut(press(chord), { ...AT_GRID, isMac });
  expect([result(false), result(true)]).toEqual([onWindows, onMac]);
});

test.each<Partial<typeof AT_GRID>>([{ busy: true }, { modalOpen: true }, { cellEditing: true }, { gridTarget: false }])(
  "no key acts while %o",
  (state) => {
    expect(resolveGridShortcut(press("Ctrl+Digit1"), { ...AT_GRID, ...state, isMac: false })).toBeUndefined();
  },
);

test("Page Down also works while people are typing in a cell", () => {
  expect(resolveGridShortcut(press("PageDown"), { ...AT_GRID, cellEditing: true, isMac: false })).toBe("page-row:1");
});

test("a shortcut is recognised by its character if the keyboard sends no key code", () => {
  const bare = { ...NOTHING_HELD, key: "g", ctrlKey: true };
  expect(resolveGridShortcut(bare, { ...AT_GRID, isMac: false })).toBe("goto-open");
});

test("shortcuts collapse the ribbon", () => {
  expect(ribbonShortcut(press("Ctrl+F1"), false)).toBe("toggle");
  expect(ribbonShortcut(press("Ctrl+Alt+KeyK"), false)).toBe("compact");
  expect(ribbonShortcut(press("Cmd+Alt+KeyR"), true)).toBe("toggle");
  expect(ribbonShortcut(press("Ctrl+Shift+F1"), false)).toBeUndefined();
});

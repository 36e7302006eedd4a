import { expect, test } from "vitest";
import type { Command } from "./command.ts";
import { commandForKey, formatKeys, type KeyPlace, type KeyPress, whyNoCommand } from "./keys.ts";

const command = (id: string, chord: string, more: Partial<Command<null>> = {}): Command<null> => ({
  id,
  label: id,
  keys: [chord],
  run() {},
  ...more,
});

const commands = [
  command("unavailable", "Mod+Z", { enabled: () => false }),
  command("undo", "Mod+Z"),
  command("redo", "Mod+Shift+Z"),
  command("bold", "Mod+B", { inTextFields: "formatted" }),
  command("find", "Mod+F"),
  command("larger", "Mod+Shift+."),
  command("zoom", "Mod++"),
  command("nudge", "ArrowLeft"),
  command("show", "F5"),
  command("leave", "Escape", { inTextFields: true }),
];
const plain = {
  key: "",
  code: "",
  ctrlKey: false,
  metaKey: false,
  altKey: false,
  shiftKey: false,
  isComposing: false,
  keyCode: 0,
};

test.each<[string, Partial<KeyPress>, KeyPlace, string | undefined]>([
  ["the first available command", { key: "z", ctrlKey: true }, "page", "undo"],
  ["Shift tells two apart", { key: "Z", ctrlKey: true, shiftKey: true }, "page", "redo"],
  ["a shifted sign", { key: ">", code: "Period", ctrlKey: true, shiftKey: true }, "page", "larger"],
  ["the plus key", { key: "+", code: "Equal", ctrlKey: true, shiftKey: true }, "page", "zoom"],
  ["a non-Latin layout", { key: "я", code: "KeyZ", ctrlKey: true }, "page", "undo"],
  ["a layout with Z and Y swapped", { key: "y", code: "KeyZ", ctrlKey: true }, "page", undefined],
  ["a text's own undo", { key: "z", ctrlKey: true }, "text", undefined],
  ["a chord that texts don't use", { key: "f", ctrlKey: true }, "text", "find"],
  ["a format in a text that has formats", { key: "b", ctrlKey: true }, "formatted", "bold"],
  ["a format in a plain field", { key: "b", ctrlKey: true }, "text", undefined],
  ["a function key in a text", { key: "F5" }, "text", "show"],
  ["a command that asks for texts", { key: "Escape" }, "text", "leave"],
  ["a control's own arrows", { key: "ArrowLeft" }, "control", undefined],
  ["composition", { key: "Escape", isComposing: true }, "text", undefined],
  ["the key that starts composition", { key: "ArrowLeft", keyCode: 229 }, "page", undefined],
])("%s", (_, press, place, id) => {
  expect(commandForKey(commands, { ...plain, ...press }, null, place, false)?.id).toBe(id);
});

test("a key whose command is not available can say why", () => {
  const find = command("find", "Mod+F", { enabled: () => false, whyUnavailable: "Not here" });
  const reasonFor = (key: string) =>
    whyNoCommand([...commands, find], { ...plain, key, ctrlKey: true }, null, "page", false);
  expect([reasonFor("f"), reasonFor("z")]).toEqual(["Not here", undefined]);
});

test("Mod is Cmd on macOS", () => {
  expect(commandForKey(commands, { ...plain, key: "b", metaKey: true }, null, "page", true)?.id).toBe("bold");
  expect(commandForKey(commands, { ...plain, key: "b", ctrlKey: true }, null, "page", true)).toBeUndefined();
  expect([formatKeys("Mod+Shift+Z", true), formatKeys("Mod++", false)]).toEqual(["⇧⌘Z", "Ctrl++"]);
});

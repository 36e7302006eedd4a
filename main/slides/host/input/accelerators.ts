/** The keyboard shortcuts that reach the page as menu commands instead of keys. */
import type { KeyInput, Shortcut } from "@quorvel/desktop";
import type { MenuCommand } from "../../../../pptx-runtime/contract/index.ts";

/** The command of each key, and its command with Shift where that differs. Null if the page handles the key itself. */
const COMMANDS: Readonly<Record<string, readonly [MenuCommand, (MenuCommand | null)?]>> = {
  o: ["open"],
  s: ["save", "save-as"],
  p: ["print"],
  z: ["undo", "redo"],
  y: ["redo"],
  x: ["cut"],
  // With Shift, C and V copy and paste a format.
  c: ["copy", null],
  v: ["paste", null],
  // These are the keys of the number pad. The other plus and minus keys are used for superscript and subscript.
  "+": ["zoom-in", null],
  "-": ["zoom-out"],
  _: ["zoom-out"],
  "0": ["zoom-reset"],
};

/** The keys that move the caret together with Control, as in all text on macOS. */
const MAC_CARET_KEYS = ["o", "p", "y"];

type Key = Shortcut & Pick<KeyInput, "type">;

const COMMANDS_BY_KEY = new Map(Object.entries(COMMANDS));

export function isClipboardCommand(command: MenuCommand): boolean {
  return command === "cut" || command === "copy" || command === "paste";
}

export function pptxMenuCommandForInput(input: Key, system = process.platform): MenuCommand | undefined {
  const key = input.key.toLowerCase();
  const commands = COMMANDS_BY_KEY.get(key);
  if (!commands || input.type !== "keyDown" || input.alt) return undefined;
  const [plain, shifted = plain] = commands;
  const isMac = system === "darwin";
  const primary = isMac ? input.meta : input.control;
  const needsPrimary = isClipboardCommand(plain) || (isMac && MAC_CARET_KEYS.includes(key));
  if (!(needsPrimary ? primary : input.control || input.meta)) return undefined;
  return (input.shift ? shifted : plain) ?? undefined;
}

/**
 * All shortcuts of commands. The browser needs them in advance, so that it doesn't pass these keys to the page's
 * scripts.
 */
export function menuShortcuts(system = process.platform): Shortcut[] {
  const modifiers = [{ control: true }, { meta: true }, { control: true, meta: true }];
  return [...COMMANDS_BY_KEY.keys()]
    .flatMap((key) => modifiers.flatMap((held) => [false, true].map((shift) => ({ key, shift, ...held }))))
    .filter((shortcut) => pptxMenuCommandForInput({ type: "keyDown", ...shortcut }, system));
}

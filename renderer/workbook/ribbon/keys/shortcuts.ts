/** The keys that the view adds to those of the grid. */
import { type IS_MAC, isComposing } from "../../../ui-kit/index.ts";
import { textOfChord } from "../command.ts";

export type KeyPress = Pick<
  KeyboardEvent,
  | "key"
  | "code"
  | "ctrlKey"
  | "metaKey"
  | "altKey"
  | "shiftKey"
  | "repeat"
  | "isComposing"
  | "keyCode"
  | "defaultPrevented"
>;

interface KeyState {
  readonly busy: boolean;
  readonly modalOpen: boolean;
  readonly cellEditing: boolean;
  /** Whether the key was pressed in the grid. */
  readonly gridTarget: boolean;
  readonly isMac: typeof IS_MAC;
}

/** Some input tools send keys without a code. */
const CODE_OF_KEY: Readonly<Record<string, string>> = { "1": "Digit1", g: "KeyG", "`": "Backquote" };

export function hasPrimaryModifier({ ctrlKey, metaKey }: KeyPress, isMac: boolean): boolean {
  return isMac ? metaKey && !ctrlKey : ctrlKey && !metaKey;
}

/**
 * The name of a key with its modifiers, by its position on the keyboard: `Mod+Shift+KeyV`. Empty if other modifiers are
 * held.
 */
export function chordOf(press: KeyPress, isMac: boolean): string {
  const isFar = hasPrimaryModifier(press, isMac);
  if (!isFar && (press.ctrlKey || press.metaKey)) return "";
  const code = press.code || (CODE_OF_KEY[press.key] ?? press.key);
  return [isFar && "Mod", press.altKey && "Alt", press.shiftKey && "Shift", code].filter(Boolean).join("+");
}

/** Returns the id of the command for a key, with its choice. */
export function resolveGridShortcut(press: KeyPress, state: KeyState): string | undefined {
  if (state.busy || state.modalOpen || !state.gridTarget) return undefined;
  if (press.defaultPrevented || isComposing(press)) return undefined;
  const chord = chordOf(press, state.isMac);
  // Only Page Up and Page Down also work while they are held, and while a cell is being edited, which they complete.
  if ((press.repeat || state.cellEditing) && !/^(Alt\+)?Page(Up|Down)$/.test(chord)) return undefined;
  return textOfChord(chord) ?? (state.isMac ? textOfChord(chord.replace("Mod", "Cmd")) : undefined);
}

/** Ctrl+F1 hides everything but the ribbon's tabs, and Ctrl+Alt+K hides the names of its groups. */
export function ribbonShortcut(press: KeyPress, isMac: boolean): "toggle" | "compact" | undefined {
  if (press.repeat || press.shiftKey || isComposing(press)) return undefined;
  if (isMac) {
    if (!press.metaKey || !press.altKey || press.ctrlKey) return undefined;
    return press.code === "KeyR" ? "toggle" : press.code === "KeyK" ? "compact" : undefined;
  }
  if (!press.ctrlKey || press.metaKey) return undefined;
  if (press.key === "F1" && !press.altKey) return "toggle";
  return press.code === "KeyK" && press.altKey ? "compact" : undefined;
}

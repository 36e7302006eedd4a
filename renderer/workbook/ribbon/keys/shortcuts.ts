/** The view's own keys, on top of the grid's. */
import { type IS_MAC, isComposing } from "../../../ui-kit/index.ts";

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
  /** The key was meant for the grid. */
  readonly gridTarget: boolean;
  readonly isMac: typeof IS_MAC;
}

type Shortcut =
  | { readonly kind: "command"; readonly command: string }
  | { readonly kind: "dialog"; readonly dialog: "formatCells" | "goTo" };

/** Some input tools send keys without a code. */
const CODE_OF_KEY: Readonly<Record<string, string>> = { "1": "Digit1", g: "KeyG", "`": "Backquote" };

export function hasPrimaryModifier({ ctrlKey, metaKey }: KeyPress, isMac: boolean): boolean {
  return isMac ? metaKey && !ctrlKey : ctrlKey && !metaKey;
}

const runs = (command: string): Shortcut => ({ kind: "command", command });

export function resolveGridShortcut(press: KeyPress, state: KeyState): Shortcut | undefined {
  if (state.busy || state.modalOpen || state.cellEditing || !state.gridTarget) return undefined;
  if (press.defaultPrevented || isComposing(press)) return undefined;
  const code = press.code || (CODE_OF_KEY[press.key] ?? press.key);
  const step = code === "PageDown" ? 1 : code === "PageUp" ? -1 : 0;
  if (step && !press.metaKey && !press.ctrlKey && !press.shiftKey)
    return runs(`${press.altKey ? "page-col" : "page-row"}:${step}`);
  if (press.repeat) return undefined;
  const usual = USUAL[chordOf(press, code, state.isMac)] ?? resolveMove(press, code, state.isMac);
  if (usual) return runs(usual);
  if (hasPrimaryModifier(press, state.isMac) && !press.altKey) {
    const found = press.shiftKey ? withShift(code, state.isMac) : PLAIN[code];
    if (found) return found;
  }
  const chord = resolveFormatChord(press, state.isMac);
  return chord ? runs(chord) : undefined;
}

/** Keys that people bring along from other spreadsheets. */
const USUAL: Readonly<Record<string, string>> = {
  "Alt+ArrowDown": "choices-open",
  "Alt+Shift+ArrowRight": "outline-group",
  "Alt+Shift+ArrowLeft": "outline-ungroup",
  "Alt+Equal": "autofn:SUM",
  "Mod+Semicolon": "enter-now:date",
  "Mod+Shift+Semicolon": "enter-now:time",
  "Mod+PageDown": "sheet-step:1",
  "Mod+PageUp": "sheet-step:-1",
  "Shift+F11": "sheet-add",
  F5: "goto-open",
  F12: "save-as",
  "Mod+Digit9": "hide-rows",
  "Mod+Shift+Digit9": "show-rows",
  "Mod+Digit0": "hide-columns",
  "Mod+Shift+Digit0": "show-columns",
  "Mod+Shift+Equal": "insert-open",
  "Mod+NumpadAdd": "insert-open",
  "Mod+Minus": "delete-open",
  "Mod+NumpadSubtract": "delete-open",
};

function chordOf(press: KeyPress, code: string, isMac: boolean): string {
  const isFar = hasPrimaryModifier(press, isMac);
  if (!isFar && (press.ctrlKey || press.metaKey)) return "";
  return [isFar && "Mod", press.altKey && "Alt", press.shiftKey && "Shift", code].filter(Boolean).join("+");
}

/** Keys that lead to the ends of a row or the sheet, or select whole rows and columns. */
function resolveMove(press: KeyPress, code: string, isMac: boolean): string | undefined {
  const { shiftKey, altKey, ctrlKey, metaKey } = press;
  const isFar = hasPrimaryModifier(press, isMac);
  if (altKey || (!isFar && (ctrlKey || metaKey))) return undefined;
  if (code === "Space") return isFar === shiftKey ? undefined : isFar ? "select-columns" : "select-rows";
  const place = code === "Home" ? (isFar ? "sheet-start" : "row-start") : code === "End" && isFar && "sheet-end";
  return place ? `go-${place}${shiftKey ? ":extend" : ""}` : undefined;
}

const PLAIN: Readonly<Record<string, Shortcut>> = {
  Digit1: { kind: "dialog", dialog: "formatCells" },
  KeyG: { kind: "dialog", dialog: "goTo" },
  Backquote: runs("toggle-show-formulas"),
  Digit5: runs("strike"),
};

function withShift(code: string, isMac: boolean): Shortcut | undefined {
  if (code === "KeyT") return runs("autofn:SUM");
  if (code === "KeyL") return runs("filter-toggle");
  return code === "KeyF" && isMac ? runs("filter-toggle") : undefined;
}

const FORMAT_OF_KEY: Readonly<Record<string, string>> = {
  Backquote: "General",
  Digit1: "#,##0.00",
  Digit2: "Time",
  Digit3: "Short Date",
  Digit4: "Currency",
  Digit5: "0%",
  Digit6: "Scientific",
};

function resolveFormatChord(press: KeyPress, isMac: boolean): string | undefined {
  if (isMac && press.metaKey && press.altKey && !press.ctrlKey && !press.shiftKey)
    return press.code === "Digit0" ? "border:outer" : press.code === "Minus" ? "border:none" : undefined;
  if (!hasPrimaryModifier(press, isMac) || !press.shiftKey || press.altKey) return undefined;
  const format = FORMAT_OF_KEY[press.code];
  if (format) return `format:${format}`;
  return press.code === "Digit7" ? "border:outer" : press.code === "Minus" ? "border:none" : undefined;
}

/** Ctrl+F1 folds the ribbon away, and Ctrl+Alt+K shows its tabs only. */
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

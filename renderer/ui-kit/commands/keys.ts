import { type Command, isAvailable, textIn } from "./command.ts";

export type KeyPress = Pick<
  KeyboardEvent,
  "key" | "code" | "ctrlKey" | "metaKey" | "altKey" | "shiftKey" | "isComposing" | "keyCode"
>;

/**
 * The place in which a key was pressed: a text with or without formats, a control with keys of its own, or elsewhere.
 */
export type KeyPlace = "formatted" | "text" | "control" | "page";

export const IS_MAC = typeof navigator !== "undefined" && /Mac/.test(navigator.platform);

const KEY_OF_CODE: Readonly<Record<string, string>> = {
  Space: "space",
  Equal: "=",
  Minus: "-",
  BracketLeft: "[",
  BracketRight: "]",
  Comma: ",",
  Period: ".",
  Slash: "/",
  Semicolon: ";",
  Backslash: "\\",
};
const CARET_KEY = /^(Arrow\w+|Home|End|Backspace|Delete)$/;
const CONTROL_KEY = /^(Arrow\w+|Home|End|Enter|Tab| )$/;
const KEY_CAPS: Readonly<Record<string, string>> = {
  ArrowUp: "↑",
  ArrowDown: "↓",
  ArrowLeft: "←",
  ArrowRight: "→",
  Escape: "Esc",
};
const MAC_CAPS: Readonly<Record<string, string>> = { Ctrl: "⌃", Alt: "⌥", Shift: "⇧", Mod: "⌘" };

function partsOf(chord: string): { modifiers: string[]; key: string } {
  const modifiers = chord.split(/\+(?!$)/);
  return { key: modifiers.pop() ?? "", modifiers };
}

/**
 * Whether an input method handles the key. Its first key comes before the composition begins, and is only recognised by
 * its key code.
 */
export function isComposing(press: Pick<KeyPress, "isComposing" | "keyCode">): boolean {
  return press.isComposing || press.keyCode === 229;
}

/**
 * The names of the key: the typed character, and the label of the key if they differ because of Shift, Option or a
 * non-Latin layout.
 */
function namesOf(press: KeyPress): string[] {
  const typed = press.key.toLowerCase();
  if (/^[a-z]$/.test(typed)) return [typed];
  const engraved = KEY_OF_CODE[press.code] ?? /^(?:Key|Digit)(.)$/.exec(press.code)?.[1]?.toLowerCase();
  return engraved ? [typed, engraved] : [typed];
}

function matches(chord: string, press: KeyPress, mac: boolean): boolean {
  const { modifiers, key } = partsOf(chord);
  const has = (modifier: string) => modifiers.includes(modifier);
  // Most keyboards need Shift to type these at all.
  const impliesShift = /^[+<>?{}]$/.test(key);
  return (
    press.ctrlKey === (has("Ctrl") || (!mac && has("Mod"))) &&
    press.metaKey === (mac && has("Mod")) &&
    press.altKey === has("Alt") &&
    (impliesShift || press.shiftKey === has("Shift")) &&
    namesOf(press).includes(key.toLowerCase())
  );
}

export function isCopyKey(press: KeyPress): boolean {
  return matches("Mod+C", press, IS_MAC);
}

function belongsToText(press: KeyPress): boolean {
  if (/^F\d+$/.test(press.key)) return false;
  if (!(press.ctrlKey || press.metaKey) || CARET_KEY.test(press.key)) return true;
  return namesOf(press).some((name) => /^[acvxyz]$/.test(name));
}

export function commandForKey<State>(
  commands: readonly Command<State>[],
  press: KeyPress,
  state: State,
  place: KeyPlace,
  mac = IS_MAC,
): Command<State> | undefined {
  return commandsOfKey(commands, press, place, mac).find((command) => isAvailable(command, state));
}

/** The reason why the key has no effect at present, if its commands give one. */
export function whyNoCommand<State>(
  commands: readonly Command<State>[],
  press: KeyPress,
  state: State,
  place: KeyPlace,
  mac = IS_MAC,
): string | undefined {
  const reasons = commandsOfKey(commands, press, place, mac).flatMap(({ whyUnavailable }) => whyUnavailable ?? []);
  return reasons[0] && textIn(reasons[0], state);
}

function commandsOfKey<State>(commands: readonly Command<State>[], press: KeyPress, place: KeyPlace, mac: boolean) {
  if (isComposing(press)) return [];
  if (place === "control" && CONTROL_KEY.test(press.key) && !(press.ctrlKey || press.metaKey)) return [];
  return commands.filter(
    (command) => command.keys?.some((chord) => matches(chord, press, mac)) && actsIn(command, place, press),
  );
}

function actsIn<State>({ inTextFields }: Command<State>, place: KeyPlace, press: KeyPress): boolean {
  if (place !== "text" && place !== "formatted") return true;
  if (inTextFields === "formatted") return place === "formatted";
  return inTextFields ?? !belongsToText(press);
}

/** "Mod+Shift+Z" as people read it: "Ctrl+Shift+Z", or "⇧⌘Z". */
export function formatKeys(chord: string, mac = IS_MAC): string {
  const { modifiers, key } = partsOf(chord);
  const cap = KEY_CAPS[key] ?? key;
  if (!mac) return [...modifiers.map((modifier) => (modifier === "Mod" ? "Ctrl" : modifier)), cap].join("+");
  const signs = Object.entries(MAC_CAPS).map(([modifier, sign]) => (modifiers.includes(modifier) ? sign : ""));
  return signs.join("") + cap;
}

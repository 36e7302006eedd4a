/** Which part of what is written a model may reword. */
import { t } from "../texts.ts";

const TOKEN = /^\[\[(?:skill|quick_action):([^\]\n]+)\]\]/;
/** Nothing in an address can be worded better. */
const ADDRESSES = /^\s*(?:(?:https?:\/\/|www\.)\S+\s*)+$/i;

export interface PolishSplit {
  /** The chips and mentions that it begins with, and the blanks after them. They stay. */
  readonly prefix: string;
  readonly prompt: string;
  /** For people: why it can't be polished. */
  readonly disabledReason?: string;
  /** The chip that is all there is. */
  readonly capsuleOnlyLabel?: string;
}

export function splitPolishPrompt(value: string, mentionTexts: readonly string[]): PolishSplit {
  if (!value.trim()) return { prefix: "", prompt: "", disabledReason: t.polishEmpty() };
  if (ADDRESSES.test(value)) return { prefix: "", prompt: "", disabledReason: t.polishAddress() };
  const mentions = mentionTexts
    .map((text) => text.trim())
    .filter(Boolean)
    .sort((one, other) => other.length - one.length);
  const [whole, capsuleOnlyLabel] = TOKEN.exec(value.trim()) ?? [];
  if (capsuleOnlyLabel && whole === value.trim()) return { prefix: value, prompt: "", capsuleOnlyLabel };

  let end = 0;
  for (let next: string | undefined; ; end += next.length) {
    const rest = value.slice(end);
    const blank = /^\s*/.exec(rest)?.[0] ?? "";
    const after = rest.slice(blank.length);
    const token = TOKEN.exec(after)?.[0] ?? mentions.find((mention) => after.startsWith(mention));
    if (!token) {
      if (end > 0) end += blank.length;
      break;
    }
    next = blank + token;
  }
  const prefix = value.slice(0, end);
  const prompt = value.slice(end).trim();
  if (!prompt) return { prefix, prompt, disabledReason: t.polishEmpty() };
  const isMixed =
    /\[\[(?:skill|quick_action):[^\]\n]+\]\]/.test(prompt) || mentions.some((one) => prompt.includes(one));
  return { prefix, prompt, ...(isMixed && { disabledReason: t.polishMixed() }) };
}

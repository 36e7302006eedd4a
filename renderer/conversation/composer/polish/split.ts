/** Decides which part of a draft a model may reword. */
import { CHIPS, chipsIn } from "../../../../shared/conversation/index.ts";
import { escapeRegExp } from "../../../../shared/index.ts";
import { t } from "../texts.ts";

const ONE_CHIP = new RegExp(`^\\s*${CHIPS.source}\\s*$`);
/** Matches texts that consist of web addresses only, which can't be reworded. */
const ADDRESSES = /^\s*(?:(?:https?:\/\/|www\.)\S+\s*)+$/i;

export interface PolishSplit {
  /** The chips and mentions at the beginning, with the spaces after them. They stay as they are. */
  readonly prefix: string;
  readonly prompt: string;
  /** Says in words for people why the draft can't be polished. */
  readonly disabledReason?: string;
  /** The label of the chip, when the draft consists of one chip alone. */
  readonly capsuleOnlyLabel?: string;
}

export function splitPolishPrompt(value: string, mentionTexts: readonly string[]): PolishSplit {
  if (!value.trim()) return { prefix: "", prompt: "", disabledReason: t.polishEmpty() };
  if (ADDRESSES.test(value)) return { prefix: "", prompt: "", disabledReason: t.polishAddress() };
  const capsuleOnlyLabel = ONE_CHIP.exec(value)?.[2];
  if (capsuleOnlyLabel) return { prefix: value, prompt: "", capsuleOnlyLabel };
  const mentions = mentionTexts.flatMap((text) => text.trim() || []).sort((one, other) => other.length - one.length);
  const kept = [CHIPS.source, ...mentions.map(escapeRegExp)].join("|");
  const [prefix = ""] = new RegExp(`^(?:\\s*(?:${kept}))+\\s*`).exec(value) ?? [];
  const prompt = value.slice(prefix.length).trim();
  if (!prompt) return { prefix, prompt, disabledReason: t.polishEmpty() };
  const isMixed = chipsIn(prompt).length > 0 || mentions.some((one) => prompt.includes(one));
  return { prefix, prompt, ...(isMixed && { disabledReason: t.polishMixed() }) };
}

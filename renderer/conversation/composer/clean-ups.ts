/** Turns what people write in words into what the backend reads: agents' handles and skill chips. */
import { escapeRegExp } from "../../../shared/index.ts";

interface MentionOption {
  /** The agent's name, perhaps with a note in brackets at its end, which is ignored. */
  readonly label: string;
  readonly insert: string;
}

export function normalizeMentions(text: string, options: readonly MentionOption[]): string {
  return options.reduce((said, option) => {
    const insert = option.insert.trim();
    const label = option.label.replace(/\s*[(（][^()（）]*[)）]\s*$/, "").replace(/^\s*@?/, "@");
    if (!insert.startsWith("@") || label.toLowerCase() === insert.toLowerCase()) return said;
    return said.replace(new RegExp(`(?<!\\S)${escapeRegExp(label)}(?!\\S)`, "gi"), () => insert);
  }, text);
}

/** Turns "使用…技能" into the chip of that skill. Without a list of names, any word between the two counts as one. */
export function normalizeSkillPhrases(text: string, skillNames: readonly string[] = []): string {
  const names = skillNames.map((name) => name.trim()).filter(Boolean);
  const known = names.sort((one, other) => other.length - one.length).map(escapeRegExp);
  const name = skillNames.length > 0 ? known.join("|") || "(?!)" : "[^\\s，。；、,.!?！？]+?";
  return text.replace(new RegExp(`使用\\s*(${name})\\s*技能`, "g"), "[[skill:$1]]");
}

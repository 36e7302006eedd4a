/** What a person has written in words becomes what the backend reads: handles and skill tokens. */
import { escapeRegExp } from "../../../shared/index.ts";

interface MentionOption {
  /** It may end in a note in brackets. */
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

/** Without names, whatever stands between the two words is taken for one. */
export function normalizeSkillPhrases(text: string, skillNames: readonly string[] = []): string {
  const names = skillNames.map((name) => name.trim()).filter(Boolean);
  const known = names.sort((one, other) => other.length - one.length).map(escapeRegExp);
  const name = skillNames.length > 0 ? known.join("|") || "(?!)" : "[^\\s，。；、,.!?！？]+?";
  return text.replace(new RegExp(`使用\\s*(${name})\\s*技能`, "g"), "[[skill:$1]]");
}

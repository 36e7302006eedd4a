/** Chips in a message: the skills and the kind of work that it is to be answered with. */

/** With the kind and the name of each. */
export const CHIPS = /\[\[(skill|quick_action):([^\]\n]+)\]\]/g;

/** Those that the text begins with, and the blanks before them. */
export const LEADING_CHIPS = new RegExp(`^(?:\\s*${CHIPS.source})*`);

interface Chip {
  readonly isSkill: boolean;
  readonly name: string;
}

/** In the order of the text. */
export function chipsIn(text: string): Chip[] {
  return Array.from(text.matchAll(CHIPS), ([, kind, name = ""]) => ({ isSkill: kind === "skill", name: name.trim() }));
}

/** As people would read it aloud: chips say their names. */
export function withoutTokens(text: string): string {
  return text.replace(CHIPS, "$2");
}

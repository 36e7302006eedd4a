/** Chips in a message: the skills and the kind of work that it is to be answered with. */

/** Captures the kind and the name of each chip. */
export const CHIPS = /\[\[(skill|quick_action):([^\]\n]+)\]\]/g;

/** The chips at the beginning of a text, with the blanks before them. */
export const LEADING_CHIPS = new RegExp(`^(?:\\s*${CHIPS.source})*`);

interface Chip {
  readonly isSkill: boolean;
  readonly name: string;
}

/** Returns the chips in the order of the text. */
export function chipsIn(text: string): Chip[] {
  return Array.from(text.matchAll(CHIPS), ([, kind, name = ""]) => ({ isSkill: kind === "skill", name: name.trim() }));
}

/** Replaces each chip by its name, as people would read the text aloud. */
export function withChipsAsNames(text: string): string {
  return text.replace(CHIPS, "$2");
}

/** References that formulas put together as texts, for INDIRECT. */

const CELL = String.raw`\$?[a-z]{1,3}\$?\d+`;
const COLUMN = String.raw`\$?[a-z]{1,3}`;
const ROW = String.raw`\$?\d+`;
const AREA = new RegExp(`^(?:${CELL}(?::${CELL})?|${COLUMN}:${COLUMN}|${ROW}:${ROW})$`, "i");
/** A defined name, or a table with its columns, but no cell between two rows. */
const NAME = /^(?!\$?[a-z]{1,3}\$?\d+\.\d+$)[\p{L}_\\][^-+:,;\s]*$|\[/iu;

/** Whether a text names cells by their letters and numbers. */
export const namesCells = (text: string): boolean => AREA.test(text.slice(text.lastIndexOf("!") + 1));

/**
 * Whether a text may be a reference. A part of it is missing where it was joined with an empty cell, as in "B2:" and
 * "''!B2". `isByNumbers` stands for the style R1C1.
 */
export function isWholeReference(text: string, isByNumbers: boolean): boolean {
  const [, sheet, area = ""] = /^(?:(.*)!)?(.*)$/s.exec(text.trim()) ?? [];
  return sheet !== "" && sheet !== "''" && (isByNumbers || AREA.test(area) || NAME.test(area));
}

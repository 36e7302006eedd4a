/**
 * Handles the beginning of lines in lists that were typed without the list function: the spaces, the bullet or number,
 * and the tab.
 */

const START =
  /^(?<indent>[^\S\n]*)(?:(?<mark>[(（]?\d{1,3}[.．、)）](?!\d)|[•▪●◦■◆►➢‣]|[·–—*-](?=\s))(?<gap>[^\S\n]*))?/u;
const TABBED = /\t|\s{2}/;
/** A time, date or number in front of a line's words, as in an agenda. */
const LEAD = /^(?<lead>\S*\d\S*)(?<space>[^\S\n]+)/u;

/** Gives new lines the same indent as the old ones, whether the new text has one or not. */
export function setInLike(old: string, text: string): string {
  const lines = text.split("\n");
  const others = old.split("\n");
  return lines
    .map((line, at) => (at === 0 || lines.length === others.length ? startedLike(others[at] ?? "", line) : line))
    .join("\n");
}

function startedLike(old: string, line: string): string {
  if (line.trim() === "") return line;
  const { indent = "", mark = "", gap = "" } = START.exec(line)?.groups ?? {};
  const before = START.exec(old)?.groups ?? {};
  const isTabbed = mark !== "" && TABBED.test(before.gap ?? "");
  const words = line.slice((indent + mark + gap).length);
  return (before.indent || indent) + mark + (isTabbed ? before.gap : gap) + tabbedLike(old, words);
}

/** Puts the tab of "09:00\tWelcome" in place of the space that readers see there. */
function tabbedLike(old: string, words: string): string {
  const [{ lead = "", space = "" } = {}, { lead: oldLead = "", space: gap = "" } = {}] = [words, old].map(
    (text) => LEAD.exec(text)?.groups,
  );
  const shapeOf = (text: string) => text.replace(/\d+/g, "0");
  const isAlike = gap.includes("\t") && shapeOf(lead) === shapeOf(oldLead);
  return isAlike ? lead + gap + words.slice((lead + space).length) : words;
}

/** Removes a typed bullet or number, since a number changes when lines above it are removed. */
export function withoutMark(line: string): string {
  return line.replace(START, "");
}

/**
 * Puts figures together that were torn for want of room: in a cell too narrow for 46,250,000.00, word processors end the
 * line after 46,250,00. Likewise the numbers of accounts and identity cards.
 */
import { type Line, linesOf, textOf } from "./lines.ts";
import type { Run } from "./runs.ts";
import { endsInWord } from "./torn-words.ts";

/** In em: a cell's margins and one more digit, for which the line had no room. */
const MAX_ROOM = 2;
const MIN_LENGTH = 4;
/** In em. A struck figure and the one that replaces it stand closer together. */
const WORD_GAP = 0.2;

const AMOUNT = /^[-−]?(?:\d{1,3}(?:,\d{3})+|\d+)(?:\.\d{1,4})?%?$/;
/** Matches an amount, and the number of a person or a company. No list reads like these without its line breaks. */
const WHOLE = /^(?:[¥￥$€£]?\d{1,3}(?:,\d{3})+(?:\.\d\d)?|\d{8}(?:\d{9}[\dX]|(?=.*[A-Z])[\dA-Z]{10}))$/;
/** Matches the figures at the start of a line, which may be the end of an amount. */
const REST = /^[\d,.]+%?/;
/** Matches an amount with a single decimal, though it is large enough to have two. */
const CUT_SHORT = /(?:,\d{3}|\d{4})\.\d$/;
/**
 * Match the first lines of an account's number, which may be written in groups, and its last one. Quantities below each
 * other are shorter.
 */
const CODE = /^(?=.*\d)[\dA-Z]{8,}$/;
const GROUPS = /^\d{4}(?: \d{4})+$/;
const END = /^[\dA-Z]+(?: \d+)*$/;
const MIN_CODE = 12;
/** In em: the room that the next group would have needed. */
const GROUP = 2.5;

/** The runs of a cell of this width, of which `margins` are the empty parts at both sides. */
export function withWholeFigures(runs: readonly Run[], width: number, margins: number): readonly Run[] {
  if (runs.length < 2 || runs.some(({ isBlock, isRightToLeft }) => isBlock || isRightToLeft)) return runs;
  const lines = linesOf(runs);
  const code = codeIn(lines, width);
  if (code && lines[0]?.runs[0]) return [{ ...lines[0].runs[0], text: code }];
  const written: Run[] = [];
  let above: Line | undefined;
  for (const line of lines) {
    const [first, ...others] = line.runs;
    const start = written.at(-1);
    const isFull = above && !hasGaps(above) && width - (above.right - above.left) < MAX_ROOM * above.size;
    const [before, after] = [start?.text.trim() ?? "", first?.text.trim() ?? ""];
    const isOne = (isFull && isTorn(before, after)) || (above && endsInWord(before, above, line, width - margins));
    if (first && start && isOne) written.splice(-1, 1, { ...start, text: before + after }, ...others);
    else written.push(...line.runs);
    above = line;
  }
  return written;
}

/**
 * The number of an account, a person or a company that fills a cell and had to be wrapped. Its last line is shorter,
 * while numbers of their own below each other have the same length.
 */
function codeIn(lines: readonly Line[], width: number): string | undefined {
  const [first, last, before] = [lines[0], lines.at(-1), lines.slice(0, -1)];
  const texts = lines.map((line) => textOf([line]).trim());
  const isGrouped = GROUPS.test(texts[0] ?? "");
  const room = MAX_ROOM + (isGrouped ? GROUP : 0);
  const isFull = ({ left, right, size }: Line) => width - (right - left) < room * size;
  if (before.length > 0 && before.every(isFull) && WHOLE.test(texts.join(""))) return texts.join("");
  const isPart = (text: string, at: number) => (at < before.length ? (isGrouped ? GROUPS : CODE) : END).test(text);
  if (!first || !last || before.length === 0 || !before.every(isFull) || !texts.every(isPart)) return undefined;
  const { length } = texts.join("").replaceAll(" ", "");
  const isShorter = last.right - last.left < first.right - first.left - first.size / 3;
  return length >= MIN_CODE && isShorter ? texts.join(isGrouped ? " " : "") : undefined;
}

function hasGaps({ runs, size }: Line): boolean {
  return runs.some((run, at) => run.left - (runs[at - 1]?.right ?? run.left) > WORD_GAP * size);
}

/** Whether the second line goes on with the amount of the first, and has none of its own. */
function isTorn(first: string, second: string): boolean {
  const start = first.replace(/^[¥￥$€£]\s?/, "");
  const [rest = ""] = REST.exec(second) ?? [];
  if (start.length < MIN_LENGTH || !rest || /\.\d\d$/.test(start) || !AMOUNT.test(start + rest)) return false;
  return !isWhole(start) || !isWhole(rest) || (CUT_SHORT.test(start) && /^\d%?$/.test(rest));
}

function isWhole(figure: string): boolean {
  return AMOUNT.test(figure) && !/^0\d/.test(figure);
}

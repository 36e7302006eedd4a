/** Finds out which run each part of a new text continues, for example after a translation. */
import { escapeRegExp } from "../../../../shared/index.ts";
import { amountsIn } from "./amounts.ts";
import { type DressedRun, plainest, type Stretch, stretchesOf } from "./stretches.ts";

/** Punctuation marks that correspond to those of other scripts, if Unicode doesn't define that. */
const SAME_MARK: Readonly<Record<string, string>> = { "。": ".", "、": ",", "—": "–" };
const QUOTES = /[“”„«»「」『』]/;
/**
 * Matches the marks that divide a text, including tabs and line breaks. Marks within a word or a number don't count.
 */
const MARK = /(?!(?<=\p{Script=Latin})[-'’.](?=\p{Script=Latin})|(?<=\d)\p{P}(?=\d)|%)[\p{P}\n\t]/gu;
/** Matches characters of scripts that put spaces between words. */
const SPACED = "[\\p{N}\\p{Script=Latin}\\p{Script=Cyrillic}\\p{Script=Greek}]";
const OTHER_SCRIPT = /(?!\p{Script=Latin})\p{L}/u;
const LATIN_WORD = /\p{Script=Latin}[\p{Script=Latin}\p{N}]+/gu;
/** Matches the text between two names or numbers that belong together, such as the month or the dots of a date. */
const LINK = /^(?:\s*(?:\p{Script=Latin}+|[^\p{P}]{0,3})\s*|[-./])$/u;
const OUTER_MARKS = /^[\s\p{P}]+|(?![%‰])[\s\p{P}]+$/gu;

interface Span {
  readonly from: number;
  readonly to: number;
}

/** The old text and the new one. */
interface Rewording {
  readonly stretches: readonly Stretch[];
  readonly old: string;
  readonly text: string;
}

/**
 * Keeps the formats of highlighted text that is found again: repeated words, text between the same marks, such as the
 * beginning of "Costs: down by a tenth", and names and numbers. Everything else gets the plain format, since it is
 * unknown which of the new words to highlight.
 */
export function continuedRuns(runs: readonly DressedRun[], text: string): { text: string; srcRun: number }[] {
  const stretches = stretchesOf(runs);
  const rewording = { stretches, old: stretches.map((each) => each.text).join(""), text };
  if (text && text === rewording.old) return stretches.map(({ text, srcRun }) => ({ text, srcRun }));
  const plain = plainest(stretches);
  const found = new Map<number, readonly Span[]>();
  for (const find of [recurringMark, recurringWords, betweenMarks, namesAndFigures]) {
    for (const [at, { look, isMark }] of stretches.entries()) {
      if (found.has(at) || isMark !== (find === recurringMark)) continue;
      if (look === plain?.look && find !== betweenMarks) continue;
      const spans = find(rewording, at);
      if (spans.length > 0) found.set(at, spans);
    }
  }
  const rest = plainest(stretches.filter((_, at) => !found.has(at))) ?? plain;
  const sources = Array.from<number>({ length: text.length }).fill(rest?.srcRun ?? 0);
  // The ranges are applied in reverse order, since the first matches are the most reliable.
  for (const [at, spans] of [...found].reverse()) {
    for (const { from, to } of spans) sources.fill(stretches[at]?.srcRun ?? 0, from, to);
  }
  return asRuns(text, sources);
}

function asRuns(text: string, sources: readonly number[]) {
  const starts = sources.flatMap((srcRun, at) => (at === 0 || srcRun !== sources[at - 1] ? [{ srcRun, at }] : []));
  if (starts.length === 0) return [{ text, srcRun: 0 }];
  return starts.map(({ srcRun, at }, index) => ({ text: text.slice(at, starts[index + 1]?.at), srcRun }));
}

function startOf({ stretches }: Rewording, at: number): number {
  return stretches.slice(0, at).reduce((sum, { text }) => sum + text.length, 0);
}

/**
 * Finds a raised or lowered mark behind the same word, as in "CO2", or at the end of another one. The same number in
 * the text itself is no mark.
 */
function recurringMark(rewording: Rewording, at: number): Span[] {
  const { old, text, stretches } = rewording;
  const whole = stretches[at]?.text ?? "";
  const mark = whole.trim();
  const from = startOf(rewording, at) + whole.indexOf(mark);
  const word = new RegExp(`${SPACED}*$`, "u").exec(old.slice(0, from))?.[0] ?? "";
  const same = word && sameOccurrence(word + mark, old, from - word.length, text);
  const atWordEnd = new RegExp(`(?<=[^\\s\\p{N}])(?<!\\d[.,])${escapeRegExp(mark)}(?![\\p{L}\\p{N}])`, "gu");
  const [places, others] = [old, text].map((where) => [...where.matchAll(atWordEnd)].map(({ index }) => index));
  const found = typeof same === "number" ? same + word.length : others?.[places?.indexOf(from) ?? -1];
  return found === undefined ? [] : [{ from: found, to: found + mark.length }];
}

/** Finds repeated words. If only a part of a word is highlighted, as in "CO2", the whole word has to be repeated. */
function recurringWords(rewording: Rewording, at: number): Span[] {
  const { old, text, stretches } = rewording;
  const whole = stretches[at]?.text ?? "";
  const words = whole.replace(OUTER_MARKS, "");
  if (words.length < 2 && !/\d/.test(words)) return [];
  const from = startOf(rewording, at) + whole.indexOf(words);
  const to = from + words.length;
  const before = new RegExp(`${SPACED}*$`, "u").exec(old.slice(0, from))?.[0] ?? "";
  const after = new RegExp(`^${SPACED}*`, "u").exec(old.slice(to))?.[0] ?? "";
  const isCut = (one: string, other: string) => new RegExp(`${SPACED}{2}`, "u").test(one.slice(-1) + other.charAt(0));
  const [start, end] = [isCut(before, words) ? before : "", isCut(words, after) ? after : ""];
  const sought = start + words + end;
  const found = sameOccurrence(sought, old, from - start.length, text);
  if (found === undefined) return [];
  const span = { from: found + start.length, to: found + start.length + words.length };
  return [withOuterMarks(span, text, whole, whole.indexOf(words), words.length)];
}

/** Extends a repeated word by the marks around it that are repeated, too, such as the brackets of "(1)". */
function withOuterMarks({ from, to }: Span, text: string, whole: string, place: number, length: number): Span {
  const isSame = (at: number) => text[from + at] !== undefined && text[from + at] === whole[place + at];
  let [before, after] = [0, length];
  while (place - before > 0 && isSame(-before - 1)) before++;
  while (place + after < whole.length && isSame(after)) after++;
  return { from: from - before, to: Math.max(to, from + after) };
}

/** The position in the new text of the occurrence that corresponds to the one in the old text. */
function sameOccurrence(words: string, old: string, place: number, text: string): number | undefined {
  const [first, last] = [words.charAt(0), words.slice(-1)];
  const isSpaced = (character: string) => new RegExp(SPACED, "u").test(character);
  const open = isSpaced(first) ? `(?<!${SPACED}|\\d[.,])` : "";
  const close = isSpaced(last) ? `(?!${SPACED}|[.,]\\d)` : "";
  const occurrencesIn = (where: string) =>
    [...where.matchAll(new RegExp(`${open}${escapeRegExp(words)}${close}`, "giu"))].map(({ index }) => index);
  const places = occurrencesIn(text);
  return places[occurrencesIn(old).indexOf(place)] ?? places[0];
}

function betweenMarks(rewording: Rewording, at: number): Span[] {
  const [from, to] = [cutBefore(rewording, at), cutBefore(rewording, at + 1)];
  return from !== undefined && to !== undefined && from < to ? [{ from, to }] : [];
}

/** The position in the new text of the mark after which a highlighted part of the old text begins. */
function cutBefore(rewording: Rewording, at: number): number | undefined {
  const { stretches, old, text } = rewording;
  if (at === 0) return 0;
  if (at === stretches.length) return text.length;
  const start = startOf(rewording, at);
  const [last, next] = [old.slice(0, start).search(/[^ ] *$/u), start + old.slice(start).search(/[^ ]/u)];
  const marks = marksIn(old);
  const mark = marks.find((each) => each.at === last) ?? marks.find((each) => each.at === next);
  if (!mark) return undefined;
  const alike = marks.filter(({ kind }) => kind === mark.kind);
  const others = marksIn(text).filter(({ kind }) => kind === mark.kind);
  const place = alike.indexOf(mark);
  const isLast = at === stretches.length - 1 && place === alike.length - 1;
  const isFirst = at === 1 && place === 0;
  const same =
    alike.length === others.length ? others[place] : isFirst ? others[0] : isLast ? others.at(-1) : undefined;
  const cut = same && (mark.at === last ? same.at + 1 : same.at);
  return cut && cut < text.length ? cut : undefined;
}

function marksIn(text: string): { at: number; kind: string }[] {
  return [...text.matchAll(MARK)].map(({ 0: mark, index }) => ({
    at: index,
    kind: QUOTES.test(mark) ? '"' : (SAME_MARK[mark] ?? mark.normalize("NFKC")),
  }));
}

/** Finds names and numbers. Latin words in a text of another script count as names. */
function namesAndFigures(rewording: Rewording, at: number): Span[] {
  const { stretches, old, text } = rewording;
  const words = stretches[at]?.text ?? "";
  const isNamed = OTHER_SCRIPT.test(old) || OTHER_SCRIPT.test(text);
  const names = (isNamed ? (words.match(LATIN_WORD) ?? []) : []).flatMap((name) => {
    const from = sameOccurrence(name, "", 0, text);
    return from === undefined ? [] : [{ from, to: from + name.length }];
  });
  return joined([...sameFigures(rewording, at), ...names], text);
}

/**
 * Finds the numbers that replace the old ones. If none is the same, as for a new year, they are matched by their order.
 */
function sameFigures(rewording: Rewording, at: number): Span[] {
  const [old, others] = [amountsIn(rewording.old), amountsIn(rewording.text)];
  const [start, end] = [startOf(rewording, at), startOf(rewording, at + 1)];
  const own = old.filter(({ from, to }) => from < end && to > start);
  const same = own.flatMap(({ value }) => others.find((other) => other.value === value) ?? []);
  if (same.length > 0 || old.length !== others.length) return same;
  return own.flatMap((figure) => others[old.indexOf(figure)] ?? []);
}

/** Joins adjacent ranges if there is only a word or a dot between them, which was highlighted as well. */
function joined(spans: readonly Span[], text: string): Span[] {
  const whole: Span[] = [];
  for (const { from, to } of [...spans].sort((a, b) => a.from - b.from)) {
    const last = whole.at(-1);
    if (last && LINK.test(text.slice(last.to, from)))
      whole[whole.length - 1] = { from: last.from, to: Math.max(to, last.to) };
    else whole.push({ from, to });
  }
  return whole;
}

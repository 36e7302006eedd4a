/** The numbers by which the entries of a row are counted, such as "1", "02", "第3步", "B" or "②". */
import { hasText, type NodeInfo } from "../../analysis/index.ts";

/** The signs by which entries are counted besides figures. The first one counts the first entry. */
const SIGNS = [
  ..."ABCDEFGHIJKLMNOPQRSTUVWXYZ abcdefghijklmnopqrstuvwxyz 一二三四五六七八九十 甲乙丙丁戊己庚辛壬癸".split(" "),
  ..."①②③④⑤⑥⑦⑧⑨⑩⑪⑫ ❶❷❸❹❺❻❼❽❾❿ ⅠⅡⅢⅣⅤⅥⅦⅧⅨⅩⅪⅫ".split(" "),
].map((signs) => [...signs]);

/** A way to count, with the signs or figures in its second group. */
interface Counting {
  readonly pattern: RegExp;
  placeOf(sign: string): number;
  signOf(value: number, like: string): string;
}

const COUNTINGS: readonly Counting[] = [
  {
    pattern: countedBy("\\d{1,2}"),
    placeOf: Number,
    signOf: (value, like) => String(value).padStart(like.length, "0"),
  },
  ...[...SIGNS, "I II III IV V VI VII VIII IX X XI XII".split(" ")].map(
    (signs): Counting => ({
      pattern: countedBy(signs.join("|")),
      placeOf: (sign) => signs.indexOf(sign) + 1,
      signOf: (value) => signs[value - 1] ?? String(value),
    }),
  ),
];

/**
 * A word in front of the number may be more than a counter: "Q3" stays the third quarter in any place. A sign or word
 * behind it is a unit, as in "81%" or "3天", unless the number is that of an entry, as in "第3步".
 */
function countedBy(sign: string): RegExp {
  const unit = `(?:(?<=^第(?:${sign}))\\p{Script=Han}{1,2}|[.。．、:：)）\\]】]{1,2})?`;
  return new RegExp(`^([^\\d\\p{Script=Latin}]{0,2})(${sign})(${unit})$`, "u");
}

/**
 * A number in front of other words, such as "05 ", "5. ", "Step 5: " or "第5步 ". Without any of these signs, as in
 * "5 days", it is a quantity.
 */
const NUMBERED =
  /^\s*(?:(?:(\d{1,2})|\p{L}+\s*(\d{1,2})(?:\s*\p{Script=Han})?)(?:\s*[.。．、:：)）|｜]\s*(?!\d)|\s+[-–—]\s+)|(0\d)\s+|第\s*(\d{1,2})\s*\p{Script=Han}\s+)/u;

/**
 * A heading that begins with its number, such as "2. Plan", "02 Plan" or "2 调研诊断", and its first letter. Without a sign
 * or zero, most numbers in front of a word are quantities, but Chinese units are shorter.
 */
const HEADING = /^(\d{1,2})(?:\s*[.．、:：)）|｜]\s*(?!\d)|(?<=^0\d)\s+|\s+(?=\p{Script=Han}{3}))(\S)/u;

export interface EntryNumbers {
  /** The element with the number of each entry. An agent may have deleted one before the rest of its entry. */
  readonly infos: readonly (NodeInfo | undefined)[];
  /** The number of the entry at a place in the row. */
  textAt(place: number): string;
  /** The words of an entry at a place without its number, unless the other entries also have theirs in front. */
  withoutNumber(words: string, place: number): string;
}

/** Undefined if the entries aren't counted. `entries` has the elements of each. */
export function entryNumbers(entries: readonly (readonly NodeInfo[])[]): EntryNumbers | undefined {
  for (const counting of COUNTINGS) {
    const numbers = numbersIn(entries, counting);
    if (numbers) return numbers;
  }
  return undefined;
}

function numbersIn(
  entries: readonly (readonly NodeInfo[])[],
  { pattern, placeOf, signOf }: Counting,
): EntryNumbers | undefined {
  const infos = entries.map((own) => own.find((info) => hasText(info) && pattern.test(info.text.trim())));
  const parts = infos.flatMap((info, at) => {
    const [, before = "", sign = "", after = ""] = (info && pattern.exec(info.text.trim())) ?? [];
    return info ? { before, sign, after, first: placeOf(sign) - at } : [];
  });
  const [model] = parts;
  const isCounting = parts.every(({ first, before }) => first === model?.first && before === model.before);
  if (!model || !isCounting || parts.length < Math.max(2, entries.length - 1)) return undefined;
  const { before, sign, after, first } = model;
  // A letter that is all that an entry says is its name.
  if (!/\d/.test(sign) && entries.every((own) => own.filter(hasText).length <= 1)) return undefined;
  const isOwn = (words: string, place: number) => numberBefore(words) === first + place;
  const isRepeated = entries.every((own, at) => own.some(({ text }) => isOwn(text, at)));
  return {
    infos,
    textAt: (place) => before + signOf(first + place, sign) + after,
    withoutNumber: (words, place) => (isOwn(words, place) && !isRepeated ? words.replace(NUMBERED, "") : words),
  };
}

/** The headings that count the entries from 1. Undefined if there are none. `entries` has the elements of each. */
export function numberedHeadings(entries: readonly (readonly NodeInfo[])[]): NodeInfo[] | undefined {
  const headings = entries.flatMap(
    (infos, at) => infos.find(({ text }) => !text.includes("\n") && Number(HEADING.exec(text)?.[1]) === at + 1) ?? [],
  );
  // Quantities and dates go on alike: "1. Quartal", "2. Quartal".
  const letters = new Set(headings.map(({ text }) => HEADING.exec(text)?.[2]));
  return headings.length === entries.length && letters.size > 1 ? headings : undefined;
}

export function isNumberedHeading(text: string): boolean {
  return HEADING.test(text);
}

/** A heading that begins with its number, for an entry at another place. */
export function headingAt({ text }: Pick<NodeInfo, "text">, place: number): string {
  return text.replace(/^\d+/, (digits) => String(place + 1).padStart(digits.length, "0"));
}

function numberBefore(words: string): number {
  return Number(NUMBERED.exec(words)?.slice(1).find(Boolean));
}

/** The numbers by which the entries of a row are counted, such as "1", "02" or "第3步". */
import { hasText, type NodeInfo } from "../../analysis/index.ts";

/**
 * A word in front of the number may be more than a counter: "Q3" stays the third quarter in any place. A sign or word
 * behind it is a unit, as in "81%" or "3天", unless the number is that of an entry, as in "第3步".
 */
const NUMBER =
  /^([^\d\p{Script=Latin}]{0,2})(\d{1,2})((?:(?<=^第\d{1,2})\p{Script=Han}{1,2}|[.。．、:：)）\]】]{1,2})?)$/u;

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
  /** The element with the number of each entry. */
  readonly infos: readonly NodeInfo[];
  /** The number of the entry at a place in the row. */
  textAt(place: number): string;
  /** The words of an entry at a place without its number, unless the other entries also have theirs in front. */
  withoutNumber(words: string, place: number): string;
}

/** Undefined if the entries aren't counted. `entries` has the elements of each. */
export function entryNumbers(entries: readonly (readonly NodeInfo[])[]): EntryNumbers | undefined {
  const found = entries.map((infos) => infos.find((info) => hasText(info) && NUMBER.test(info.text.trim())));
  const infos = found.flatMap((info) => info ?? []);
  const parts = infos.map(({ text }) => NUMBER.exec(text.trim()) ?? []);
  const [, before = "", digits = "", after = ""] = parts[0] ?? [];
  const first = Number(digits);
  const isCounting = parts.every((part, at) => Number(part[2]) === first + at && part[1] === before);
  if (infos.length < 2 || infos.length < entries.length || !isCounting) return undefined;
  const isOwn = (words: string, place: number) => numberBefore(words) === first + place;
  const isRepeated = entries.every((own, at) => own.some(({ text }) => isOwn(text, at)));
  return {
    infos,
    textAt: (place) => before + String(first + place).padStart(digits.length, "0") + after,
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

/** A heading that begins with its number, for an entry at another place. */
export function headingAt({ text }: NodeInfo, place: number): string {
  return text.replace(/^\d+/, (digits) => String(place + 1).padStart(digits.length, "0"));
}

function numberBefore(words: string): number {
  return Number(NUMBERED.exec(words)?.slice(1).find(Boolean));
}

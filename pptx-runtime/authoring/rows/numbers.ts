/** The numbers by which the entries of a row are counted, such as "1", "02" or "第3步". */
import { hasText, type NodeInfo } from "../../analysis/index.ts";

/** A word in front of the number may be more than a counter: "Q3" stays the third quarter in any place. */
const NUMBER = /^([^\d\p{Script=Latin}]{0,2})(\d{1,2})(\D{0,2})$/u;

export interface EntryNumbers {
  /** The element with the number of each entry. */
  readonly infos: readonly NodeInfo[];
  /** The number of the entry at a place in the row. */
  textAt(place: number): string;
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
  return { infos, textAt: (place) => before + String(first + place).padStart(digits.length, "0") + after };
}

/**
 * Provides the widths of letters in em. They are measured on the page or, for letters that it doesn't contain,
 * estimated.
 */
import { sumOf } from "../../../shared/index.ts";
import { isWide } from "./lines.ts";

/** The widths of the characters that a page contains. */
export type Widths = ReadonlyMap<string, number>;

/** The estimated widths of Latin letters. The first match counts. */
const LATIN: readonly (readonly [RegExp, number])[] = [
  [/[.,:;'|!iljI ()·]/, 0.3],
  [/[%‰mwMW]/, 0.9],
  [/[A-Z]/, 0.67],
];
const USUAL = 0.55;
const UNKNOWN: Widths = new Map();

export function letterWidth(letter: string, measured = UNKNOWN): number {
  return measured.get(letter) ?? (isWide(letter) ? 1 : (LATIN.find(([letters]) => letters.test(letter))?.[1] ?? USUAL));
}

export function textWidth(text: string, measured?: Widths): number {
  return sumOf([...text].map((letter) => letterWidth(letter, measured)));
}

/** Functions such as LEFTB, which count a Chinese character as two bytes. The engine's own count wrongly. */
import {
  ArrayValueObject,
  type BaseFunction,
  type BaseValueObject,
  NumberValueObject,
  StringValueObject,
} from "@univerjs/engine-formula";
import { byteLength, sliceBytes } from "../formulas/index.ts";
import { corrected, searchInCapitals } from "./corrected-functions.ts";
import { textOf } from "./values.ts";
import { WILDCARD, wildcards } from "./wildcards.ts";

/** Cuts a text, or replaces a part of it by `added`. */
type Cut = (text: string, numbers: readonly number[], added: string) => string;

const CUTS: Readonly<Record<string, Cut>> = {
  LEFTB: (text, [count = 1]) => sliceBytes(text, 0, count),
  RIGHTB: (text, [count = 1]) => sliceBytes(text, byteLength(text) - count),
  MIDB: (text, [start = 1, count = 0]) => sliceBytes(text, start - 1, start - 1 + count),
  REPLACEB: (text, [start = 1, count = 0], added) =>
    sliceBytes(text, 0, start - 1) + added + sliceBytes(text, start - 1 + count),
};

/** Replaces how a function cuts texts. The engine's own function still handles errors and all other arguments. */
const correctCut = (cut: Cut) => (own: BaseFunction) =>
  corrected(own, (calculate) => (text, ...others) => {
    const result = calculate(text, ...others);
    const isSingle = ![text, ...others].some((one) => one instanceof ArrayValueObject);
    if (!isSingle || (result as BaseValueObject).isError() || !text.isString()) return result;
    const numbers = others.slice(0, 2).map((one) => Math.floor(Number(one.getValue())));
    const [, , added] = others;
    return numbers.some(Number.isNaN)
      ? result
      : StringValueObject.create(cut(textOf(text), numbers, added ? textOf(added) : ""));
  });

/**
 * Corrects SEARCHB, where a question mark stands for a single byte. People use that to find the first digit after
 * Chinese text. The engine also counts each "ß" as two characters.
 */
const correctSearch = (own: BaseFunction) =>
  corrected(own, (calculate) => (find, within, ...start) => {
    const isPlain =
      start.length === 0 && ![find, within].some((one) => one instanceof ArrayValueObject || one.isError());
    const wanted = isPlain ? textOf(find) : "";
    const search = WILDCARD.test(wanted)
      ? wildcards(wanted, { anyCharacter: "[\\0-\\xff]" })
      : searchInCapitals(wanted);
    const at = wanted ? search(textOf(within)) : -1;
    return at < 0
      ? calculate(find, within, ...start)
      : NumberValueObject.create(byteLength(textOf(within).slice(0, at)) + 1);
  });

export const BYTE_FUNCTIONS = [
  ...Object.entries(CUTS).map(([name, cut]) => ({ name, correct: correctCut(cut) })),
  { name: "SEARCHB", correct: correctSearch },
];

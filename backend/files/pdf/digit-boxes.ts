/** Joins the digits of numbers that are written into the boxes of a form, with one digit in each box. */
import { type Box, isWithin } from "./geometry.ts";
import { joinedWords, type PlacesIn, wordsOf } from "./letter-places.ts";
import { type Rule, rulesOf } from "./rules.ts";
import type { Run } from "./runs.ts";

/**
 * In em: the maximum height and width of such a box. The sides of table cells are longer, since they continue in the
 * rows above and below.
 */
const MAX_HEIGHT = 2.2;
const MAX_WIDTH = 3;
/** In points: the maximum distance between two parts of the same line. */
const TOUCHING = 1;
/**
 * In points: the maximum distance between two rows of a table whose cells have separate frames. The boxes of two
 * numbers are further apart.
 */
const MAX_SPACING = 2;
/** A page with more short lines is a drawing. */
const MAX_SIDES = 2000;

const DIGIT = /^[\dA-Z]$/;
/** The digits of a scale on which people choose one, as in questionnaires. They aren't a number. */
const SCALE = "0123456789";

interface Digit {
  readonly run: Run;
  readonly box: Box;
}

interface Written {
  readonly runs: readonly Run[];
  readonly rules: readonly Box[];
}

/**
 * Returns the runs with the joined numbers, and the lines without the boxes, which would otherwise be taken for the
 * cells of a table.
 */
export function withWholeNumbers(runs: readonly Run[], rules: readonly Box[], placesIn: PlacesIn): Written {
  const highest = MAX_HEIGHT * Math.max(...runs.map(({ size }) => size));
  const { columns } = rulesOf(rules, TOUCHING);
  const sides = columns.filter(({ from, to }) => to - from < highest);
  if (sides.length < 2 || sides.length > MAX_SIDES) return { runs, rules };
  const pieces = runs.flatMap((run) => piecesOf(run, sides, placesIn));
  const numbers = numbersOf(pieces, sides).filter((number) => !number.some(({ box }) => isCell(box, columns)));
  if (numbers.length === 0) return { runs, rules };
  const digits = new Set(numbers.flat().map(({ run }) => run));
  const boxes = numbers.flat().map(({ box }) => box);
  return {
    runs: [
      ...pieces.filter((run) => !digits.has(run)),
      ...numbers.flatMap((number) => {
        const [first, last] = [number[0], number.at(-1)];
        return first && last
          ? [{ ...first.run, text: textOf(number), left: first.box.left, right: last.box.right }]
          : [];
      }),
    ],
    rules: rules.filter((rule) => !boxes.some((box) => isWithin(rule, box))),
  };
}

/** Whether there is another box right above or below, as in a table. */
function isCell({ left, top, bottom }: Box, columns: readonly Rule[]): boolean {
  return columns.some(({ at, from, to }) => {
    const distance = Math.max(from - bottom, top - to);
    return Math.abs(at - left) <= TOUCHING && 0 <= distance && distance < MAX_SPACING;
  });
}

function isBeside({ from, to }: Rule, { baseline, size }: Run): boolean {
  return from < baseline - size / 3 && baseline - size / 3 < to && to - from < MAX_HEIGHT * size;
}

/** Separates digits in boxes that the PDF reader has joined with each other, or with a word beside them. */
function piecesOf(run: Run, sides: readonly Rule[], placesIn: PlacesIn): readonly Run[] {
  if (run.isBlock || run.isRightToLeft || !run.text.trim().includes(" ")) return [run];
  const words = wordsOf(run, placesIn);
  const isOther = (word: Run) => !digitOf(word, sides);
  const [first, last] = [words.findIndex(isOther), words.findLastIndex(isOther)];
  if (first < 0) return words;
  if (first === 0 && last === words.length - 1) return [run];
  return [...words.slice(0, first), ...joinedWords(words.slice(first, last + 1)), ...words.slice(last + 1)];
}

function numbersOf(runs: readonly Run[], sides: readonly Rule[]): Digit[][] {
  const numbers: Digit[][] = [];
  const digits = runs.flatMap((run) => digitOf(run, sides) ?? []);
  const gapBetween = (one: Digit | undefined, other: Digit | undefined) =>
    one && other ? other.box.left - one.box.right : undefined;
  for (const digit of digits.sort(inOrder)) {
    const number = numbers.at(-1);
    const last = number?.at(-1);
    const gap = gapBetween(last, digit) ?? 0;
    const usual = gapBetween(number?.at(-2), last) ?? gap;
    const isNext =
      last &&
      Math.abs(last.run.baseline - digit.run.baseline) < 1 &&
      Math.abs(gap - usual) < 1 &&
      Math.abs(gap) < digit.run.size / 2;
    if (number && isNext) number.push(digit);
    else numbers.push([digit]);
  }
  return numbers.filter((number) => number.length > 1 && !SCALE.includes(textOf(number)));
}

function inOrder(one: Digit, other: Digit): number {
  const below = one.run.baseline - other.run.baseline;
  return Math.abs(below) < 1 ? one.box.left - other.box.left : below;
}

function textOf(number: readonly Digit[]): string {
  return number.map(({ run }) => run.text.trim()).join("");
}

/** Finds the box around a digit. Undefined if the run is another text, or if the digit has no box of its own. */
function digitOf(run: Run, sides: readonly Rule[]): Digit | undefined {
  if (!DIGIT.test(run.text.trim())) return undefined;
  const middle = (run.left + run.right) / 2;
  const near = sides.filter((side) => isBeside(side, run) && Math.abs(side.at - middle) < (MAX_WIDTH / 2) * run.size);
  const left = near.filter(({ at }) => at < middle).sort((one, other) => other.at - one.at)[0];
  const right = near.filter(({ at }) => at > middle).sort((one, other) => one.at - other.at)[0];
  return left && right && { run, box: { left: left.at, top: left.from, right: right.at, bottom: left.to } };
}

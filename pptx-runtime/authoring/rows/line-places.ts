/**
 * Finds the text of an entry in which each line of a new one belongs. A line takes the place of one that is like it in
 * another entry: a figure that of a figure, a sentence that of a sentence.
 */
import { sumOf } from "../../../shared/index.ts";
import { bestBy, latinLength } from "../../analysis/index.ts";
import { isFigure } from "../drawn/fitted-texts.ts";

/** How unlike two lines are if only one has figures or begins with a typed mark, and if one is longer. */
const UNLIKE = { figure: 1, mark: 1, length: 0.4, mostLength: 0.8 };
/** The cost of each line that is added or missing. Lists differ in their lengths, but other texts rarely. */
const UNEQUAL = { list: 0.3, single: 0.8 };
/** The value of the same words where all entries have these, such as on a button, and the cost of others. */
const SHARED = { same: 1, other: 0.3 };
/** The cost of an order in which the texts aren't read. */
const REORDERED = 1.2;
/** The cost of having no line in the text in whose place the entry was drawn. */
const ELSEWHERE = 1;

/** A check mark or another sign in front of a line. */
const MARK = /^\s*([^\p{L}\p{N}\s])\s/u;

/** The lines of each text of an entry, in the order in which the texts are read. */
export type EntryLines = readonly (readonly string[])[];

/** A line that another entry has, and what is against new lines in its place. */
interface Line {
  /** The index of its text. */
  readonly text: number;
  /** How unlike each new line is. */
  readonly unlike: readonly number[];
  /** The cost of each further line in the same place, and of none. */
  readonly more: number;
  readonly less: number;
}

/** A text for each new line, and what is against this. */
interface Way {
  readonly cost: number;
  readonly places: readonly number[];
}

/**
 * The index of the text for each line, by what the other entries have there. `start` is the index of the text in whose
 * place the new entry was drawn.
 */
export function placesOf(lines: readonly string[], entries: readonly EntryLines[], start = -1): readonly number[] {
  const orders = ordersOf([...(entries[0]?.keys() ?? [])]);
  const ways = entries.flatMap((entry) => {
    const texts = entry.map((_, text) => linesOf(entry, text, entries, lines));
    return orders.flatMap((order, at) => {
      const way = cheapestWay(
        lines.length,
        order.flatMap((text) => texts[text] ?? []),
      );
      const elsewhere = start < 0 || way?.places.includes(start) ? 0 : ELSEWHERE;
      return way ? [{ ...way, cost: way.cost + (at === 0 ? 0 : REORDERED) + elsewhere }] : [];
    });
  });
  return bestBy(ways, ({ cost }) => -cost)?.places ?? [];
}

/** Whether another entry could also have its lines in these places: one in each text, and several only in lists. */
export function areUsual(places: readonly number[], entries: readonly EntryLines[]): boolean {
  return [...(entries[0]?.keys() ?? [])].every((text) => {
    const count = places.filter((place) => place === text).length;
    return count === 1 || (count === 0 ? isShared(text, entries) : isList(text, entries));
  });
}

function isList(text: number, entries: readonly EntryLines[]): boolean {
  return entries.some((entry) => (entry[text]?.length ?? 0) > 1);
}

/** Whether all entries have the same words there. */
function isShared(text: number, entries: readonly EntryLines[]): boolean {
  return entries.length > 1 && new Set(entries.map((entry) => entry[text]?.join("\n"))).size === 1;
}

/** The order in which the texts are read, and those in which one of them is elsewhere. */
function ordersOf(texts: readonly number[]): (readonly number[])[] {
  const moved = texts.flatMap((text) => {
    const others = texts.filter((other) => other !== text);
    return texts.flatMap((place) => (place === text ? [] : [others.toSpliced(place, 0, text)]));
  });
  return [texts, ...moved];
}

function linesOf(entry: EntryLines, text: number, entries: readonly EntryLines[], lines: readonly string[]): Line[] {
  const isKept = isShared(text, entries);
  const more = isList(text, entries) ? UNEQUAL.list : UNEQUAL.single;
  return (entry[text] ?? []).map((words) => ({
    text,
    unlike: lines.map((line) => unlikeness(line, words, isKept)),
    more,
    less: isKept ? 0 : more,
  }));
}

/** Lets each new line take the place of an old one, in their order. Several may take the same place, or none. */
function cheapestWay(count: number, old: readonly Line[]): Way | undefined {
  const leavingOut = (from: number, to?: number) => sumOf(old.slice(from, to).map(({ less }) => less));
  // The cheapest way for the lines so far if the last of them is in the place of each old one.
  let ways: readonly Way[] = [];
  for (let line = 0; line < count; line++) {
    const before = ways;
    ways = old.map(({ text, unlike, more }, place): Way => {
      const starts =
        line === 0
          ? [{ cost: leavingOut(0, place), places: [] }]
          : before.slice(0, place + 1).map(({ cost, places }, last) => ({
              cost: cost + (last === place ? more : leavingOut(last + 1, place)),
              places,
            }));
      const { cost, places } = bestBy(starts, (start) => -start.cost) ?? { cost: 0, places: [] };
      return { cost: cost + (unlike[line] ?? 0), places: [...places, text] };
    });
  }
  const whole = ways.map(({ cost, places }, last) => ({ cost: cost + leavingOut(last + 1), places }));
  return bestBy(whole, ({ cost }) => -cost);
}

function unlikeness(line: string, words: string, isKept: boolean): number {
  // "Day 5" is like "Day 4".
  if (patternOf(line) === patternOf(words)) return isKept ? -SHARED.same : 0;
  const longer = Math.abs(Math.log(Math.max(1, latinLength(line)) / Math.max(1, latinLength(words))));
  return (
    UNLIKE.figure * Math.abs(figuresIn(line) - figuresIn(words)) +
    (MARK.exec(line)?.[1] === MARK.exec(words)?.[1] ? 0 : UNLIKE.mark) +
    Math.min(UNLIKE.mostLength, UNLIKE.length * longer) +
    (isKept ? SHARED.other : 0)
  );
}

/** How much of a line is figures, from 0 to 1: all of an amount with its unit, and of a dash that stands for one. */
function figuresIn(line: string): number {
  const letters = line.match(/\p{L}/gu)?.length ?? 0;
  const digits = line.match(/\p{N}/gu)?.length ?? 0;
  return letters === 0 || isFigure(line.trim()) ? 1 : digits / (digits + letters);
}

function patternOf(line: string): string {
  return line.trim().replace(/\d+/g, "0");
}

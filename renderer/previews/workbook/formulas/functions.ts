/**
 * Common functions that the formula parser doesn't have or computes incorrectly. For example, it counts empty cells.
 */
import FormulaParser, {
  type Argument,
  type CellContent,
  type Operand,
  type Scalar,
  type SheetFunction,
} from "fast-formula-parser";
import { format } from "numfmt";
import { orElse, sumOf } from "../../../../shared/index.ts";
import { MAX_CELL_TEXT } from "../../../../shared/workbook/index.ts";
import { roundedTo, seenNumber, shownNumber } from "../../../../xlsx-runtime/numbers/index.ts";
import { compared } from "../reading/conditional/comparing.ts";
import { cellsOf, given, number, numbers, scalar, text } from "./arguments.ts";
import { condition, wildcards } from "./criteria.ts";
import { FINANCIAL } from "./financial.ts";
import { overCells } from "./operators.ts";
import { TEXTS } from "./texts.ts";

const { FormulaError } = FormulaParser;

function mean(values: readonly number[]): number {
  if (values.length === 0) throw FormulaError.DIV0;
  return sumOf(values) / values.length;
}

function variance(values: readonly number[], lost: 0 | 1): number {
  if (values.length <= lost) throw FormulaError.DIV0;
  const middle = mean(values);
  return sumOf(values.map((value) => (value - middle) ** 2)) / (values.length - lost);
}

function quantile(values: readonly number[], share: number): number {
  if (values.length === 0 || share < 0 || share > 1) throw FormulaError.NUM;
  const sorted = [...values].sort((a, b) => a - b);
  const place = share * (sorted.length - 1);
  const below = sorted[Math.floor(place)] ?? 0;
  return below + (place % 1) * ((sorted[Math.ceil(place)] ?? below) - below);
}

function ranked(values: readonly number[], place: number, order: 1 | -1): number {
  const value = [...values].sort((a, b) => (a - b) * order)[Math.ceil(place) - 1];
  if (value === undefined) throw FormulaError.NUM;
  return value;
}

// This is a loop, since a column is too long for being spread into arguments.
const extreme = (values: readonly number[], pick: (a: number, b: number) => number) =>
  values.length === 0 ? 0 : values.reduce(pick);
const max = (values: readonly number[]) => extreme(values, (a, b) => Math.max(a, b));
const min = (values: readonly number[]) => extreme(values, (a, b) => Math.min(a, b));

/** The positions at which all pairs of a range and a criterion match. */
function matching(pairs: readonly Argument[]): number[] {
  const tests = pairs.flatMap((range, at) =>
    at % 2 === 0 ? [{ cells: cellsOf(range), holds: condition(scalar(pairs[at + 1])) }] : [],
  );
  const length = tests[0]?.cells.length ?? 0;
  if (tests.some(({ cells }) => cells.length !== length)) throw FormulaError.VALUE;
  const found: number[] = [];
  for (let at = 0; at < length; at++) if (tests.every(({ cells, holds }) => holds(cells[at] ?? null))) found.push(at);
  return found;
}

function matchingNumbers(values: Argument, pairs: readonly Argument[]): number[] {
  const cells = cellsOf(values);
  return matching(pairs).flatMap((at) => {
    const value = cells[at];
    return typeof value === "number" ? [value] : [];
  });
}

/** Compares with a text that may contain wildcards. */
const isLike = (wanted: Scalar) =>
  wanted === null
    ? (value: CellContent) => value === null
    : condition(typeof wanted === "string" ? wanted.replace(/^(?=[<>=])/, "=") : wanted);

const isSameAs = (wanted: Scalar) => isLike(typeof wanted === "string" ? wanted.replace(/[*?~]/g, "~$&") : wanted);

function match(sought: Argument, range: Argument, mode?: Argument): number {
  const wanted = scalar(sought);
  const cells = cellsOf(range);
  const kind = number(mode, 1);
  let found = kind === 0 ? cells.findIndex(isLike(wanted)) : -1;
  if (kind !== 0 && wanted !== null) {
    // Returns the last position before the order is interrupted, as in a sorted list.
    for (const [at, value] of cells.entries()) {
      if (value === null || typeof value !== typeof wanted) continue;
      if (kind > 0 ? value > wanted : value < wanted) break;
      found = at;
    }
  }
  if (found < 0) throw FormulaError.NA;
  return found + 1;
}

const DAY_MS = 86_400_000;
const FIRST_DAY = Date.UTC(1899, 11, 30);

/** The same day of another month, or the last day of that month. */
function monthsLater(start: number, months: number): number {
  const date = new Date(FIRST_DAY + Math.floor(start) * DAY_MS);
  const [year, month] = [date.getUTCFullYear(), date.getUTCMonth() + Math.trunc(months)];
  const lastDay = new Date(Date.UTC(year, month + 1, 0)).getUTCDate();
  return (Date.UTC(year, month, Math.min(date.getUTCDate(), lastDay)) - FIRST_DAY) / DAY_MS;
}

function formatted(value: Scalar, code: string): string {
  const shown = typeof value === "number" ? shownNumber(code, value) : orElse(() => format(code, value), undefined);
  if (shown === undefined) throw FormulaError.VALUE;
  return shown;
}

function sumOfProducts(args: readonly Argument[]): number {
  const [first = [], ...others] = args.map(cellsOf);
  if (others.some(({ length }) => length !== first.length)) throw FormulaError.VALUE;
  const factor = (value: CellContent = null) => {
    if (value instanceof Error) throw value;
    return typeof value === "number" ? value : 0;
  };
  return sumOf(first.map((value, at) => others.reduce((product, cells) => product * factor(cells[at]), factor(value))));
}

function rank(value: Argument, range: Argument, order?: Argument): number {
  const [own, all] = [number(value), numbers([range])];
  if (!all.includes(own)) throw FormulaError.NA;
  return all.filter((other) => (number(order) ? other < own : other > own)).length + 1;
}

const AGGREGATES: Readonly<Record<string, SheetFunction>> = {
  AVERAGE: (...args) => mean(numbers(args)),
  COUNT: (...args) => args.flatMap(cellsOf).filter((value) => typeof value === "number").length,
  COUNTA: (...args) => sumOf(given(args).map((one) => cellsOf(one).filter((value) => value !== null).length)),
  MAX: (...args) => max(numbers(args)),
  MIN: (...args) => min(numbers(args)),
  PRODUCT: (...args) => numbers(args).reduce((product, value) => product * value, 1),
  "STDEV.S": (...args) => Math.sqrt(variance(numbers(args), 1)),
  "STDEV.P": (...args) => Math.sqrt(variance(numbers(args), 0)),
  SUM: (...args) => sumOf(numbers(args)),
  "VAR.S": (...args) => variance(numbers(args), 1),
  "VAR.P": (...args) => variance(numbers(args), 0),
};

/** Rounds up to a multiple of `step`. Negative numbers are rounded down unless `isUp` is set. */
function multipleOf(value: number, step: number, isUp: boolean): number {
  if (step === 0) return 0;
  const steps = seenNumber(value / Math.abs(step));
  return (isUp || value > 0 ? Math.ceil(steps) : Math.floor(steps)) * Math.abs(step);
}

/** Texts in ranges count as 0, and Booleans as 1 or 0. */
const allCounted = (args: readonly Argument[]) =>
  args.flatMap(cellsOf).flatMap((value) => {
    if (value instanceof Error) throw value;
    return value === null ? [] : typeof value === "string" ? 0 : Number(value);
  });

/** The most frequent value. If there are several, the first one. */
function mostFrequent(values: readonly number[]): number {
  const counts = new Map<number, number>();
  for (const value of values) counts.set(seenNumber(value), (counts.get(seenNumber(value)) ?? 0) + 1);
  const [value, count = 0] = [...counts].reduce((most, one) => (one[1] > most[1] ? one : most), [0, 0]);
  if (count < 2) throw FormulaError.NA;
  return value;
}

/** The share of the other values that are smaller, cut off after three decimals. */
function shareBelow(range: Argument, value: Argument, digits?: Argument): number {
  const [sorted, own] = [numbers([range]).sort((a, b) => a - b), number(value)];
  const after = sorted.findIndex((one) => compared(one, own) >= 0);
  const next = sorted[after];
  if (next === undefined || own < (sorted[0] ?? 0)) throw FormulaError.NA;
  const before = sorted[after - 1] ?? next;
  const place = compared(next, own) === 0 ? after : after - 1 + (own - before) / (next - before);
  return roundedTo(sorted.length === 1 ? 1 : place / (sorted.length - 1), number(digits, 3), Math.floor);
}

/** The result that belongs to the last key that isn't greater than the searched value. */
function lookup(sought: Argument, keys: Argument, results: Argument = keys): CellContent {
  const wanted = scalar(sought, 0);
  const cells = cellsOf(keys);
  const known = cells.flatMap((value, at) =>
    !(value instanceof Error) && typeof value === typeof wanted ? [{ value, at }] : [],
  );
  let [start, end] = [0, known.length];
  while (start < end) {
    const middle = (start + end - 1) >>> 1;
    if (compared(known[middle]?.value ?? null, wanted) <= 0) start = middle + 1;
    else end = middle;
  }
  const last = known[start - 1];
  if (!last) throw FormulaError.NA;
  return cellsOf(results)[last.at] ?? 0;
}

const SUBTOTALS = Object.values(AGGREGATES);

export const subtotal: SheetFunction = (kind, ...args) => {
  // The numbers 101 to 111 also ignore rows that were hidden by hand.
  const aggregate = SUBTOTALS[(number(kind) % 100) - 1];
  if (!aggregate) throw FormulaError.VALUE;
  return aggregate(...args);
};

/** The functions of AGGREGATE that follow those of SUBTOTAL, in their order. */
const RANKING = ["MEDIAN", "MODE.SNGL", "LARGE", "SMALL", "PERCENTILE.INC", "QUARTILE.INC"];
const COUNTING_ALL = 4;
const SKIPPING_ERRORS = 6;

function aggregate(kind: Argument, option: Argument, ...args: Argument[]): Operand {
  const skipped = number(option);
  if (skipped !== COUNTING_ALL && skipped !== SKIPPING_ERRORS) throw new Error("Which rows are hidden isn't known");
  const withoutErrors = (one: Argument): Argument =>
    Array.isArray(one.value)
      ? { ...one, value: one.value.map((row) => row.map((cell) => (cell instanceof Error ? null : cell))) }
      : one;
  const place = Math.trunc(number(kind)) - 1;
  const compute = SUBTOTALS[place] ?? FUNCTIONS[RANKING[place - SUBTOTALS.length] ?? ""];
  if (!compute) throw FormulaError.VALUE;
  return compute(...(skipped === SKIPPING_ERRORS ? args.map(withoutErrors) : args));
}

export const FUNCTIONS: Readonly<Record<string, SheetFunction>> = {
  ...AGGREGATES,
  ...FINANCIAL,
  ...TEXTS,
  MAXA: (...args) => max(allCounted(args)),
  MINA: (...args) => min(allCounted(args)),
  MODE: (...args) => mostFrequent(numbers(args)),
  "MODE.SNGL": (...args) => mostFrequent(numbers(args)),
  "RANK.AVG": (value, range, order) => {
    const same = numbers([range]).filter((one) => compared(one, number(value)) === 0).length;
    return rank(value, range, order) + (same - 1) / 2;
  },
  PERCENTRANK: shareBelow,
  "PERCENTRANK.INC": shareBelow,
  SLOPE: (ys, xs) => {
    const pairs = cellsOf(ys).flatMap((y, at) => {
      const x = cellsOf(xs)[at];
      return typeof x === "number" && typeof y === "number" ? [{ x, y }] : [];
    });
    const [x, y] = [mean(pairs.map((pair) => pair.x)), mean(pairs.map((pair) => pair.y))];
    const spread = sumOf(pairs.map((pair) => (pair.x - x) ** 2));
    if (spread === 0) throw FormulaError.DIV0;
    return sumOf(pairs.map((pair) => (pair.x - x) * (pair.y - y))) / spread;
  },
  TRIMMEAN: (range, share) => {
    const sorted = numbers([range]).sort((a, b) => a - b);
    const cut = Math.floor(seenNumber((sorted.length * number(share)) / 2));
    return mean(sorted.slice(cut, sorted.length - cut));
  },
  AGGREGATE: aggregate,
  LOOKUP: lookup,
  XMATCH: (sought, range, ...modes) => {
    if (modes.length > 0) throw new Error("Such a search isn't known");
    const at = cellsOf(range).findIndex(isSameAs(scalar(sought)));
    if (at < 0) throw FormulaError.NA;
    return at + 1;
  },
  STDEV: (...args) => Math.sqrt(variance(numbers(args), 1)),
  STDEVP: (...args) => Math.sqrt(variance(numbers(args), 0)),
  VAR: (...args) => variance(numbers(args), 1),
  VARP: (...args) => variance(numbers(args), 0),
  MEDIAN: (...args) => quantile(numbers(args), 0.5),
  PERCENTILE: (range, share) => quantile(numbers([range]), number(share)),
  "PERCENTILE.INC": (range, share) => quantile(numbers([range]), number(share)),
  QUARTILE: (range, quarter) => quantile(numbers([range]), number(quarter) / 4),
  LARGE: (range, place) => ranked(numbers([range]), number(place), -1),
  SMALL: (range, place) => ranked(numbers([range]), number(place), 1),
  RANK: rank,
  "RANK.EQ": rank,
  COUNTBLANK: (range) => cellsOf(range).filter((value) => value === null || value === "").length,
  COUNTIF: (range, { value: criteria }) =>
    overCells([criteria], ([value = null]) => matching([range, { value }]).length),
  COUNTIFS: (...pairs) => matching(pairs).length,
  SUMIFS: (values, ...pairs) => sumOf(matchingNumbers(values, pairs)),
  AVERAGEIFS: (values, ...pairs) => mean(matchingNumbers(values, pairs)),
  MAXIFS: (values, ...pairs) => max(matchingNumbers(values, pairs)),
  MINIFS: (values, ...pairs) => min(matchingNumbers(values, pairs)),
  MATCH: match,
  XLOOKUP: (sought, range, results, fallback, ...modes) => {
    const [keys, values] = [cellsOf(range), cellsOf(results)];
    if (modes.length > 0 || keys.length !== values.length) throw new Error("Such a search isn't known");
    const at = keys.findIndex(isSameAs(scalar(sought)));
    if (at < 0 && !fallback) throw FormulaError.NA;
    return at < 0 ? scalar(fallback) : (values[at] ?? 0);
  },
  SWITCH: (value, ...rest) => {
    const at = rest.findIndex(
      (one, index) => index % 2 === 0 && index + 1 < rest.length && isSameAs(scalar(one))(scalar(value)),
    );
    if (at < 0 && rest.length % 2 === 0) throw FormulaError.NA;
    return scalar(rest[at < 0 ? rest.length - 1 : at + 1]);
  },
  SUMPRODUCT: (...args) => sumOfProducts(args),
  ISBLANK: ({ value }) => value === null,
  EDATE: (start, months) => monthsLater(number(start), number(months)),
  TEXT: (value, code) => formatted(scalar(value, 0), text(code)),
  SEARCH: (sought, within, start) => {
    const from = number(start, 1) - 1;
    const at = text(within)
      .slice(from)
      .search(new RegExp(wildcards(text(sought)), "i"));
    if (at < 0 || from < 0) throw FormulaError.VALUE;
    return from + at + 1;
  },
  LEN: (value) => text(value).length,
  UPPER: (value) => text(value).toUpperCase(),
  VALUE: (value) => number(value),
  ROUND: (value, digits) => roundedTo(number(value), number(digits)),
  ROUNDUP: (value, digits) => roundedTo(number(value), number(digits), Math.ceil),
  ROUNDDOWN: (value, digits) => roundedTo(number(value), number(digits), Math.floor),
  TRUNC: (value, digits) => roundedTo(number(value), number(digits), Math.floor),
  "CEILING.MATH": (value, step, mode) => multipleOf(number(value), number(step, 1), number(mode) === 0),
  ISODD: (value) => Math.trunc(Math.abs(number(value))) % 2 === 1,
  ISEVEN: (value) => Math.trunc(Math.abs(number(value))) % 2 === 0,
  PERMUT: (all, chosen) => {
    const [from, count] = [Math.trunc(number(all)), Math.trunc(number(chosen))];
    if (count < 0 || from < count) throw FormulaError.NUM;
    return Array.from({ length: count }, (_, at) => from - at).reduce((product, factor) => product * factor, 1);
  },
  SUBSTITUTE: (value, old, fresh, which) => {
    const pieces = text(value).split(text(old));
    if (text(old) === "") return text(value);
    if (!which || which.omitted) return pieces.join(text(fresh));
    const at = number(which);
    return (
      pieces.slice(0, at).join(text(old)) + (at < pieces.length ? text(fresh) + pieces.slice(at).join(text(old)) : "")
    );
  },
  REPT: (value, times) => {
    const [piece, count] = [text(value), Math.trunc(number(times))];
    if (count < 0 || piece.length * count > MAX_CELL_TEXT) throw FormulaError.VALUE;
    return piece.repeat(count);
  },
  TEXTJOIN: (separator, skipsEmpty, ...args) =>
    args
      .flatMap(cellsOf)
      .map((value) => String(value ?? ""))
      .filter((value) => value !== "" || !scalar(skipsEmpty))
      .join(text(separator)),
  HYPERLINK: (address, label) => text(label ?? address),
};

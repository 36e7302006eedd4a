/**
 * Forms the rows of a table that has no ruling lines between them, and whose cells wrap. The same lines can form many
 * rows. Each solution is as likely as what it has to assume, such as a cell whose line ends although the next word would
 * have fitted. All solutions together show how certain each edge between two rows is. The texts of a newspaper need so
 * many assumptions that they can be told from a table.
 */
import { getOrCreate, sumOf } from "../../../shared/index.ts";
import { FIGURE, WHOLE_FIGURE } from "./figures.ts";
import { textWidth, type Widths } from "./letter-widths.ts";
import { firstWordOf, isWide, type Line, textOf, WORD_GOES_ON } from "./lines.ts";
import { placesOf } from "./rules.ts";

/** The lines of a column from the top. */
export type Column = readonly Line[];
/** The index of the row to which each line belongs, column by column. */
export type Rows = readonly (readonly number[])[];

export interface LikelyRows {
  readonly rows: Rows;
  /** The probability of the least certain edge between two rows. */
  readonly chance: number;
  /** The sum of the assumptions, and the number of heights at which the table has text. */
  readonly cost: number;
  readonly count: number;
  /** The probability that the first row is the rest of one on the previous page. */
  readonly rest: number;
}

/**
 * How unlikely each assumption is, as the negative logarithm of its probability. Those in the first group are about two
 * lines of a cell, those in the second about an edge between rows, and the others about rows and whole tables.
 */
const COST = {
  /** An empty line within a cell, a line that ends too early, and complete figures below each other. */
  emptyLine: 7,
  shortLine: 5,
  figures: 12,
  figureBelowWord: 2,

  /** An edge within a word, after a comma, or before a small letter if other texts begin with capitals. */
  cutWord: 8,
  cutSentence: 3,
  smallLetter: 5,
  /** An edge where rows are closer together than the others, or further apart. */
  closeRows: 5,
  farRows: 1.5,

  /** A row whose cells aren't aligned, also if it is the first one, and one without its first cell or with only one. */
  unaligned: 6,
  unalignedHeading: 1,
  nameless: 3,
  singleCell: 2.5,
  /** A row that is split between two pages. */
  split: 2,
  /** Cells that are drawn in another order than those of other rows, and a table without any order. */
  otherOrder: 12,
  noOrder: 8,
  /** A table in which texts wrap even in short columns. */
  shortWraps: 4,
  /** Each em of leading beyond the usual maximum. */
  leading: 5,
};

/** Lengths are in em, that is, multiples of the font size. The minimum distance between two rows. */
export const MIN_PITCH = 0.9;
/** The tolerance for equal distances between lines, and for texts that are level in their row. */
const SAME = 0.12;
const LEVEL = 0.3;
const USUAL_LEADING = 1.7;
/**
 * The factors by which the lines of a cell can be further apart than the closest ones. Lines with different fonts differ
 * more, since those of Chinese characters are higher.
 */
export const MAX_SPREAD = 1.25;
const MAX_FONT_SPREAD = 1.4;
export const MIN_ROWS = 3;
/** The minimum width of a column in which texts usually wrap. */
const MIN_TEXT = 7;
/** The tolerance for the calculated width of a word, and the width of a digit. */
const EXACT = 0.02;
const DIGIT = 0.5;
/** The maximum number of heights with text in a row, and of distances between rows that are tried. */
const MAX_HEIGHTS = 40;
const MAX_PITCHES = 8;
/** The distance between the orders of drawing on two pages. */
const PAGE = 1e6;

const CHINESE = /[\p{Script=Han}\u3000-\u303f\uff00-\uffef]/u;
/** Match an account number that is too long for its cell, and the part of it that is in the next line. */
const CODE = /^\d[\d ]{6,}\d$/;
const REST_OF_CODE = /^\d[\d ]*$/;
/** Match the beginning of an international telephone number, and the part of it that is in the next line. */
const PHONE = /^\+\d[\d ()-]*$/;
const REST_OF_PHONE = /^[\d(][\d ()-]*$/;
/** Matches a line that ends with a closing punctuation mark, which may be beyond the edge of the column. */
const CLOSING_MARK = /[，。；：、！？）》」』】”]$/;
const COMMA = /[，、,]$/;
const STARTS_SMALL = /^\p{Ll}{2}/u;

/** The minimum probability of the rows, and the maximum cost of their assumptions for each band. */
const SURE = 0.78;
const MAX_COST = 2.5;

/** Whether the rows are certain enough to be told. */
export function areCertain({ chance, cost, count }: LikelyRows): boolean {
  return chance > SURE && cost < MAX_COST * count;
}

/** All texts at about the same height. An edge between two rows can only be between two bands. */
interface Band {
  readonly top: number;
  readonly bottom: number;
}

/** Two lines of a column below each other. */
interface Pair {
  /** The indexes of their bands. */
  readonly above: number;
  readonly below: number;
  readonly distance: number;
  /** Identifies which lines have Chinese characters. */
  readonly fonts: string;
  /** The cost if both lines belong to the same cell, and if they don't. */
  readonly join: number;
  readonly cut: number;
  readonly isShort: boolean;
}

/**
 * Finds the most likely rows. `pageTop` is the height at which the next page begins if the lines are on two pages.
 * Undefined if no two lines are below each other.
 */
export function likelyRowsOf(
  columns: readonly Column[],
  size: number,
  widths?: Widths,
  pageTop?: number,
): LikelyRows | undefined {
  const { bands, bandOf } = bandsOf(columns, size);
  const page = bands.findIndex(({ top }) => top === pageTop);
  const pairs = columns.flatMap((column) => pairsOf(column, bandOf, widths));
  const shapes = shapesOf(columns, bandOf, bands.length, page);
  const solutions = solutionsOf({ bands, pairs, shapes, page, size });
  const total = sumOf(solutions.map(({ weight }) => weight));
  if (!(total > 0)) return undefined;
  const chances = bands.map((_, band) => sumOf(solutions.map(({ edges }) => edges[band] ?? 0)) / total);
  const rowOf: number[] = [];
  for (const [band, chance] of chances.entries())
    rowOf.push(band === 0 ? 0 : (rowOf[band - 1] ?? 0) + (chance > 0.5 ? 1 : 0));
  return {
    rows: columns.map((column) => column.map((line) => rowOf[bandOf(line)] ?? 0)),
    chance: Math.min(...chances.map((chance, band) => (band === page ? 1 : Math.max(chance, 1 - chance)))),
    cost: -Math.log(Math.max(...solutions.map(({ weight }) => weight))),
    count: bands.length,
    rest: page < 0 ? 0 : 1 - (chances[page] ?? 1),
  };
}

/** The same for a page on which a table continues. `before` are its columns on the previous page. */
export function nextLikelyRowsOf(
  columns: readonly Column[],
  before: readonly Column[],
  size: number,
): LikelyRows | undefined {
  const top = Math.min(...columns.flat().map(({ baseline }) => baseline));
  const offset = top - 1.5 * size - Math.max(...before.flat().map(({ baseline }) => baseline));
  const moved = before.map((column) =>
    column.map((line) => ({
      ...line,
      baseline: line.baseline + offset,
      runs: line.runs.map((run) => (run.order === undefined ? run : { ...run, order: run.order - PAGE })),
    })),
  );
  const both = columns.map((column, at) => [...(moved[at] ?? []), ...column]);
  const all = likelyRowsOf(both, size, undefined, top);
  const own = all?.rows.map((rows, at) => rows.slice(moved[at]?.length ?? 0)) ?? [];
  const first = Math.min(...own.flat());
  return all && { ...all, rows: own.map((rows) => rows.map((row) => row - first)) };
}

/** The measured texts of a table. */
interface Texts {
  readonly bands: readonly Band[];
  readonly pairs: readonly Pair[];
  readonly shapes: Shapes;
  /** The index of the first band on the next page, or -1. */
  readonly page: number;
  readonly size: number;
}

/**
 * Solves the table with each combination of assumptions that hold for all of its rows: whether it is drawn cell by cell,
 * whether texts wrap in short columns, the distances of lines and rows, and the side on which cells are aligned.
 */
function solutionsOf(texts: Texts): Solution[] {
  const { bands, pairs, shapes, page, size } = texts;
  const inPage = pairs.filter((pair) => !isAcross(pair, page));
  if (inPage.length === 0) return [];
  const closest = Math.min(...inPage.map(({ distance }) => distance));
  const leadings = placesOf(
    inPage.map(({ distance }) => distance),
    SAME * size,
  ).filter((leading) => leading < MAX_SPREAD * closest);
  const closestOf = new Map<string, number>();
  for (const { distance, fonts } of inPage)
    if (distance < MAX_FONT_SPREAD * closest)
      closestOf.set(fonts, Math.min(distance, closestOf.get(fonts) ?? Number.POSITIVE_INFINITY));
  const gaps = bands.map(({ top }, at) => top - (bands[at - 1]?.bottom ?? top));
  const pitches = placesOf(gaps.slice(1), SAME * size).slice(0, MAX_PITCHES);
  const orders = shapes.isByCell ? [true, false] : [false];
  const shortWraps = pairs.some(({ isShort }) => isShort) ? [true, false] : [false];

  const solutions: Solution[] = [];
  for (const isOrdered of orders)
    for (const wrapsShort of shortWraps)
      for (const leading of leadings) {
        const leadingOf = ({ fonts }: Pair) => Math.max(leading, closestOf.get(fonts) ?? leading);
        const { joins, cuts } = lineCostsOf(texts, leadingOf, wrapsShort);
        const start =
          (shapes.isByCell && !isOrdered ? COST.noOrder : 0) +
          (wrapsShort ? COST.shortWraps : 0) +
          Math.max(0, leading / size - USUAL_LEADING) * COST.leading;
        for (const pitch of pitches) {
          const edges = cuts.map((cut, band) => {
            if (band === 0) return start;
            const off = band === page ? 0 : ((gaps[band] ?? 0) - pitch) / size;
            const distance = off < -SAME ? COST.closeRows : off > SAME ? COST.farRows : 0;
            return cut + distance + (isOrdered && shapes.cutsOrder[band] ? COST.otherOrder : 0);
          });
          for (const side of SIDES)
            solutions.push(
              solutionOf(bands.length, (from, to) => {
                const shape = shapes.at(from, to);
                const isFree = from === 0 || (from < page && page <= to);
                const isAligned = (shape.spreads[side] ?? 0) < LEVEL * size;
                return {
                  edge: (edges[from] ?? 0) + shape.cost + (isOrdered ? shape.order : 0),
                  unaligned: isAligned ? 0 : isFree ? COST.unalignedHeading : COST.unaligned,
                  joined: sumOf((joins.get(to) ?? []).map(({ above, cost }) => (above >= from ? cost : 0))),
                };
              }),
            );
        }
      }
  return solutions;
}

/** Whether the lines of a pair are on two pages. */
function isAcross({ above, below }: Pair, page: number): boolean {
  return above < page && page <= below;
}

interface LineCosts {
  /** The costs of a row that has both lines of a pair, by the band of the lower one. */
  readonly joins: ReadonlyMap<number, readonly { readonly above: number; readonly cost: number }[]>;
  /** The cost of an edge above each band. */
  readonly cuts: readonly number[];
}

/** `leadingOf` returns the distance of two lines in a cell, and `wrapsShort` says whether texts wrap in short columns. */
function lineCostsOf(
  { bands, pairs, page, size }: Texts,
  leadingOf: (pair: Pair) => number,
  wrapsShort: boolean,
): LineCosts {
  const joins = new Map<number, { readonly above: number; readonly cost: number }[]>();
  const cuts = bands.map(() => 0);
  for (const pair of pairs) {
    const { above, below, distance, isShort, join, cut } = pair;
    const isSplit = isAcross(pair, page);
    const isLine = isSplit || Math.abs(distance - leadingOf(pair)) < SAME * size;
    const isWhole = isShort && !wrapsShort;
    const cost = join + (isLine ? 0 : COST.emptyLine) + (isWhole ? COST.cutWord : 0);
    getOrCreate(joins, below, () => []).push({ above, cost });
    const edge = isSplit ? page : below;
    if (isLine && !isWhole && (edge === page || below === above + 1)) cuts[edge] = (cuts[edge] ?? 0) + cut;
  }
  return { joins, cuts };
}

interface Solution {
  /** The sum of the probabilities of all rows, and of those with an edge above each band. */
  readonly weight: number;
  readonly edges: readonly number[];
}

interface RowCost {
  readonly edge: number;
  readonly unaligned: number;
  /** The cost of the lines in the last band of the row that continue those above. */
  readonly joined: number;
}

/** Adds up the probabilities of all ways to form rows, from the top and from the bottom. */
function solutionOf(count: number, costOf: (from: number, to: number) => RowCost): Solution {
  const above = new Float64Array(count + 1).fill(0);
  const below = new Float64Array(count + 1).fill(0);
  above[0] = 1;
  below[count] = 1;
  const weights = Array.from({ length: count }, (_, from) => {
    let joins = 0;
    return Array.from({ length: Math.min(MAX_HEIGHTS, count - from) }, (_, at) => {
      const { edge, unaligned, joined } = costOf(from, from + at);
      joins += joined;
      return Math.exp(-edge - unaligned - joins);
    });
  });
  for (const [from, row] of weights.entries())
    for (const [at, weight] of row.entries())
      above[from + at + 1] = (above[from + at + 1] ?? 0) + (above[from] ?? 0) * weight;
  for (const [from, row] of [...weights.entries()].reverse())
    below[from] = sumOf(row.map((weight, at) => weight * (below[from + at + 1] ?? 0)));
  return {
    weight: above[count] ?? 0,
    edges: weights.map((_, band) => (above[band] ?? 0) * (below[band] ?? 0)),
  };
}

function bandsOf(columns: readonly Column[], size: number) {
  const bands: Band[] = [];
  const found = new Map<Line, number>();
  for (const line of columns.flat().sort((one, other) => one.baseline - other.baseline)) {
    const last = bands.at(-1);
    const isNear = last !== undefined && line.baseline - last.bottom < MIN_PITCH * size;
    if (isNear) bands.splice(-1, 1, { ...last, bottom: line.baseline });
    else bands.push({ top: line.baseline, bottom: line.baseline });
    found.set(line, bands.length - 1);
  }
  return { bands, bandOf: (line: Line) => found.get(line) ?? 0 };
}

/** The heights at which the cells of a row can be aligned: at the top, in the middle or at the bottom. */
const SIDES = [0, 1, 2] as const;

interface Shape {
  /** How far the cells are from being aligned on each side. */
  readonly spreads: readonly number[];
  readonly cost: number;
  /** The cost if the cells should be drawn one after the other. */
  readonly order: number;
}

interface Shapes {
  /** Whether cells seem to be drawn one after the other. */
  readonly isByCell: boolean;
  /** Whether an edge above each band contradicts the order of drawing. */
  readonly cutsOrder: readonly boolean[];
  /** The shape of the row from one band to another. */
  at(from: number, to: number): Shape;
}

/** Measures each possible row, and the order of drawing. */
function shapesOf(columns: readonly Column[], bandOf: (line: Line) => number, count: number, page: number): Shapes {
  const texts = columns.map((column) =>
    column.map((line) => ({
      baseline: line.baseline,
      band: bandOf(line),
      orders: line.runs.flatMap(({ order }) => order ?? []),
    })),
  );
  const ordersIn = (isIn: (band: number) => boolean) =>
    texts.flat().flatMap(({ band, orders }) => (isIn(band) ? orders : []));
  const isMixed = (cells: typeof texts) => {
    const orders = cells.flatMap((lines) => (lines.length > 0 ? [lines.flatMap((line) => line.orders)] : []));
    return orders.some((own, at) => Math.min(...own) < Math.max(...(orders[at - 1] ?? [])));
  };
  const isByCell = areDrawnByCell(columns);
  const shapes = new Map<number, Shape>();
  const at = (from: number, to: number): Shape =>
    getOrCreate(shapes, from * count + to, () => {
      const cells = texts.map((lines) => lines.filter(({ band }) => from <= band && band <= to));
      const filled = cells.filter(({ length }) => length > 0);
      const isNameless = from > 0 && cells[0]?.length === 0;
      const isSingle = from > 0 && filled.length === 1 && columns.length > 2;
      // Each page has its own part of a row that is split.
      const parts = [true, false].map((isAbove) =>
        filled.map((lines) => lines.filter(({ band }) => band < page === isAbove)),
      );
      return {
        spreads: SIDES.map((side) => {
          const places = filled.map(
            (lines) => ((lines[0]?.baseline ?? 0) * (2 - side) + (lines.at(-1)?.baseline ?? 0) * side) / 2,
          );
          return Math.max(...places) - Math.min(...places);
        }),
        cost:
          (isNameless ? COST.nameless * (from === page ? 2 : 1) : 0) +
          (isSingle ? COST.singleCell : 0) +
          (from < page && page <= to ? COST.split : 0),
        order: isByCell && parts.some(isMixed) ? COST.otherOrder : 0,
      };
    });
  const cutsOrder = Array.from(
    { length: count },
    (_, edge) =>
      isByCell && Math.min(...ordersIn((band) => band >= edge)) < Math.max(...ordersIn((band) => band < edge)),
  );
  return { isByCell, cutsOrder, at };
}

/** Whether cells seem to be drawn one after the other, each with all its lines, and row by row. */
function areDrawnByCell(columns: readonly Column[]): boolean {
  const drawn = columns
    .flatMap((column, at) =>
      column.flatMap(({ runs }) => runs.flatMap(({ order, baseline, size }) => ({ at, order, baseline, size }))),
    )
    .filter(({ order }) => order !== undefined)
    .sort((one, other) => (one.order ?? 0) - (other.order ?? 0));
  const isNextCell = ({ at, baseline, size }: (typeof drawn)[number], index: number) => {
    const before = drawn[index - 1];
    return before !== undefined && before.at < at && baseline < before.baseline - LEVEL * size;
  };
  return drawn.some(isNextCell) && drawn.some(({ at }, index) => at < (drawn[index - 1]?.at ?? 0));
}

function pairsOf(column: Column, bandOf: (line: Line) => number, widths: Widths | undefined): Pair[] {
  const texts = column.map((line) => textOf([line]).trim());
  const lengths = column.map(({ left, right }) => right - left);
  const longest = Math.max(
    ...column.map(({ size }, at) => (lengths[at] ?? 0) - (CLOSING_MARK.test(texts[at] ?? "") ? 0.7 * size : 0)),
  );
  const areFigures = texts.filter((text) => FIGURE.test(text)).length * 2 > texts.length;
  const areCapital = texts.filter((text) => /^\p{Lu}/u.test(text)).length * 3 > texts.length;
  return column.slice(1).flatMap((line, at) => {
    const [above, length = 0] = [column[at], lengths[at]];
    const [before = "", after = ""] = texts.slice(at);
    if (!above) return [];
    const space = isWide(after) && isWide(before.at(-1) ?? "") ? 0 : textWidth(" ", widths) * line.size;
    const word = ((line.right - line.left) * textWidth(firstWordOf(after), widths)) / textWidth(after, widths);
    const [isFigure, isNext] = [FIGURE.test(before), FIGURE.test(after)];
    const hadRoom = length + space + word < longest + EXACT * line.size;
    const isTorn =
      isRestOfCode(before, after) ||
      (PHONE.test(before) && REST_OF_PHONE.test(after) && !hadRoom) ||
      (isFigure &&
        isNext &&
        !PHONE.test(after) &&
        after.length < before.length &&
        (/[.,]$/.test(before) || (!WHOLE_FIGURE.test(before) && length + DIGIT * line.size > longest)));
    const betweenFigures =
      isFigure && isNext ? COST.figures : isFigure !== isNext && areFigures ? COST.figureBelowWord : 0;
    const join = isTorn ? 0 : (hadRoom ? COST.shortLine : 0) + betweenFigures;
    // The longer the word, the more often it wouldn't have fitted by chance.
    const chance = join > 0 ? 0 : Math.max(0, Math.log(longest / (word + space)));
    const isInWord = isTorn || (WORD_GOES_ON.test(before) && /^\w/.test(after));
    const isSmall = areCapital && STARTS_SMALL.test(after);
    const cut = isInWord ? COST.cutWord : isSmall ? COST.smallLetter : COMMA.test(before) ? COST.cutSentence : 0;
    return {
      above: bandOf(above),
      below: bandOf(line),
      distance: line.baseline - above.baseline,
      fonts: [before, after].map((text) => CHINESE.test(text)).join(),
      join,
      cut: chance + cut,
      isShort: longest < MIN_TEXT * line.size,
    };
  });
}

/**
 * Whether a line of digits can be the end of a number that began in the line above. Separate numbers usually have the
 * same length.
 */
export function isRestOfCode(above: string, line: string): boolean {
  return CODE.test(above.trim()) && REST_OF_CODE.test(line.trim()) && line.trim().length < above.trim().length;
}

/** The first and last baseline of each row. */
export function extentsOf(columns: readonly Column[], rows: Rows): { readonly top: number; readonly bottom: number }[] {
  const inside = new Map<number, number[]>();
  for (const [at, column] of columns.entries())
    for (const [index, { baseline }] of column.entries())
      getOrCreate(inside, rows[at]?.[index] ?? 0, () => []).push(baseline);
  return [...inside]
    .sort(([one], [other]) => one - other)
    .map(([, all]) => ({ top: Math.min(...all), bottom: Math.max(...all) }));
}

/**
 * Finds the columns of text in a tagged PDF by its reading order: a text that goes on higher up and further to the right
 * is in the next column.
 */
import type { StructTreeNode } from "pdfjs-dist/types/src/display/api.js";
import { type Matrix, placed } from "./geometry.ts";
import type { Letter } from "./letters.ts";
import type { Run } from "./runs.ts";
import { nodesIn, type TextsIn } from "./tags.ts";

/** A part of a line. */
interface Piece {
  readonly left: number;
  right: number;
  readonly baseline: number;
  readonly size: number;
  /** The index of its paragraph. */
  readonly paragraph: number;
}

/** The columns in reading order. */
export type TaggedColumns = readonly (readonly Piece[])[];

/** In em: the minimum distance by which a column begins above the end of the one before. */
const UP = 0.9;
/** In em: the tolerance for letters on the same line. */
const LEVEL = 0.6;
/** The minimum share of the letters that have to be in paragraphs. Some programs only tag a few cells of a workbook. */
const MIN_SHARE = 0.8;

/** Matches the roles of paragraphs, lists and headings. */
const TEXT = /^(?:P|H\d?|L|TOC|BlockQuote|Title|Caption)$/;
/** Matches the roles of parts that may be elsewhere on the page than in the reading order. */
const APART = /^(?:Table|Figure|Formula|(?:Foot|End|FE)?[Nn]ote)$/;

/**
 * Returns less than two columns if the page has none, or if its paragraphs are beside each other, like the cells of a
 * workbook.
 */
export function taggedColumnsOf(
  tree: StructTreeNode,
  letters: readonly Letter[],
  textsIn: TextsIn,
  view: Matrix,
): TaggedColumns {
  const paragraphs = paragraphsIn(tree).map((paragraph) => textsIn(paragraph, APART));
  const shown = letters.filter(({ isCovered }) => !isCovered);
  if (paragraphs.flat().length < MIN_SHARE * shown.length) return [];
  const columns: Piece[][] = [[]];
  for (const [paragraph, texts] of paragraphs.entries())
    for (const { start, end, size } of texts) {
      const [[left, baseline], [right]] = [placed(view, ...start), placed(view, ...end)];
      const column = columns.at(-1) ?? [];
      const last = column.at(-1);
      const piece = { left, right, baseline, size, paragraph };
      const isLevel = last && Math.abs(last.baseline - baseline) < LEVEL * size;
      if (isLevel && last.paragraph !== paragraph) return [];
      if (isLevel) last.right = Math.max(last.right, right);
      else if (last && baseline < last.baseline - UP * size && left > last.right) columns.push([piece]);
      else if (last && columns.length > 1 && right < (column[0]?.left ?? 0) - size) return [];
      else column.push(piece);
    }
  return columns;
}

/** The outermost paragraphs, lists and headings in reading order. */
function paragraphsIn(node: StructTreeNode): StructTreeNode[] {
  if (APART.test(node.role)) return [];
  if (TEXT.test(node.role)) return [node];
  return nodesIn(node).flatMap(paragraphsIn);
}

/**
 * Groups the runs by columns. Those without tags, such as pictures, belong to the text above them. Below all columns,
 * such as a page number, they are a group of their own.
 */
export function inTaggedColumns(runs: readonly Run[], columns: TaggedColumns): (readonly Run[])[] {
  if (columns.length < 2) return [runs];
  const bottom = Math.max(...columns.flatMap((pieces) => pieces.map(({ baseline }) => baseline)));
  const columnOf = (run: Run) => {
    const beside = columns.map((pieces) => pieces.filter(({ left, right }) => left < run.right && run.left < right));
    const isLevel = ({ baseline }: Piece) => Math.abs(baseline - run.baseline) < LEVEL * run.size;
    const own = beside.findIndex((pieces) => pieces.some(isLevel));
    if (own >= 0) return own;
    if (run.baseline > bottom) return columns.length;
    return Math.max(
      0,
      beside.findLastIndex((pieces) => pieces.some(({ baseline }) => baseline < run.baseline)),
    );
  };
  const groups = [...columns, []].map((): Run[] => []);
  for (const run of runs) groups[columnOf(run)]?.push(run);
  return groups;
}

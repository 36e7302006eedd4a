/** Puts rotated texts into the cells of tables, such as the months above narrow columns. */
import { getOrCreate } from "../../../shared/index.ts";
import { sentenceOf } from "./cells.ts";
import { type Box, boxOf, type Matrix, turned } from "./geometry.ts";
import { cellAt, type Grid } from "./grids.ts";
import { linesOf } from "./lines.ts";
import type { Run, Writing } from "./runs.ts";

interface Split {
  /** A run for each cell, placed as if its text was horizontal. */
  readonly inCells: readonly Run[];
  readonly others: readonly (readonly Run[])[];
}

interface Placed {
  readonly run: Run;
  /** The area of the run on the page, rotated like the rest of the text. */
  readonly box: Box;
}

/** The minimum sine of the angle between two directions that count as perpendicular. */
const UPRIGHT = 0.99;
/**
 * In em: the maximum distance between two lines of a rotated text. Texts that are further apart are headings of
 * separate columns that have no ruling lines between them.
 */
const MAX_LEADING = 2;

export function withoutTurnedCells(view: Matrix, writings: readonly Writing[], grids: readonly Grid[]): Split {
  const inCells: Run[] = [];
  const others = writings.map((writing) => {
    const angle = angleOf(view) - angleOf(writing.view);
    if (grids.length === 0 || Math.abs(Math.sin(angle)) < UPRIGHT) return writing.runs;
    const cells = new Map<string, Placed[]>();
    for (const run of writing.runs) {
      const box = boxOf(turned(angle), run.left, run.baseline - run.size, run.right, run.baseline);
      const middle = { ...run, ...box, baseline: (box.top + box.bottom) / 2 };
      const places = grids.map((grid) => cellAt(grid, middle));
      const at = places.findIndex((cell) => cell !== undefined);
      if (at >= 0) getOrCreate(cells, `${at} ${places[at]}`, () => []).push({ run, box });
    }
    const headings = [...cells.values()].filter(isOneText);
    inCells.push(...headings.map(levelled));
    const placed = new Set(headings.flat().map(({ run }) => run));
    return writing.runs.filter((run) => !placed.has(run));
  });
  return { inCells, others };
}

function angleOf([a, b]: Matrix): number {
  return Math.atan2(b, a);
}

function isOneText(texts: readonly Placed[]): boolean {
  const lines = linesOf(texts.map(({ run }) => run));
  return lines.every(({ baseline, size }, at) => baseline - (lines[at - 1]?.baseline ?? baseline) < MAX_LEADING * size);
}

function levelled(texts: readonly Placed[]): Run {
  const size = Math.max(...texts.map(({ run }) => run.size));
  const top = Math.min(...texts.map(({ box }) => box.top));
  return {
    text: sentenceOf(linesOf(texts.map(({ run }) => run)), 0),
    left: Math.min(...texts.map(({ box }) => box.left)),
    right: Math.max(...texts.map(({ box }) => box.right)),
    // A figure among characters that stand upright is lower than these.
    baseline: Math.min(top + size, ...texts.map(({ box }) => box.bottom)),
    size,
    isTurned: true,
  };
}

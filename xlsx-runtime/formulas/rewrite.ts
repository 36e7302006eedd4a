/**
 * Rewrites formulas after they were copied, after rows and columns were moved, and after sheets were renamed or
 * removed.
 */
import {
  areaContains,
  type CellArea,
  type CellPosition,
  FORMULA_MAX_COLUMN,
  FORMULA_MAX_ROW,
} from "../../shared/workbook/index.ts";
import { type Shift, shiftInterval } from "./shifts.ts";
import {
  BROKEN_REFERENCE,
  cornersOf,
  cornersText,
  qualifierOf,
  rewriteReferences,
  sheetNameMatches,
  sheetPrefix,
} from "./tokens.ts";

function moveReferences(formula: string, rows: number, columns: number, isMoved: (prefix: string) => boolean): string {
  if (rows === 0 && columns === 0) return formula;
  return rewriteReferences(formula, {
    reference(prefix, body) {
      if (!isMoved(prefix)) return prefix + body;
      const corners = cornersOf(body);
      for (const corner of corners) {
        if (corner.row !== undefined && !corner.fixedRow) corner.row += rows;
        if (corner.column !== undefined && !corner.fixedColumn) corner.column += columns;
      }
      return prefix + cornersText(corners);
    },
  });
}

/** The formula after it was copied by this number of rows and columns. */
export function offsetFormula(formula: string, rows: number, columns: number): string {
  return moveReferences(formula, rows, columns, () => true);
}

const turned = (index: number, last: number) => ((index % (last + 1)) + last + 1) % (last + 1);

/**
 * The meaning of a name for the formula of a cell. Files write relative references as seen from A1, where the cell to
 * the left is in the last column.
 */
export function meaningForCell(meaning: string, { row, column }: CellPosition): string {
  return rewriteReferences(meaning, {
    reference(prefix, body) {
      const corners = cornersOf(body);
      for (const corner of corners) {
        if (corner.row !== undefined && !corner.fixedRow) corner.row = turned(corner.row + row, FORMULA_MAX_ROW);
        if (corner.column !== undefined && !corner.fixedColumn)
          corner.column = turned(corner.column + column, FORMULA_MAX_COLUMN);
      }
      return prefix + cornersText(corners);
    },
  });
}

/**
 * Adjusts a name after changes of rows, columns or sheets. Relative references keep their distance from the formula's
 * cell.
 */
export function followedName(meaning: string, follow: (formula: string) => string): string {
  if (!isSeenFromCells(meaning)) return follow(meaning);
  return rewriteReferences(meaning, {
    reference(prefix, body) {
      const corners = cornersOf(body);
      let newPrefix = prefix;
      // The new position of a fixed row or column is determined by a reference to all of it.
      for (const corner of corners)
        for (const [line, isFixed] of [
          ["row", corner.fixedRow],
          ["column", corner.fixedColumn],
        ] as const) {
          if (!isFixed) continue;
          const one = { row: undefined, column: undefined, fixedRow: true, fixedColumn: true, [line]: corner[line] };
          const [, followedPrefix, lines = ""] =
            /^(.*!)?([^!]+)$/s.exec(follow(prefix + cornersText([one, one]))) ?? [];
          const followed = cornersOf(lines)[0]?.[line];
          if (followed === undefined) return BROKEN_REFERENCE;
          corner[line] = followed;
          newPrefix = followedPrefix ?? prefix;
        }
      return newPrefix + cornersText(corners);
    },
  });
}

/** Whether a name refers to different cells depending on the formula's cell. */
export const isSeenFromCells = (meaning: string): boolean => meaningForCell(meaning, { row: 1, column: 1 }) !== meaning;

interface MovedCells {
  readonly sheetName: string;
  readonly area: CellArea;
}

/**
 * The formula after its cell was cut and pasted. References to cells that were cut as well are adjusted, and all others
 * stay the same.
 */
export function movedFormula(
  formula: string,
  { sheetName, area }: MovedCells,
  to: { readonly sheetName: string; readonly rows: number; readonly columns: number },
): string {
  const toOldSheet = sheetNameMatches(to.sheetName, sheetName) ? "" : sheetPrefix(sheetName);
  return rewriteReferences(formula, {
    reference(prefix, body) {
      const isOnSheet = prefix === "" || sheetNameMatches(qualifierOf(prefix), sheetName);
      const corners = cornersOf(body);
      const cameAlong = isOnSheet && corners.every(({ row = -1, column = -1 }) => areaContains(area, row, column));
      if (!cameAlong) return (prefix || toOldSheet) + body;
      const moved = corners.map((corner) => ({
        ...corner,
        row: (corner.row ?? 0) + to.rows,
        column: (corner.column ?? 0) + to.columns,
      }));
      return (prefix && sheetPrefix(to.sheetName)) + cornersText(moved);
    },
  });
}

/**
 * The formula after its row was moved by sorting. References to cells in the row are adjusted, but not those with a
 * sheet name, since these cells weren't sorted.
 */
export function sortedFormula(formula: string, rows: number): string {
  return moveReferences(formula, rows, 0, (prefix) => prefix === "");
}

/**
 * Returns a function for the formula's copies in the rows below. Rewriting each of them separately would take seconds
 * for a long list.
 */
export function copiesBelow(text: string): (rows: number) => string {
  const isNumber = (at: number) => at % 2 === 1;
  const split = (rows: number) => offsetFormula(text, rows, 0).split(/(\d+)/);
  let pattern: { readonly parts: readonly string[]; readonly moving: readonly number[] } | undefined;
  let last = 0;
  return (rows) => {
    if (rows < 2) return offsetFormula(text, rows, 0);
    if (!pattern) {
      const [parts, next] = [split(1), split(2)];
      const moving = parts.flatMap((part, at) => (isNumber(at) && part !== next[at] ? at : []));
      const isEven =
        parts.length === next.length &&
        parts.every((part, at) => part === next[at] || (isNumber(at) && Number(next[at]) === Number(part) + 1));
      const lowest = Math.max(0, ...moving.map((at) => Number(parts[at])));
      pattern = { parts, moving };
      last = isEven ? FORMULA_MAX_ROW + 2 - lowest : 0;
    }
    if (rows > last) return offsetFormula(text, rows, 0);
    const parts = [...pattern.parts];
    for (const at of pattern.moving) parts[at] = String(Number(parts[at]) + rows - 1);
    return parts.join("");
  };
}

export function shiftBody(body: string, shifts: readonly Shift[]): string {
  if (shifts.length === 0) return body;
  const corners = cornersOf(body);
  const [one, other = one] = corners;
  for (const shift of shifts) {
    const { axis } = shift;
    const [a, b] = [one?.[axis], other?.[axis]];
    if (!one || !other || a === undefined || b === undefined) continue;
    const shifted = shiftInterval(a <= b ? [a, b] : [b, a], shift);
    if (!shifted) return BROKEN_REFERENCE;
    [one[axis], other[axis]] = a <= b ? shifted : [shifted[1], shifted[0]];
  }
  return cornersText(corners);
}

/**
 * Returns the shifts of the sheet that a reference names, or of the formula's own sheet. If only some cells are moved,
 * the shifts may depend on the reference itself.
 */
export type ShiftsOf = (qualifier: string | undefined, body: string) => readonly Shift[];

export function shiftFormula(formula: string, shiftsOf: ShiftsOf): string {
  return rewriteReferences(formula, {
    reference: (prefix, body) => prefix + shiftBody(body, shiftsOf(prefix ? qualifierOf(prefix) : undefined, body)),
  });
}

/** The old and the new name of a sheet. A removed sheet has no new name. */
export interface SheetRenaming {
  readonly from: string;
  readonly to: string | undefined;
}

/**
 * The sheets for a sheet name or a span of sheets. `sheets` has the order of the workbook. Empty if they don't exist.
 */
export function sheetsNamed<Sheet extends { readonly from: string }>(
  qualifier: string,
  sheets: readonly Sheet[],
): Sheet[] {
  const ends = qualifier.split(":").map((name) => sheets.findIndex(({ from }) => sheetNameMatches(name, from)));
  return ends.includes(-1) ? [] : sheets.slice(Math.min(...ends), Math.max(...ends) + 1);
}

/**
 * Renames all sheets at once, so that two of them can exchange their names. A span is reduced to the remaining sheets.
 */
export function renameSheets(formula: string, sheets: readonly SheetRenaming[]): string {
  if (!formula.includes("!")) return formula;
  const renamed = (prefix: string) => {
    const named = sheetsNamed(qualifierOf(prefix), sheets);
    if (named.every(({ from, to }) => from === to)) return prefix;
    const [first, ...others] = named.flatMap(({ to }) => to ?? []);
    return first === undefined ? undefined : sheetPrefix(first, ...others.slice(-1));
  };
  const rewritten = rewriteReferences(formula, {
    reference(prefix, body) {
      const to = prefix && renamed(prefix);
      return to === undefined ? BROKEN_REFERENCE : to + body;
    },
    lonePrefix: (prefix) => renamed(prefix) ?? BROKEN_REFERENCE,
  });
  // An invalid reference to a removed sheet also loses the name of the sheet.
  return rewritten.replaceAll(BROKEN_REFERENCE + BROKEN_REFERENCE, BROKEN_REFERENCE);
}

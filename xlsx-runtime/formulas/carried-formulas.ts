import type { CellArea } from "../../shared/workbook/index.ts";
import {
  BROKEN_REFERENCE,
  cornersOf,
  cornersText,
  qualifierOf,
  rewriteReferences,
  sheetNameMatches,
} from "./tokens.ts";

/**
 * Removes the name of the formula's own sheet. Undefined if the formula refers to another sheet or has an invalid
 * reference.
 */
export function withinItsSheet(formula: string, sheetName: string): string | undefined {
  if (!formula.includes("!")) return formula;
  let isWithin = true;
  const text = rewriteReferences(formula, {
    reference(prefix, body) {
      isWithin &&= prefix === "" || sheetNameMatches(qualifierOf(prefix), sheetName);
      return body;
    },
    lonePrefix(prefix) {
      isWithin = false;
      return prefix;
    },
  });
  return isWithin && !text.includes(BROKEN_REFERENCE) ? text : undefined;
}

/** A formula of one sheet, with the area that was copied together with it. */
export interface CarriedFormula {
  readonly text: string;
  readonly row: number;
  readonly column: number;
  readonly copied: CellArea;
}

/**
 * The formula for another workbook, which only has the copied cells. References to these are adjusted, and other
 * relative references keep their distance. Undefined if the formula reads a fixed cell that wasn't copied.
 */
export function formulaElsewhere(
  { text, row, column, copied }: CarriedFormula,
  to: { readonly row: number; readonly column: number },
): string | undefined {
  const [rows, columns] = [to.row - row, to.column - column];
  const isCopied = (at: number | undefined, first: number, last: number) =>
    at === undefined || (at >= first && at <= last);
  let isLost = false;
  const moved = rewriteReferences(text, {
    reference(_, body) {
      const corners = cornersOf(body);
      const cameAlong = corners.every(
        (corner) =>
          isCopied(corner.row, copied.startRow, copied.endRow) &&
          isCopied(corner.column, copied.startColumn, copied.endColumn),
      );
      for (const corner of corners) {
        isLost ||= !cameAlong && (corner.fixedRow || corner.fixedColumn);
        if (corner.row !== undefined) corner.row += rows;
        if (corner.column !== undefined) corner.column += columns;
      }
      const after = cornersText(corners);
      isLost ||= after === BROKEN_REFERENCE;
      return after;
    },
  });
  return isLost ? undefined : moved;
}

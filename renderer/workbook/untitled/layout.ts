/** Operations for formats, sizes, and inserting and removing rows and columns. */
import { areaAddress, areasTouch, cellCountOf, columnLabel, columnOfLabel } from "../../../shared/workbook/index.ts";
import {
  type Shift,
  sheetNameMatches,
  shiftArea,
  shiftFormula,
  shiftIndex,
} from "../../../xlsx-runtime/formulas/index.ts";
import { movedAddedVisual, type PlannedShift, planOpShift, shiftA1CellMap, shiftA1Range } from "../journal/index.ts";
import { areaOf } from "../plans/index.ts";
import { type Draft, type DraftSheet, draftSheet, type SessionOperations } from "./draft.ts";

function shiftLines<Key>(
  sizes: ReadonlyMap<Key, number>,
  shift: Shift,
  indexOf: (key: Key) => number,
  keyOf: (index: number) => Key,
): Map<Key, number> {
  return new Map(
    [...sizes].flatMap(([key, size]) => {
      const to = shiftIndex(indexOf(key), shift);
      return to === undefined ? [] : [[keyOf(to), size] as const];
    }),
  );
}

function shiftFormulas({ sheets }: Draft, moved: DraftSheet, shift: Shift): void {
  for (const sheet of sheets)
    for (const [address, cell] of sheet.cells) {
      if (cell.formula === undefined) continue;
      const formula = shiftFormula(cell.formula, (qualifier) =>
        (qualifier === undefined ? sheet === moved : sheetNameMatches(qualifier, moved.name)) ? [shift] : [],
      );
      if (formula !== cell.formula) sheet.cells.set(address, { value: null, formula });
    }
}

function moveLines(draft: Draft, op: PlannedShift & { readonly sheetId: string }): void {
  const sheet = draftSheet(draft, op.sheetId);
  const shift = planOpShift(op);
  sheet.cells = shiftA1CellMap(sheet.cells, op);
  shiftFormulas(draft, sheet, shift);
  sheet.merges = sheet.merges.flatMap((merge) => shiftA1Range(merge, shift) ?? []);
  sheet.styles = sheet.styles.flatMap(([range, format]) => {
    const area = shiftArea(areaOf(range), shift);
    return area ? [[areaAddress(area), format] as const] : [];
  });
  const moving = { sheetId: sheet.id, sheetName: sheet.name, shift, tables: [] };
  for (const one of draft.sheets) one.visuals = one.visuals.map((visual) => movedAddedVisual(visual, moving));
  if (shift.axis === "row")
    sheet.rowHeights = shiftLines(
      sheet.rowHeights,
      shift,
      (row) => row - 1,
      (index) => index + 1,
    );
  else sheet.colWidths = shiftLines(sheet.colWidths, shift, columnOfLabel, columnLabel);
}

export const LAYOUT_CHANGES = {
  format_range: (draft, { sheetId, range, format }) => void draftSheet(draft, sheetId).styles.push([range, format]),
  merge_cells(draft, { sheetId, range }) {
    const sheet = draftSheet(draft, sheetId);
    const area = areaOf(range);
    if (cellCountOf(area) === 1) return;
    if (sheet.merges.some((merge) => areasTouch(areaOf(merge), area)))
      throw new Error(`${range} overlaps merged cells — unmerge them first.`);
    sheet.merges.push(areaAddress(area));
  },
  unmerge_cells(draft, { sheetId, range }) {
    const sheet = draftSheet(draft, sheetId);
    sheet.merges = sheet.merges.filter((merge) => !areasTouch(areaOf(merge), areaOf(range)));
  },
  set_row_height(draft, { sheetId, row, count, heightPoints }) {
    const { rowHeights } = draftSheet(draft, sheetId);
    for (let at = row; at < row + count; at++) rowHeights.set(at, heightPoints);
  },
  set_col_width(draft, { sheetId, column, count, widthPx }) {
    const { colWidths } = draftSheet(draft, sheetId);
    const first = columnOfLabel(column);
    for (let at = first; at < first + count; at++) colWidths.set(columnLabel(at), widthPx);
  },
  insert_rows: moveLines,
  delete_rows: moveLines,
  insert_cols: moveLines,
  delete_cols: moveLines,
} satisfies Partial<SessionOperations>;

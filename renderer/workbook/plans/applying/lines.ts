import { columnOfLabel, FORMULA_MAX_COLUMN, FORMULA_MAX_ROW } from "../../../../shared/workbook/index.ts";
import { makeRoom } from "../../grid/index.ts";
import { insertRows } from "./insert-rows.ts";
import { type Executors, inPlace, type PlanTarget, sheetOf } from "./target.ts";

/** The rows or columns from `first` on. The sheet is enlarged if it doesn't have them yet. */
function linesOf(target: PlanTarget, sheetId: string, what: "row" | "column", first: number, count: number) {
  const sheet = sheetOf(target, sheetId);
  const last = first + count - 1;
  if (last > (what === "row" ? FORMULA_MAX_ROW : FORMULA_MAX_COLUMN))
    throw new Error(`The ${what}s go beyond the worksheet grid (XFD1048576).`);
  makeRoom(sheet, {
    startRow: 0,
    startColumn: 0,
    endRow: what === "row" ? last : 0,
    endColumn: what === "row" ? 0 : last,
  });
  return sheet;
}

const rowsOf = (target: PlanTarget, { sheetId, row, count }: { sheetId: string; row: number; count: number }) =>
  linesOf(target, sheetId, "row", row - 1, count);
const columnsOf = (
  target: PlanTarget,
  { sheetId, column, count }: { sheetId: string; column: string; count: number },
) => linesOf(target, sheetId, "column", columnOfLabel(column), count);

const POINTS_TO_PIXELS = 96 / 72;

export const LINE_EXECUTORS = {
  insert_rows(target, op) {
    rowsOf(target, op);
    inPlace(target, () => insertRows(target, op.sheetId, op.row - 1, op.count));
  },
  delete_rows: (target, op) => inPlace(target, () => rowsOf(target, op).deleteRows(op.row - 1, op.count)),
  insert_cols: (target, op) =>
    inPlace(target, () => columnsOf(target, op).insertColumnsBefore(columnOfLabel(op.column), op.count)),
  delete_cols: (target, op) =>
    inPlace(target, () => columnsOf(target, op).deleteColumns(columnOfLabel(op.column), op.count)),
  set_row_height: (target, op) =>
    void rowsOf(target, op).setRowHeightsForced(op.row - 1, op.count, Math.round(op.heightPoints * POINTS_TO_PIXELS)),
  set_col_width: (target, op) =>
    void columnsOf(target, op).setColumnWidths(columnOfLabel(op.column), op.count, Math.round(op.widthPx)),
  set_rows_hidden(target, op) {
    const sheet = rowsOf(target, op);
    const first = op.row - 1;
    inPlace(target, () => (op.hidden ? sheet.hideRows(first, op.count) : sheet.showRows(first, op.count)));
  },
  set_cols_hidden(target, op) {
    const sheet = columnsOf(target, op);
    const first = columnOfLabel(op.column);
    inPlace(target, () => (op.hidden ? sheet.hideColumns(first, op.count) : sheet.showColumns(first, op.count)));
  },
  set_freeze(target, { sheetId, rows, columns }) {
    const sheet = sheetOf(target, sheetId);
    if (rows === 0 && columns === 0) sheet.cancelFreeze();
    else sheet.setFreeze({ xSplit: columns, ySplit: rows, startRow: rows || -1, startColumn: columns || -1 });
  },
} satisfies Partial<Executors>;

import { Direction, type IAccessor, type ICellData, ObjectMatrix, Worksheet } from "@univerjs/core";
import {
  type IInsertColCommandParams,
  InsertColByRangeCommand,
  InsertRangeMoveDownCommand,
  InsertRangeMoveRightCommand,
} from "@univerjs/sheets";
import { areaContains } from "../../../../shared/workbook/index.ts";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../grid/index.ts";
import { ownFormats, tablesOn } from "../../recording/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";

/**
 * New rows and columns take the formats of those before them. The grid reads these formats by this method, as they are
 * displayed. So the colours of conditional formats would become permanent in the new cells. Here it gets the cells' own
 * formats.
 */
export function patchInsertedFormats(): void {
  Worksheet.prototype.getCellWithFilteredInterceptors = function (row, column) {
    return this.getCellRaw(row, column);
  };
}

/**
 * New columns take the width of the column before them. The grid takes that of the column after, such as a wide total.
 * They also take its formats, but not the colours of a table that ends there.
 */
export function insertColumnsLikeThoseBefore({ api }: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  function withoutTables({ subUnitId, range, cellValue }: IInsertColCommandParams) {
    const before = range.startColumn - 1;
    const state = lazyWorkbookRef.current;
    const ending = state ? tablesOn(state, subUnitId).filter((table) => table.range.endColumn === before) : [];
    const ownOf = state && ending.length > 0 ? ownFormats(state, subUnitId) : undefined;
    const styles = api.getActiveWorkbook()?.getWorkbook().getStyles();
    if (!ownOf || !styles || !cellValue) return cellValue;
    const cells = new ObjectMatrix<ICellData>();
    new ObjectMatrix(cellValue).forValue((row, column, cell) => {
      const style = ending.some((table) => areaContains(table.range, row, before)) && styles.get(cell.s);
      cells.setValue(row, column, style ? { ...cell, s: ownOf(row, before, style) } : cell);
    });
    return cells.getMatrix();
  }
  return wrapMethod(InsertColByRangeCommand, "handler", (own) => (accessor: IAccessor, params) => {
    if (!params || params.range.startColumn === 0) return own(accessor, params);
    return own(accessor, { ...params, direction: Direction.RIGHT, cellValue: withoutTables(params) });
  });
}

/**
 * Cells inserted without a whole row or column take the formats of the cells that they push away, without a table's
 * colours.
 */
export function keepInsertedFormats({ api }: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  function withFormatsOnly(sheet: Worksheet): Disposer {
    const styles = api.getActiveWorkbook()?.getWorkbook().getStyles();
    const state = lazyWorkbookRef.current;
    const ownOf = state && ownFormats(state, sheet.getSheetId());
    return wrapMethod(sheet, "getCell", () => (row, column) => {
      const cell = sheet.getCellRaw(row, column);
      const style = ownOf && styles?.get(cell?.s);
      return style ? { ...cell, s: ownOf(row, column, style) } : cell;
    });
  }
  return inReverse(
    [InsertRangeMoveDownCommand, InsertRangeMoveRightCommand].map((command) =>
      wrapMethod(command, "handler", (own) => (accessor: IAccessor, params) => {
        const sheet = api.getActiveWorkbook()?.getActiveSheet().getSheet();
        const restore = sheet && withFormatsOnly(sheet);
        try {
          return own(accessor, params);
        } finally {
          restore?.();
        }
      }),
    ),
  );
}

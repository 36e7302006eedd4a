import { Direction, type IAccessor, Worksheet } from "@univerjs/core";
import { InsertColByRangeCommand, InsertRangeMoveDownCommand, InsertRangeMoveRightCommand } from "@univerjs/sheets";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../grid/index.ts";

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

/** New columns take the width of the column before them. The grid takes that of the column after, such as a wide total. */
export function insertColumnsLikeThoseBefore(): Disposer {
  return wrapMethod(
    InsertColByRangeCommand,
    "handler",
    (own) => (accessor: IAccessor, params) =>
      own(accessor, params && params.range.startColumn > 0 ? { ...params, direction: Direction.RIGHT } : params),
  );
}

/** Cells inserted without a whole row or column take the own formats of the cells that they push away. */
export function keepInsertedFormats({ api }: GridRuntime): Disposer {
  return inReverse(
    [InsertRangeMoveDownCommand, InsertRangeMoveRightCommand].map((command) =>
      wrapMethod(command, "handler", (own) => (accessor: IAccessor, params) => {
        const sheet = api.getActiveWorkbook()?.getActiveSheet().getSheet();
        const restore = sheet && wrapMethod(sheet, "getCell", () => (row, column) => sheet.getCellRaw(row, column));
        try {
          return own(accessor, params);
        } finally {
          restore?.();
        }
      }),
    ),
  );
}

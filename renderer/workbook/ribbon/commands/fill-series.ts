import { FORMULA_MAX_COLUMN, FORMULA_MAX_ROW } from "../../../../shared/workbook/index.ts";
import { roomFor } from "../../grid/index.ts";
import { cellFormat, type FillOptions, fillSeriesBlocks } from "../../panels/index.ts";
import type { GridTarget } from "../../view/index.ts";
import { inOneStep } from "./one-step.ts";

/** Writes the series into the selected cells, and from a single one on as far as its stop value leads. */
export function fillSeries(target: GridTarget, options: FillOptions): void {
  const { sheet, range } = target;
  const [top, left] = [range.getRow(), range.getColumn()];
  const room = options.direction === "rows" ? FORMULA_MAX_COLUMN + 1 - left : FORMULA_MAX_ROW + 1 - top;
  const blocks = fillSeriesBlocks(range.getRawValues(), options, room);
  inOneStep(target, () => {
    for (const { row, column, values } of blocks) {
      const [startRow, startColumn] = [top + row, left + column];
      const [endRow, endColumn] = [startRow + values.length - 1, startColumn + (values[0]?.length ?? 1) - 1];
      const filled = roomFor(sheet, { startRow, endRow, startColumn, endColumn });
      filled.setValues(values.map((cells) => [...cells]));
      // Dates and amounts go on as such.
      const first = options.direction === "rows" ? sheet.getRange(top + row, left) : sheet.getRange(top, left + column);
      const pattern = cellFormat(sheet, first).numberFormat;
      if (pattern !== "General") filled.setNumberFormat(pattern);
    }
  });
}

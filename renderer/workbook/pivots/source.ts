import type { CellArea } from "../../../shared/workbook/index.ts";
import { DAYS_FROM_1900 } from "../../../xlsx-runtime/formulas/index.ts";
import { type PlanTarget, sheetOf, sizeOf } from "../plans/index.ts";
import type { SourceCell } from "./compute.ts";

/** The cells that a pivot table sums up, the headers first. */
export async function readPivotSource(target: PlanTarget, sheetId: string, area: CellArea): Promise<SourceCell[][]> {
  await target.settle();
  // Numbers that name a member are told as they are shown.
  await target.load(sheetId, area);
  const cells = await target.readCells(sheetId, area);
  target.assertCurrent();
  const sheet = sheetOf(target, sheetId);
  const { date1904 } = target.state.file;
  const { rows, columns } = sizeOf(area);
  return Array.from({ length: rows }, (_, down) =>
    Array.from({ length: columns }, (__, right): SourceCell => {
      const [row, column] = [area.startRow + down, area.startColumn + right];
      const { value } = cells.at(row, column);
      if (typeof value === "boolean") return { value, text: String(value).toUpperCase() };
      if (typeof value !== "number") return { value, text: value ?? "" };
      let text: string | undefined;
      return {
        value,
        // Asked for a few columns only, and dear.
        get text() {
          text ??= sheet.getRange(row, column).getDisplayValue() || String(value);
          return text;
        },
        ...(date1904 && { serial: value + DAYS_FROM_1900 }),
      };
    }),
  );
}

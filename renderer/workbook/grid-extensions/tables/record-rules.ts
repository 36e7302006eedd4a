import { Rectangle } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { areasTouch, type CellArea } from "../../../../shared/workbook/index.ts";
import { FEWEST_ALIKE, type LastRecords } from "../../formulas/index.ts";
import { type GridRuntime, targetOf } from "../../grid/index.ts";
import { rulesGrown } from "../rules/grown-rules.ts";

/** The list's validations and conditional formats, with new records down to `endRow` among their cells. */
export function rulesTakenOver(
  runtime: GridRuntime,
  sheet: FWorksheet,
  { rows, startColumn, endColumn }: LastRecords,
  endRow: number,
): ReturnType<typeof rulesGrown> {
  const [last = 0] = rows;
  const isOfList = (range: CellArea) =>
    range.endRow === last && areasTouch(range, { startRow: last, endRow: last, startColumn, endColumn });
  return rulesGrown(runtime, targetOf(sheet), {
    ranges(before, taken) {
      // The cells of a rule may be in pieces, where records were copied or sorted.
      const isShared = ({ startColumn, endColumn }: CellArea) =>
        rows.filter((row) =>
          before.some(
            (one) =>
              one.startRow <= row && one.endRow >= row && one.startColumn <= startColumn && one.endColumn >= endColumn,
          ),
        ).length >= FEWEST_ALIKE;
      const grown = before.map((range) => {
        const joining = { ...range, startRow: last + 1, endRow };
        // Copies that were put there have brought some of it.
        const isFree =
          before.every((one) => !areasTouch(one, joining) || Rectangle.contains(joining, one)) &&
          !taken.some((one) => areasTouch(one, joining) && !before.includes(one));
        return isOfList(range) && isFree && isShared(range) ? { ...range, endRow } : range;
      });
      const isGrown = (range: CellArea) => !before.includes(range);
      const isWithin = (range: CellArea) => grown.some((one) => isGrown(one) && Rectangle.contains(one, range));
      return { before, after: grown.filter((range) => isGrown(range) || !isWithin(range)) };
    },
  });
}

import { Rectangle } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { areasTouch, type CellArea } from "../../../../shared/workbook/index.ts";
import { type LastRecords, MIN_ALIKE } from "../../formulas/index.ts";
import { type GridRuntime, targetOf } from "../../grid/index.ts";
import { growRules } from "../rules/grown-rules.ts";

/** Extends the list's validations and conditional formats to new records down to `endRow`. */
export function rulesTakenOver(
  runtime: GridRuntime,
  sheet: FWorksheet,
  { rows, startColumn, endColumn }: LastRecords,
  endRow: number,
): ReturnType<typeof growRules> {
  const [last = 0] = rows;
  const isOfList = (range: CellArea) =>
    range.endRow === last && areasTouch(range, { startRow: last, endRow: last, startColumn, endColumn });
  return growRules(runtime, targetOf(sheet), {
    ranges(before, taken) {
      // After copying or sorting, a rule may have several areas, so the rows are checked in all of them.
      const isShared = ({ startColumn, endColumn }: CellArea) =>
        rows.filter((row) =>
          before.some(
            (one) =>
              one.startRow <= row && one.endRow >= row && one.startColumn <= startColumn && one.endColumn >= endColumn,
          ),
        ).length >= MIN_ALIKE;
      const grown = before.map((range) => {
        const joining = { ...range, startRow: last + 1, endRow };
        // Pasted records may already have brought the rule for some cells.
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

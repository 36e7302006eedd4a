import {
  type ICellData,
  type Injector,
  type IRange,
  type Nullable,
  ObjectMatrix,
  type Worksheet,
} from "@univerjs/core";
import { FormulaDataModel } from "@univerjs/engine-formula";
import type { IDiscreteRange } from "@univerjs/sheets";
import { PREDEFINED_HOOK_NAME_PASTE } from "@univerjs/sheets-ui";
import { areaContains } from "../../../../shared/workbook/index.ts";
import { spilledResults } from "../../grid/index.ts";
import { isPastedAsValues } from "./copied-area.ts";

/**
 * Returns a function for the spilled results in copied cells. It returns nothing if the formula itself is copied as
 * well, since that will spill again. Undefined if the sheet has no spilled results.
 */
export function copiedResults(
  injector: Injector,
  source: Worksheet,
  copied: IDiscreteRange,
  pasteType: string,
): ((row: number, column: number) => Nullable<ICellData>) | undefined {
  const results = spilledResults(injector, source);
  if (Object.keys(results).length === 0) return undefined;
  const all = (row: number, column: number) => results[row]?.[column];
  if (pasteType === PREDEFINED_HOOK_NAME_PASTE.SPECIAL_PASTE_VALUE || isPastedAsValues(copied, pasteType)) return all;
  const filled = injector.get(FormulaDataModel).getArrayFormulaRange()[source.getUnitId()]?.[source.getSheetId()];
  const left: IRange[] = [];
  new ObjectMatrix<IRange>(filled ?? {}).forValue((row, column, area) => {
    if (!copied.rows.includes(row) || !copied.cols.includes(column)) left.push(area);
  });
  return (row, column) => (left.some((area) => areaContains(area, row, column)) ? all(row, column) : undefined);
}

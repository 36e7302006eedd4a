import { cellCountOf } from "../../../../shared/workbook/index.ts";
import { areaOf } from "../../plans/index.ts";
import { findSheet, readShownCells, sheetDimensions, type WorkbookAccess } from "./access.ts";
import { collectValueStatistics, type ValueStatistics } from "./statistics.ts";

export async function aggregateRange(
  access: WorkbookAccess,
  range: string,
  sheetId: string | undefined,
  top: number,
): Promise<ValueStatistics> {
  const { id } = findSheet(access, sheetId);
  const area = areaOf(range);
  const { rows, columns } = sheetDimensions(access, id);
  const statistics = collectValueStatistics();
  // Only cells within the used range are read. The area may be completely outside of it.
  const used = { ...area, endRow: Math.min(area.endRow, rows - 1), endColumn: Math.min(area.endColumn, columns - 1) };
  const isEmpty = used.endRow < used.startRow || used.endColumn < used.startColumn;
  const filled = isEmpty ? [] : (await readShownCells(access, id, used)).entries();
  for (const { cell } of filled) {
    if (cell.date === undefined) statistics.add(cell.value);
    else statistics.addDate(cell.date);
  }
  statistics.addEmpty(cellCountOf(area) - filled.length);
  return statistics.finish(top);
}

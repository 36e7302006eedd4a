/** Finds columns in the sources of pivot tables that have no heading, for which many programs refuse a refresh. */
import { cellAddress } from "../../../shared/workbook/index.ts";
import { hasContent } from "../grid/index.ts";
import type { PlanTarget } from "../plans/index.ts";
import { filePivots, sourceOf } from "../view/index.ts";
import { readDefinition } from "./read-definition.ts";
import { recordedPivots } from "./records.ts";

/** The cells of a sheet where the headings are missing, as in "Sales!B1". */
export async function missingHeadings({ workbook, state }: PlanTarget, onSheet: string): Promise<string[]> {
  const sources = recordedPivots(state).map(({ record }) => ({
    sheetId: record.sourceSheetId,
    area: record.sourceArea,
  }));
  for (const pivot of filePivots(state)) {
    const definition = await readDefinition(state, pivot).catch(() => undefined);
    const source = definition && sourceOf(state, pivot, definition);
    if (source) sources.push(source);
  }
  const missing = new Set<string>();
  for (const { sheetId, area } of sources) {
    const sheet = sheetId === onSheet ? workbook.getSheetBySheetId(sheetId) : undefined;
    const lastColumn = Math.min(area.endColumn, (sheet?.getMaxColumns() ?? 0) - 1);
    for (let column = area.startColumn; sheet && column <= lastColumn; column++)
      if (!hasContent(sheet.getSheet().getCellRaw(area.startRow, column)))
        missing.add(`${sheet.getSheetName()}!${cellAddress(area.startRow, column)}`);
  }
  return [...missing];
}

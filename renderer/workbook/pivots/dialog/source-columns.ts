import { areaOnSheet, type CellArea, columnLabel, parseArea } from "../../../../shared/workbook/index.ts";
import { resolveReference } from "../../dialogs/index.ts";
import { holdsNumbers, readFileCells } from "../../reading/index.ts";
import type { ViewContext } from "../../view/index.ts";
import { fieldName } from "../plan-pivot.ts";
import { headingAt } from "../source.ts";
import { t as shared } from "../texts.ts";
import type { SourceColumn } from "./specification.ts";

const MAX_OFFERED_COLUMNS = 26;

export interface SourcePlace {
  readonly sheetId: string;
  readonly area: CellArea;
}

/** The source given by a text such as "=Sales!$A$1:$D$9". */
export function sourcePlaceOf({ gridRef }: ViewContext, text: string, sheetId?: string): SourcePlace | undefined {
  const workbook = gridRef.current?.api.getActiveWorkbook();
  const found = resolveReference(text, []);
  const area = parseArea(found?.address);
  const sheet =
    found?.sheet !== undefined
      ? workbook?.getSheetByName(found.sheet)
      : sheetId === undefined
        ? workbook?.getActiveSheet()
        : workbook?.getSheetBySheetId(sheetId);
  if (!sheet || !area) return undefined;
  return {
    sheetId: sheet.getSheetId(),
    area: areaOnSheet(area, sheet.getMaxRows(), sheet.getMaxColumns()),
  };
}

/**
 * How many rows are checked to find the type of a column. Columns such as debits and credits may begin with many empty
 * cells.
 */
const SAMPLE_ROWS = 500;

/** The columns of a source. There are none if it has no rows below its headers. Existing fields keep their names. */
export async function pivotSourceColumns(
  context: ViewContext,
  { sheetId, area }: SourcePlace,
  known?: readonly string[],
): Promise<SourceColumn[]> {
  const runtime = context.gridRef.current;
  const state = context.lazyWorkbookRef.current;
  const workbook = runtime?.api.getActiveWorkbook();
  if (!runtime || !workbook || !state || area.endRow === area.startRow) return [];
  const endColumn = Math.min(area.endColumn, area.startColumn + MAX_OFFERED_COLUMNS - 1);
  const top = { ...area, endRow: Math.min(area.endRow, area.startRow + SAMPLE_ROWS), endColumn };
  const cells = await readFileCells(runtime, { workbook, state }, sheetId, top);
  return Array.from({ length: endColumn - area.startColumn + 1 }, (_, at) => {
    const colIndex = area.startColumn + at;
    const members = Array.from({ length: top.endRow - top.startRow }, (_, down) => {
      const row = top.startRow + 1 + down;
      return { value: cells.at(row, colIndex).value, format: cells.formatAt(row, colIndex) };
    });
    const names = members.flatMap(({ value }) => value ?? []);
    const label = fieldName(headingAt(cells, { row: area.startRow, column: colIndex }, state.file.date1904, known));
    return {
      label: label || shared.appColumnLabel({ col: columnLabel(colIndex) }),
      colIndex,
      isNumeric: holdsNumbers(members),
      repeats: new Set(names).size < names.length,
    };
  });
}

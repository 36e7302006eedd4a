/** Reads values of cells that may not be in the grid. */
import { pause } from "../../../shared/index.ts";
import {
  areaContains,
  type CellArea,
  type CellScalar,
  cellCountOf,
  MAX_RANGE_CELLS,
  parseArea,
} from "../../../shared/workbook/index.ts";
import { UserError } from "../../ui-kit/index.ts";
import { contentsOf, type GridRuntime, hasContent } from "../grid/index.ts";
import { cellKey } from "../journal/index.ts";
import { hostSheetId, type LazyWorkbook, worksheetOf } from "../view/index.ts";
import { readScreen } from "./screen-read.ts";
import { readingTexts as t } from "./texts.ts";
import { isSheetWhole } from "./whole-sheet.ts";

const MAX_CHART_CELLS = 2000;
const INDEX_WAIT_MS = 15_000;
const INDEX_POLL_MS = 400;

/**
 * The values of a range by rows. Undefined if they can't be read. `maxInGrid` is the limit if all cells are in the
 * grid.
 */
export async function readRangeValues(
  lazy: LazyWorkbook,
  { api }: GridRuntime,
  sheetId: string,
  address: string,
  maxInGrid = MAX_CHART_CELLS,
): Promise<(CellScalar | undefined)[][]> {
  const sheet = api.getActiveWorkbook()?.getSheetBySheetId(sheetId);
  if (!sheet) throw new Error(`Unknown sheet: ${sheetId}`);
  const range = address.toUpperCase().replaceAll("$", "");
  const area = parseArea(range);
  const isInGrid = (lazy.formulaMode && isSheetWhole(lazy, sheetId)) || !worksheetOf(lazy, sheetId);
  const max = isInGrid ? maxInGrid : MAX_CHART_CELLS;
  if (!area || cellCountOf(area) > max) throw new UserError(t.appRangeTooManyCells({ range, max }));
  const { startRow, startColumn, endRow, endColumn } = area;
  if (isInGrid) {
    const contentAt = contentsOf(sheet);
    return sheet
      .getRange(startRow, startColumn, endRow - startRow + 1, endColumn - startColumn + 1)
      .getRawValues()
      .map((row, down) =>
        row.map((value, right) => {
          if (value) return value;
          // A cell whose text was deleted counts as empty, but not a formula with an empty text as result.
          const content = contentAt(startRow + down, startColumn + right);
          return hasContent(content) ? (content?.v ?? undefined) : undefined;
        }),
      );
  }
  const read = await readScreen(lazy, sheetId, area);
  if (!read?.raw.indexingComplete && (read?.indexedThroughScreen ?? -1) < endRow)
    throw new UserError(t.appSheetStillIndexing());
  return withSessionValues(lazy, sheetId, area, read?.screen.cells ?? []);
}

function withSessionValues(
  { editJournal }: LazyWorkbook,
  sheetId: string,
  area: CellArea,
  cells: readonly { readonly row: number; readonly column: number; readonly value: CellScalar }[],
): (CellScalar | undefined)[][] {
  const ofFile = new Map(cells.map(({ row, column, value }) => [cellKey(row, column), value]));
  const edits = editJournal.cells.get(sheetId);
  const valueAt = (row: number, column: number) => {
    const edit = edits?.get(cellKey(row, column));
    if (edit?.hasValue) return edit.value;
    return ofFile.get(cellKey(row, column));
  };
  return Array.from({ length: area.endRow - area.startRow + 1 }, (_, down) =>
    Array.from({ length: area.endColumn - area.startColumn + 1 }, (_, across) =>
      valueAt(area.startRow + down, area.startColumn + across),
    ),
  );
}

/** The numbers of a range of the file, with NaN for other cells. Waits until the host has indexed all of them. */
export async function readNumericRange(
  lazy: LazyWorkbook,
  sheetId: string,
  range: CellArea,
): Promise<number[] | undefined> {
  if (cellCountOf(range) > MAX_RANGE_CELLS) return undefined;
  const deadline = Date.now() + INDEX_WAIT_MS;
  const { sessionId } = lazy.file;
  try {
    for (;;) {
      const read = await window.workbookHost.readWorkbookRange({
        sessionId,
        sheetId: hostSheetId(lazy, sheetId),
        range,
      });
      if (read.indexingComplete || (read.indexedThroughRow ?? -1) >= range.endRow)
        return read.cells
          .filter(({ row, column }) => areaContains(range, row, column))
          .map(({ value }) => asNumber(value));
      if (Date.now() > deadline) return undefined;
      await pause(INDEX_POLL_MS);
    }
  } catch {
    return undefined;
  }
}

function asNumber(value: CellScalar): number {
  const number = Number(value ?? 0);
  return Number.isFinite(number) ? number : Number.NaN;
}

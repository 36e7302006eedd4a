/** Reads the file in the coordinates of the grid, in which rows and columns may have moved. */
import {
  type CellArea,
  MAX_RANGE_CELLS,
  unpack,
  type WorkbookRangeRequest,
  type WorkbookRangeResult,
} from "../../../shared/workbook/index.ts";
import {
  type LoadedScreen,
  mapScreenToCurrent,
  type StructuralOp,
  toCurrentIndex,
  toFileIndex,
} from "../journal/index.ts";
import { hostSheetId, type LazyWorkbook, worksheetOf } from "../view/index.ts";
import { currentFormulas } from "./file-formulas.ts";
import { rememberFormulas } from "./remember.ts";

export interface ScreenRead {
  readonly raw: WorkbookRangeResult;
  readonly screen: LoadedScreen;
  /** The last row that the host has indexed so far. Undefined if there is none. */
  readonly indexedThroughScreen?: number;
}

/**
 * Reads an area. Undefined if the sheet isn't in the file, or if the workbook was closed meanwhile. If the file was
 * saved meanwhile, the area is read from the new one.
 */
export async function readScreen(lazy: LazyWorkbook, sheetId: string, area: CellArea): Promise<ScreenRead | undefined> {
  const { sessionId } = lazy.file;
  const read: WorkbookRangeResult[] = [];
  for (const request of requestsFor(lazy, sheetId, area)) {
    read.push(await window.workbookHost.readWorkbookRange(request));
    if (lazy.disposed) return undefined;
    if (lazy.file.sessionId !== sessionId) return readScreen(lazy, sheetId, area);
  }
  return screenOf(lazy, sheetId, area, read);
}

/**
 * Reads many areas with one request. Each is unpacked on demand. They are valid until the file is saved, or until its
 * cells move.
 */
export async function readScreens(
  lazy: LazyWorkbook,
  sheetId: string,
  areas: readonly CellArea[],
): Promise<(() => ScreenRead | undefined)[]> {
  const requests = areas.map((area) => requestsFor(lazy, sheetId, area));
  const packed = await window.workbookHost.readWorkbookRanges(requests.flat());
  let last = 0;
  return areas.map((area, at) => {
    const first = last;
    last += requests[at]?.length ?? 0;
    const own = packed.slice(first, last);
    return () => screenOf(lazy, sheetId, area, own.map(unpack));
  });
}

/** The ranges of the file that lie in an area of the grid. There are none if all its cells are new. */
function requestsFor(lazy: LazyWorkbook, sheetId: string, area: CellArea): WorkbookRangeRequest[] {
  const ops = lazy.editJournal.structuralOps.get(sheetId) ?? [];
  const rows = spansInFile(ops, "row", area.startRow, Math.min(area.endRow, area.startRow + MAX_RANGE_CELLS - 1));
  const columns = spansInFile(ops, "column", area.startColumn, area.endColumn);
  const first = columns[0]?.[0];
  const last = columns.at(-1)?.[1];
  if (!worksheetOf(lazy, sheetId) || first === undefined || last === undefined) return [];
  const height = Math.max(1, Math.floor(MAX_RANGE_CELLS / (last - first + 1)));
  const { sessionId } = lazy.file;
  const requests: WorkbookRangeRequest[] = [];
  for (const [from, to] of rows)
    for (let startRow = from; startRow <= to; startRow += height) {
      const range = { startRow, startColumn: first, endRow: Math.min(to, startRow + height - 1), endColumn: last };
      requests.push({ sessionId, sheetId: hostSheetId(lazy, sheetId), range });
    }
  return requests;
}

function screenOf(
  lazy: LazyWorkbook,
  sheetId: string,
  area: CellArea,
  [first, ...others]: readonly WorkbookRangeResult[],
): ScreenRead | undefined {
  if (!first) return undefined;
  const raw = others.reduce(joined, first);
  const ops = lazy.editJournal.structuralOps.get(sheetId) ?? [];
  rememberFormulas(lazy, sheetId, raw.cells);
  const through = raw.indexingComplete ? area.endRow : indexedRow(ops, raw.indexedThroughRow);
  const screen = mapScreenToCurrent(ops, raw);
  const toCurrent = currentFormulas(lazy, sheetId);
  const cells = screen.cells.map((cell) => {
    const formula = cell.formula && toCurrent(cell.formula);
    return formula === cell.formula ? cell : { ...cell, formula };
  });
  return { raw, screen: { ...screen, cells }, ...(through !== undefined && { indexedThroughScreen: through }) };
}

/** The runs of the file's rows or columns that are now between `first` and `last`. */
function spansInFile(
  ops: readonly StructuralOp[],
  axis: "row" | "column",
  first: number,
  last: number,
): readonly (readonly [number, number])[] {
  if (ops.length === 0) return [[first, last]];
  const spans: [number, number][] = [];
  for (let index = first; index <= last; index++) {
    const inFile = toFileIndex(ops, axis, index);
    if (inFile === undefined) continue;
    const span = spans.at(-1);
    if (span && span[1] === inFile - 1) span[1] = inFile;
    else spans.push([inFile, inFile]);
  }
  return spans.sort((a, b) => a[0] - b[0]);
}

function indexedRow(ops: readonly StructuralOp[], row: number | null): number | undefined {
  for (let at = row ?? -1; at >= 0; at--) {
    const current = toCurrentIndex(ops, "row", at);
    if (current !== undefined) return current;
  }
  return undefined;
}

/** Joins the results for several ranges. Rules and merges may be in more than one of them, but are listed once. */
function joined(before: WorkbookRangeResult, next: WorkbookRangeResult): WorkbookRangeResult {
  return {
    ...next,
    cells: [...before.cells, ...next.cells],
    rows: [...before.rows, ...next.rows],
    merges: distinct([...before.merges, ...next.merges]),
    hyperlinks: [...before.hyperlinks, ...next.hyperlinks],
    conditionalRules: distinct([...before.conditionalRules, ...next.conditionalRules]),
    dataValidations: distinct([...before.dataValidations, ...next.dataValidations]),
  };
}

function distinct<Item>(items: readonly Item[]): Item[] {
  return [...new Map(items.map((item) => [JSON.stringify(item), item])).values()];
}

/** Loads the visible cells into the grid, with a margin around them, and frozen rows and columns. */
import type { FWorksheet } from "@univerjs/sheets/facade";
import {
  areaAddress,
  areaAround,
  areaHolds,
  type CellArea,
  type CellPosition,
  cellCountOf,
  MAX_RANGE_CELLS,
  type WorksheetMetadata,
} from "../../../shared/workbook/index.ts";
import { installSheetFeatures, showFileFilter } from "../features/index.ts";
import { type GridRuntime, visibleRange } from "../grid/index.ts";
import { readScreen, readingTexts as t } from "../reading/index.ts";
import {
  type LazyWorkbook,
  type MessageSink,
  type Ref,
  runWorkbookTask,
  sheetExtent,
  unitIdOf,
  type ViewContext,
  type WorkbookTask,
  worksheetOf,
} from "../view/index.ts";
import { autoFitWrappedRows } from "./auto-fit.ts";
import { applyMerges, applyRowMetadata } from "./cells/row-metadata.ts";
import { clampWindow } from "./clamp-window.ts";
import { installFormulaIds } from "./formula-ids.ts";
import { writeWindow } from "./window-writer.ts";

/** A load task always has its workbook. */
export interface LoadTask extends WorkbookTask {
  readonly state: LazyWorkbook;
}

const WITHOUT_VIEW = { height: 79, width: 15 } as const;
const MAX_FROZEN_LINES = 8;

/** Runs `load` while the sheet still belongs to the opened file; does nothing for any other sheet. */
export async function runSheetLoadTask<Result>(
  runtime: GridRuntime,
  lazyWorkbookRef: Ref<LazyWorkbook>,
  sheet: FWorksheet,
  load: (task: LoadTask) => Result | Promise<Result>,
): Promise<Result | undefined> {
  const lazy = lazyWorkbookRef.current;
  if (!lazy || !belongsTo(lazy, sheet)) return undefined;
  const view: ViewContext = { gridRef: { current: runtime }, lazyWorkbookRef };
  const isOurs = () => lazyWorkbookRef.current === lazy && !lazy.disposed && belongsTo(lazy, sheet);
  return runWorkbookTask(
    view,
    (task) =>
      task.state === lazy && task.isCurrent() && isOurs()
        ? load({ ...task, state: lazy, isCurrent: () => task.isCurrent() && isOurs() })
        : undefined,
    "load",
  );
}

function belongsTo({ file }: LazyWorkbook, sheet: FWorksheet): boolean {
  const workbook = sheet.getWorkbook();
  return workbook.getUnitId() === unitIdOf(file) && workbook.getSheetBySheetId(sheet.getSheetId()) === sheet.getSheet();
}

/** Loads the visible window, or the one around a target cell. */
export async function loadVisibleWindow(sheet: FWorksheet, task: LoadTask, target?: CellPosition): Promise<void> {
  const metadata = worksheetOf(task.state, sheet.getSheetId());
  const extent = sheetExtent(task.state, sheet.getSheetId());
  if (!task.isCurrent() || !metadata || !extent || extent.rows < 1 || extent.columns < 1) return;
  const visible = visibleRange(sheet);
  const window = clampWindow(
    target ? windowAt(target, visible, metadata.rightToLeft === true) : visible,
    extent.rows,
    extent.columns,
  );
  await installWindow(sheet, metadata, withMargins(window, extent.rows, extent.columns), task);
}

function windowAt({ row, column }: CellPosition, visible: CellArea | undefined, rightToLeft: boolean): CellArea {
  const height = visible ? visible.endRow - visible.startRow : WITHOUT_VIEW.height;
  const width = visible ? visible.endColumn - visible.startColumn : WITHOUT_VIEW.width;
  const startColumn = rightToLeft ? Math.max(0, column - width) : column;
  return { startRow: row, endRow: row + height, startColumn, endColumn: startColumn + width };
}

/** The window with a margin, so that cells are already loaded when people scroll a little. */
function withMargins(window: CellArea, rows: number, columns: number): CellArea {
  const height = window.endRow - window.startRow + 1;
  const wide: CellArea = {
    startColumn: Math.max(0, window.startColumn - 10),
    endColumn: Math.min(columns - 1, window.endColumn + 10),
    startRow: window.startRow,
    endRow: window.endRow,
  };
  const width = wide.endColumn - wide.startColumn + 1;
  const room = Math.max(0, Math.floor(MAX_RANGE_CELLS / width) - height);
  const margin = Math.min(4 * height, Math.floor(room / 2));
  return {
    ...wide,
    startRow: Math.max(0, window.startRow - margin),
    endRow: Math.min(rows - 1, window.endRow + margin),
  };
}

/**
 * Loads a window, and returns whether its cells are in the grid. Only one area of each sheet is kept, so the previous
 * one is removed.
 */
export async function installWindow(
  sheet: FWorksheet,
  metadata: WorksheetMetadata,
  window: CellArea,
  task: LoadTask,
): Promise<boolean> {
  const { state: lazy, runtime } = task;
  const sheetId = sheet.getSheetId();
  const before = lazy.loadedRanges.get(sheetId);
  if (lazy.flags.preloadComplete || (before && areaHolds(before, window))) return true;
  const read = await readScreen(lazy, sheetId, window);
  if (!read || !task.isCurrent()) return false;
  const { cells, rows, merges } = read.screen;
  // The whole workbook may have been loaded meanwhile.
  if (lazy.flags.preloadComplete) return true;
  writeWindow(runtime, lazy, sheet, {
    window,
    cells,
    rows,
    metadata,
    ...(before && !lazy.formulaMode && { cleared: before }),
  });
  lazy.loadedRanges.set(sheetId, window);
  applyRowMetadata(runtime, sheet, lazy, rows);
  applyMerges(runtime, sheet, lazy, merges);
  installSheetFeatures(runtime, lazy, sheetId, read);
  showFileFilter(runtime, lazy, sheet, false);
  installFormulaIds(runtime, lazy, sheet);
  autoFitWrappedRows(runtime, sheet, lazy, read.screen, window);
  for (const strip of frozenStrips(metadata, window)) await loadFrozenStrip(runtime, sheet, metadata, strip, task);
  return true;
}

/** The frozen columns beside a window and the frozen rows above it, which are visible wherever people scroll. */
function frozenStrips({ freeze }: WorksheetMetadata, window: CellArea): (readonly [name: string, strip: CellArea])[] {
  const { frozenColumns = 0, frozenRows = 0 } = freeze ?? {};
  const isApart = (frozen: number, start: number) => frozen > 0 && frozen <= MAX_FROZEN_LINES && start >= frozen;
  return [
    ...(isApart(frozenColumns, window.startColumn)
      ? [["columns", { ...window, startColumn: 0, endColumn: frozenColumns - 1 }] as const]
      : []),
    ...(isApart(frozenRows, window.startRow)
      ? [["rows", { ...window, startRow: 0, endRow: frozenRows - 1 }] as const]
      : []),
  ];
}

async function loadFrozenStrip(
  runtime: GridRuntime,
  sheet: FWorksheet,
  metadata: WorksheetMetadata,
  [name, strip]: readonly [name: string, strip: CellArea],
  task: LoadTask,
): Promise<void> {
  const { state: lazy } = task;
  const place = `${sheet.getSheetId()} ${name}`;
  const key = areaAddress(strip);
  if (lazy.frozenStripKeys.get(place) === key) return;
  lazy.frozenStripKeys.set(place, key);
  const forget = () => lazy.frozenStripKeys.delete(place);
  try {
    const read = await readScreen(lazy, sheet.getSheetId(), strip);
    const lastRow = Math.min(read?.indexedThroughScreen ?? -1, strip.endRow);
    if (!read || !task.isCurrent() || lastRow < strip.startRow) return void forget();
    const installed = { ...strip, endRow: lastRow };
    const { cells, rows } = read.screen;
    writeWindow(runtime, lazy, sheet, { window: installed, cells, rows, metadata });
    installFormulaIds(runtime, lazy, sheet, installed);
    autoFitWrappedRows(runtime, sheet, lazy, read.screen, installed);
  } catch {
    forget();
  }
}

/** The most cells that are loaded for a single request. */
const MAX_LOADED_CELLS = 200_000;

/**
 * Loads an area, and returns whether its cells are in the grid. This is called before commands that need these cells.
 */
export async function loadRangeIntoGrid(
  runtime: GridRuntime,
  lazyWorkbookRef: Ref<LazyWorkbook>,
  sheet: FWorksheet,
  area: CellArea,
  showMessage: MessageSink,
): Promise<boolean> {
  const lazy = lazyWorkbookRef.current;
  if (!lazy || lazy.flags.preloadComplete) return true;
  const sheetId = sheet.getSheetId();
  const metadata = worksheetOf(lazy, sheetId);
  const extent = sheetExtent(lazy, sheetId);
  // New sheets, and cells beyond those of the file, only exist in the grid.
  if (!metadata || !extent || area.startRow >= extent.rows || area.startColumn >= extent.columns) return true;
  const asked = clampWindow(area, extent.rows, extent.columns);
  const visible = visibleRange(sheet);
  const withView = visible && clampWindow(areaAround(area, visible), extent.rows, extent.columns);
  // Only one area of each sheet is kept, so it should include the visible cells.
  const window = withView && cellCountOf(withView) <= MAX_LOADED_CELLS ? withView : asked;
  if (cellCountOf(window) > MAX_LOADED_CELLS) {
    showMessage(t.appRangeTooManyCells({ range: areaAddress(area), max: MAX_LOADED_CELLS }));
    return false;
  }
  try {
    return (
      (await runSheetLoadTask(runtime, lazyWorkbookRef, sheet, (task) =>
        installWindow(sheet, metadata, window, task),
      )) === true
    );
  } catch {
    return false;
  }
}

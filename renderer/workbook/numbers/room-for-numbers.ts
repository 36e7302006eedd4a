import {
  CellValueType,
  type ICellData,
  type IDisposable,
  type IRange,
  type IStyleData,
  type IUndoRedoItem,
  IUndoRedoService,
  type Nullable,
  toDisposable,
  type Worksheet,
} from "@univerjs/core";
import { DEFAULT_PADDING_DATA, FontCache, getFontStyleString } from "@univerjs/engine-render";
import {
  type ISetRangeValuesCommandParams,
  type ISetRangeValuesMutationParams,
  SetRangeValuesCommand,
  SetRangeValuesMutation,
} from "@univerjs/sheets";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { GridHistory, type GridRuntime, isFitted, withFittedWidth } from "../grid/index.ts";
import { isSheetProtected } from "../protection/index.ts";
import type { GridTarget, ViewContext } from "../view/index.ts";
import { GENERAL_CHARACTERS, generalDisplayWithin } from "./general.ts";

/** The most rows that are measured, since more would block the page. */
const MAX_ROWS = 2000;
const MAX_TEXT_WIDTH = 300;

/**
 * The text of a cell in a column that is wide enough. For a number without a format, the displayed text may be
 * shortened, so it is built from the value.
 */
function uncutText(worksheet: Worksheet, row: number, column: number): string {
  const cell = worksheet.getCell(row, column);
  const value = worksheet.getCellRaw(row, column)?.v;
  const { n } = worksheet.getComposedCellStyleByCellData(row, column, cell);
  const isPlain =
    typeof value === "number" && cell?.t === CellValueType.NUMBER && (n?.pattern ?? "General") === "General";
  return isPlain ? generalDisplayWithin(value, GENERAL_CHARACTERS) : String(cell?.v ?? "");
}

/** The factor by which numbers may be compressed. Replacements for missing fonts are sometimes slightly wider. */
export const DRAWN_NARROWER = 1.04;

/** The width of a cell's text, and the space that is needed around it. */
function measuredText(worksheet: Worksheet, row: number, column: number, style: IStyleData) {
  const { width } = FontCache.getMeasureText(uncutText(worksheet, row, column), getFontStyleString(style).fontCache);
  return { width, padding: (style.pd?.l ?? DEFAULT_PADDING_DATA.l) + DEFAULT_PADDING_DATA.r };
}

/** Whether a number is displayed as ####. */
export function isNumberCut(sheet: FWorksheet, row: number, column: number): boolean {
  const worksheet = sheet.getSheet();
  if (typeof worksheet.getCellRaw(row, column)?.v !== "number" || worksheet.getMergedCell(row, column)) return false;
  const cell = worksheet.getCell(row, column);
  const style = worksheet.getComposedCellStyleByCellData(row, column, cell);
  // A number without a format is shortened instead.
  if (cell?.t !== CellValueType.NUMBER || (style.n?.pattern ?? "General") === "General") return false;
  const columns = worksheet.getColumnManager();
  const { width, padding } = measuredText(worksheet, row, column, style);
  return columns.getColVisible(column) && width > (columns.getColumnWidth(column) - padding) * DRAWN_NARROWER;
}

type Cells = Pick<GridTarget, "sheet" | "ranges">;

/** Widens columns for numbers that would be displayed as ####, unless people have set the width. */
export const makeRoomForNumbers = (cells: Cells): void => widenColumns(cells, { forTexts: false, overSet: false });

interface Widening {
  /** Whether columns are also widened for texts. */
  readonly forTexts: boolean;
  /** Whether widths that people have set are changed, too. */
  readonly overSet: boolean;
}

export function widenColumns({ sheet, ranges }: Cells, { forTexts, overSet }: Widening): void {
  const worksheet = sheet.getSheet();
  const columns = worksheet.getColumnManager();
  for (const { startRow, endRow, startColumn, endColumn } of ranges) {
    const lastRow = Math.min(endRow, startRow + MAX_ROWS);
    for (let column = startColumn; column <= endColumn; column++) {
      const before = columns.getColumn(column);
      if (before?.w !== undefined && !overSet && !isFitted(before)) continue;
      const now = columns.getColumnWidth(column);
      let needed = now;
      for (let row = startRow; row <= lastRow; row++) {
        const raw = worksheet.getCellRaw(row, column);
        const cell = forTexts || typeof raw?.v === "number" ? worksheet.getCell(row, column) : undefined;
        const isNumber = cell?.t === CellValueType.NUMBER;
        if (!cell || (!isNumber && !forTexts) || worksheet.getMergedCell(row, column)) continue;
        const style = worksheet.getComposedCellStyleByCellData(row, column, cell);
        const isPlain = (style.n?.pattern ?? "General") === "General";
        // Results without a format are shortened instead.
        if (isPlain && (raw?.f || raw?.si)) continue;
        const { width, padding } = measuredText(worksheet, row, column, style);
        const room = Math.ceil(width) + padding + 1;
        needed = Math.max(needed, isNumber ? room : Math.min(room, MAX_TEXT_WIDTH));
      }
      if (needed <= now) continue;
      Object.assign(columns.getColumnOrCreate(column), withFittedWidth(before, needed));
      sheet.setColumnWidths(column, 1, needed);
    }
  }
}

/** A typed entry with everything that was changed along with it, and the formulas of its row. */
interface Typed {
  readonly unitId: string;
  readonly sheetId: string;
  readonly ranges: readonly IRange[];
  readonly step: IUndoRedoItem | undefined;
}

const isFormula = (cell: Nullable<ICellData>) => Boolean(cell?.f || cell?.si);

/** The ranges to check: one for each column in which the step has written, or in which the row has a formula. */
function rangesOfStep(worksheet: Worksheet, typedRow: number, step: IUndoRedoItem | undefined): IRange[] {
  const ranges = new Map<number, IRange>();
  function add(row: number, column: number): void {
    const { startRow = row, endRow = row } = ranges.get(column) ?? {};
    ranges.set(column, {
      startRow: Math.min(row, startRow),
      endRow: Math.max(row, endRow),
      startColumn: column,
      endColumn: column,
    });
  }
  for (const { id, params } of step?.redoMutations ?? []) {
    if (id !== SetRangeValuesMutation.id) continue;
    const { subUnitId, cellValue } = params as ISetRangeValuesMutationParams;
    if (subUnitId !== worksheet.getSheetId()) continue;
    for (const [row, cells] of Object.entries(cellValue ?? {}))
      for (const column in cells) add(Number(row), Number(column));
  }
  const cells = worksheet.getCellMatrix().getRow(typedRow) ?? {};
  for (const column in cells) if (isFormula(cells[column])) add(typedRow, Number(column));
  return [...ranges.values()];
}

function hasCell(worksheet: Worksheet, ranges: readonly IRange[], is: (cell: Nullable<ICellData>) => boolean): boolean {
  return ranges.some(({ startRow, endRow, startColumn }) => {
    for (let row = startRow; row <= Math.min(endRow, startRow + MAX_ROWS); row++)
      if (is(worksheet.getCellRaw(row, startColumn))) return true;
    return false;
  });
}

/** Whether a change writes into one of these ranges. */
function reaches({ cellValue = {} }: Partial<ISetRangeValuesMutationParams>, ranges: readonly IRange[]): boolean {
  return ranges.some(({ startRow, endRow, startColumn }) => {
    for (let row = startRow; row <= endRow; row++) if (cellValue[row]?.[startColumn]) return true;
    return false;
  });
}

/** Widens columns when numbers or dates are typed or computed. An undo of the entry also restores the width. */
export function followTypedNumbers({ univer, api }: GridRuntime, { lazyWorkbookRef }: ViewContext): IDisposable {
  const service = univer.__getInjector().get(IUndoRedoService);
  const history = service instanceof GridHistory ? service : undefined;
  /** The entry with formulas whose results haven't arrived yet. */
  let pendingEntry: Typed | undefined;
  const isOneCell = ({ id, params }: { readonly id: string; readonly params?: object }) => {
    if (id !== SetRangeValuesCommand.id || !params) return undefined;
    const { range, unitId } = params as Partial<ISetRangeValuesCommandParams>;
    const cell = Array.isArray(range) ? undefined : range;
    const flags = lazyWorkbookRef.current?.flags;
    const isTyped = cell?.startRow === cell?.endRow && cell?.startColumn === cell?.endColumn;
    return cell && unitId && isTyped && !flags?.runsCommand && !flags?.appliesPlan ? { cell, unitId } : undefined;
  };
  const makeRoom = (sheet: FWorksheet, typed: Typed) => {
    const join = history?.joinSteps(typed.unitId, typed.step);
    makeRoomForNumbers({ sheet, ranges: typed.ranges });
    join?.();
  };
  const followResults = (typed: Typed, sheet: FWorksheet, results: ISetRangeValuesMutationParams) => {
    const isLatest = sheet.getSheetId() === typed.sheetId && history?.topOf(typed.unitId) === typed.step;
    const isToCome = (cell: Nullable<ICellData>) => isFormula(cell) && (cell?.v ?? null) === null;
    if (isLatest && (!reaches(results, typed.ranges) || hasCell(sheet.getSheet(), typed.ranges, isToCome))) return;
    pendingEntry = undefined;
    if (isLatest) makeRoom(sheet, typed);
  };
  const listeners = [
    api.onCommandExecuted((command) => {
      if (!pendingEntry && command.id !== SetRangeValuesCommand.id) return;
      const sheet = api.getActiveWorkbook()?.getActiveSheet();
      if (!sheet) return;
      if (pendingEntry && command.id === SetRangeValuesMutation.id)
        followResults(pendingEntry, sheet, command.params as ISetRangeValuesMutationParams);
      const entry = isOneCell(command);
      const sheetId = sheet.getSheetId();
      if (!entry || isSheetProtected(lazyWorkbookRef.current, sheetId)) return;
      const { unitId, cell } = entry;
      const step = history?.topOf(unitId);
      const typed = { unitId, sheetId, step, ranges: rangesOfStep(sheet.getSheet(), cell.startRow, step) };
      makeRoom(sheet, typed);
      pendingEntry = hasCell(sheet.getSheet(), typed.ranges, isFormula) ? typed : undefined;
    }),
  ];
  return toDisposable(() => {
    for (const listener of listeners) listener.dispose();
  });
}

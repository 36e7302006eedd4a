/**
 * Copies long lists. The grid would write an HTML table with the format of every cell, which takes a minute and is too
 * large for the clipboard. So other programs get plain text, and other workbooks a format of their own.
 */
import {
  CellValueType,
  generateRandomId,
  getEmptyCell,
  type ICellData,
  type IStyleData,
  type Nullable,
  ObjectMatrix,
  type Workbook,
  type Worksheet,
} from "@univerjs/core";
import { type IDiscreteRange, SheetsSelectionsService } from "@univerjs/sheets";
import { ISheetClipboardService, PREDEFINED_HOOK_NAME } from "@univerjs/sheets-ui";
import { wholeNumbers } from "../../../../shared/index.ts";
import { areasTouch, type CellArea, cellCountOf } from "../../../../shared/workbook/index.ts";
import { storedDigits } from "../../../../xlsx-runtime/numbers/index.ts";
import { formulasForOthers } from "../../formulas/index.ts";
import {
  carryAlong,
  type Disposer,
  type GridRuntime,
  hasContent,
  inReverse,
  MANY_CELLS,
  spilledResults,
  wrapMethod,
} from "../../grid/index.ts";
import { richRunsFromText } from "../../journal/index.ts";
import { doLongWork, type LazyWorkbook, type LongWork, runWorkbookTask, type ViewContext } from "../../view/index.ts";
import { contentOf, daysBefore } from "../clipboard/carried-cells.ts";
import { widthsOfColumns } from "../clipboard/column-widths.ts";
import { areaOf, isCut, wholeArea } from "../clipboard/copied-area.ts";
import { quoted, shownText } from "../clipboard/copy-text.ts";
import { heightsOfRows } from "../clipboard/row-heights.ts";
import { keepSelectedCells } from "../clipboard/selected-cells.ts";
import { ListWriter } from "./carried-list.ts";
import { formulasOf } from "./shared-formulas.ts";
import { t } from "./texts.ts";

type CopyContent = Extract<ReturnType<ISheetClipboardService["generateCopyContent"]>, object>;

interface Gathered {
  readonly content: CopyContent;
  /** The list in the format for other workbooks. */
  readonly cells: Uint8Array;
}

/** The last copy, by which a paste recognises its own data. */
interface ManyCopied {
  readonly text: string;
  readonly copyId: string;
}

const lastCopies = new WeakMap<GridRuntime, ManyCopied>();

export function lastLongCopy(runtime: GridRuntime): ManyCopied | undefined {
  return lastCopies.get(runtime);
}

/** Returns a function that gives the format of a cell. Cells with the same format get the same record. */
function looksOf(workbook: Workbook, sheet: Worksheet) {
  const styles = workbook.getStyles();
  const known = new Map<string, IStyleData | null>();
  return (cell: Nullable<ICellData>, row: number, column: number): IStyleData | null => {
    const ofLine = sheet.getRowStyle(row) || sheet.getColumnStyle(column);
    if (!ofLine) return cell?.s ? (styles.getStyleByCell(cell) ?? null) : null;
    const key = typeof (cell?.s ?? "") === "string" && typeof ofLine === "string" ? `${cell?.s} ${ofLine}` : undefined;
    const before = key === undefined ? undefined : known.get(key);
    if (before !== undefined) return before;
    const look = sheet.getComposedCellStyleByCellData(row, column, cell?.s ? { s: cell.s } : undefined);
    if (key !== undefined) known.set(key, look);
    return look;
  };
}

/** The merged cells that were copied completely, counted from the first copied cell. */
function copiedMerges(sheet: Worksheet, { rows, cols }: IDiscreteRange): CellArea[] {
  const [rowAt, columnAt] = [rows, cols].map((lines) => new Map(lines.map((line, at) => [line, at])));
  return sheet.getMergeData().flatMap((merged) => {
    const [startRow, endRow] = [rowAt?.get(merged.startRow), rowAt?.get(merged.endRow)];
    const [startColumn, endColumn] = [columnAt?.get(merged.startColumn), columnAt?.get(merged.endColumn)];
    if (startRow === undefined || endRow === undefined || startColumn === undefined || endColumn === undefined)
      return [];
    return { startRow, endRow, startColumn, endColumn };
  });
}

function* gather(
  runtime: GridRuntime,
  workbook: Workbook,
  sheet: Worksheet,
  { rows, cols }: IDiscreteRange,
  state: LazyWorkbook | undefined,
): LongWork<Gathered> {
  const date1904 = state?.file.date1904 === true;
  const area = areaOf({ rows, cols });
  const copied = wholeArea({ rows, cols });
  const hasMerges = sheet.getMergeData().some((merged) => areasTouch(merged, area));
  const carried = new ListWriter({
    rows: rows.length,
    columns: cols.length,
    merged: hasMerges ? copiedMerges(sheet, { rows, cols }) : [],
    columnWidths: cols.map((column) => sheet.getColumnWidth(column)),
    isOfColumns: widthsOfColumns(sheet, { rows, cols }) !== undefined,
    rowHeights: heightsOfRows(sheet, { rows, cols }),
    ...(copied && { copied }),
  });
  const writtenIn = formulasOf(runtime, sheet);
  const forOthers = formulasForOthers(runtime, sheet, state);
  function formulaOf(cell: ICellData, row: number, column: number): string | undefined {
    const formula = copied && writtenIn(cell, row, column);
    return formula && forOthers(formula, row, column);
  }
  const lookOf = looksOf(workbook, sheet);
  const matrixFragment = new ObjectMatrix<ICellData & { rowSpan?: number; colSpan?: number }>();
  /** The displayed texts of values, since a long list repeats many of them. */
  const known = new Map<string, string>();
  function textOf(cell: Nullable<ICellData>, row: number, column: number): string {
    if (cell?.v === undefined || cell.v === null) return cell?.p ? shownText(sheet, row, column) : "";
    const pattern = lookOf(cell, row, column)?.n?.pattern;
    const isPlain = !cell.p && cell.t !== CellValueType.BOOLEAN && (!pattern || pattern === "General");
    if (isPlain) return typeof cell.v === "number" ? storedDigits(cell.v) : String(cell.v);
    if (cell.p || typeof cell.s !== "string") return shownText(sheet, row, column);
    const key = `${cell.s} ${cell.t} ${cell.v}`;
    const text = known.get(key) ?? shownText(sheet, row, column);
    known.set(key, text);
    return text;
  }
  const results = spilledResults(runtime.univer.__getInjector(), sheet);
  const lines: string[] = [];
  for (const [at, row] of rows.entries()) {
    const texts = cols.map((column, across) => {
      const own = sheet.getCellRaw(row, column);
      const result = hasContent(own) ? undefined : results[row]?.[column];
      const cell = result ? { ...result, s: own?.s } : own;
      const merged = hasMerges ? sheet.getMergedCell(row, column) : undefined;
      const isCovered = merged && (merged.startRow !== row || merged.startColumn !== column);
      const look = lookOf(cell, row, column);
      const value = !cell || isCovered ? null : cell.p ? shownText(sheet, row, column) : contentOf(cell);
      const pattern = look?.n?.pattern ?? "General";
      const formula = cell && !isCovered ? formulaOf(cell, row, column) : undefined;
      const days = typeof value === "number" ? value + daysBefore(pattern, date1904) : value;
      const rich = typeof value === "string" && cell?.p ? richRunsFromText(value, cell.p.body?.textRuns) : undefined;
      carried.add({ value: days, look, ...(formula && { formula }), ...(rich && { rich }) });
      if (isCovered) return "";
      matrixFragment.setValue(at, across, {
        ...getEmptyCell(),
        ...own,
        ...(merged && {
          rowSpan: merged.endRow - merged.startRow + 1,
          colSpan: merged.endColumn - merged.startColumn + 1,
        }),
      });
      return quoted(textOf(cell, row, column));
    });
    lines.push(texts.join("\t"));
    yield at / rows.length;
  }
  const content = {
    copyId: generateRandomId(6),
    plain: lines.join("\n"),
    html: "",
    matrixFragment,
    discreteRange: { rows, cols },
  };
  return { content, cells: carried.finish() };
}

export function installManyCopied(runtime: GridRuntime, view: ViewContext): Disposer {
  const injector = runtime.univer.__getInjector();
  const clipboard = injector.get(ISheetClipboardService);
  let gathered: CopyContent | undefined;
  return inReverse([
    wrapMethod(
      clipboard,
      "generateCopyContent",
      (generate) =>
        (...options) =>
          gathered ?? generate(...options),
    ),
    wrapMethod(clipboard, "copy", (copy) => async (options) => {
      const range = injector.get(SheetsSelectionsService).getCurrentLastSelection()?.range;
      const workbook = runtime.api.getActiveWorkbook();
      const isUsual = (options?.copyHookType ?? PREDEFINED_HOOK_NAME.DEFAULT_COPY) === "default-copy";
      if (!range || !workbook || !isUsual || cellCountOf(range) <= MANY_CELLS) return copy(options);
      const sheet = workbook.getActiveSheet().getSheet();
      const left = new Set(
        (isCut(options) ? [] : clipboard.getClipboardHooks()).flatMap(
          (hook) => hook.getFilteredOutRows?.(workbook.getId(), sheet.getSheetId(), range) ?? [],
        ),
      );
      const rows = wholeNumbers(range.startRow, range.endRow).filter((row) => !left.has(row));
      const cols = wholeNumbers(range.startColumn, range.endColumn);
      const copySelected = keepSelectedCells(runtime);
      return runWorkbookTask(view, async () => {
        const state = view.lazyWorkbookRef.current ?? undefined;
        const work = gather(runtime, workbook.getWorkbook(), sheet, { rows, cols }, state);
        const copied = await doLongWork(t.copying(), work);
        if (!copied) return false;
        const { content, cells } = copied;
        gathered = content;
        const endCarrying = carryAlong(content.plain, cells);
        lastCopies.set(runtime, { text: content.plain, copyId: content.copyId });
        try {
          return await copySelected(() => copy(options));
        } finally {
          gathered = undefined;
          endCarrying();
        }
      });
    }),
  ]);
}

/** Pastes long lists, copied from this workbook, from another one, or as text from another program. */
import type { ICellData, IStyleData, Styles, Worksheet } from "@univerjs/core";
import type { IDiscreteRange } from "@univerjs/sheets";
import type { FWorkbook } from "@univerjs/sheets/facade";
import { ISheetClipboardService, PREDEFINED_HOOK_NAME } from "@univerjs/sheets-ui";
import { getOrCreate } from "../../../../shared/index.ts";
import {
  areasTouch,
  type CellArea,
  cellCountOf,
  FORMULA_MAX_ROW,
  PLAIN_STYLE,
} from "../../../../shared/workbook/index.ts";
import { formulaElsewhere, offsetFormula, readsThisRow } from "../../../../xlsx-runtime/formulas/index.ts";
import { formulasOfCopies } from "../../formulas/index.ts";
import {
  availableItem,
  CELLS_TYPE,
  type Disposer,
  type GridRuntime,
  gridValue,
  hasContent,
  htmlReaderOf,
  inReverse,
  isLongList,
  linesOf,
  MANY_FILLED,
  parseCsv,
  plainTextOf,
  showUpTo,
  tableOf,
  textOnlyBlob,
  wrapMethod,
} from "../../grid/index.ts";
import { toGridStyle } from "../../journal/index.ts";
import { buildRichCell } from "../../loader/index.ts";
import { doLongWork, runWorkbookTask, type ViewContext } from "../../view/index.ts";
import { daysBefore } from "../clipboard/carried-cells.ts";
import { widthsOfColumns } from "../clipboard/column-widths.ts";
import { areaOf, isCut, isPastedAsValues, wholeArea } from "../clipboard/copied-area.ts";
import { copiedResults } from "../clipboard/copied-results.ts";
import { filteredOutRows } from "../clipboard/filtered-rows.ts";
import { heightsOfRows } from "../clipboard/row-heights.ts";
import { pasteTextsAsTyped, typedTexts } from "../clipboard/typed-texts.ts";
import { worksheetAt } from "../worksheet-at.ts";
import { type CarriedList, readList } from "./carried-list.ts";
import { lastLongCopy } from "./copy.ts";
import { type CellsToPut, putCells } from "./put-cells.ts";
import { hasRules } from "./ruled-areas.ts";
import { sharedFormulas } from "./shared-formulas.ts";
import { t } from "./texts.ts";

/** Types of clipboard data that the grid would paste into a single cell. */
const PLAIN_TYPES: readonly string[] = ["text/plain", CELLS_TYPE];

/** The private method by which the grid pastes. */
interface PasteOfCopy {
  _pasteInternal(copyId: string, pasteType: string): Promise<boolean>;
}

interface Block extends Pick<CellsToPut, "cellAt" | "columnWidths" | "rowHeights"> {
  readonly rows: number;
  readonly columns: number;
  /** The merged cells, counted from the first cell of the block. */
  readonly merged?: readonly CellArea[];
}

const EMPTY: ICellData = {};

/**
 * The default format as an explicit one. A pasted cell without a format needs it to override that of its new column.
 */
function plainStyle(styles: Styles) {
  return styles.setValue({ ...toGridStyle(PLAIN_STYLE), n: { pattern: "General" } });
}

/** The copied cells. Undefined if the grid has to paste more than cells, such as rules. */
function copiedBlock(
  runtime: GridRuntime,
  { copyId, pasteType }: { readonly copyId: string; readonly pasteType: string },
  workbook: FWorkbook,
  target: Worksheet,
  selected: CellArea,
  { lazyWorkbookRef }: ViewContext,
): Block | undefined {
  const injector = runtime.univer.__getInjector();
  const copied = injector.get(ISheetClipboardService).copyContentCache().get(copyId);
  const source = copied && worksheetAt(runtime, copied.unitId, copied.subUnitId);
  if (!copied?.matrix || !source || isCut(copied) || copied.unitId !== workbook.getId()) return undefined;
  const { rows, cols } = copied.range;
  const area = areaOf(copied.range);
  const { startRow, startColumn, endColumn } = selected;
  const lastColumn = Math.max(endColumn, startColumn + cols.length - 1);
  // If a filter hides rows of the target, the cells are pasted further down.
  const below = { startRow, endRow: FORMULA_MAX_ROW, startColumn, endColumn: lastColumn };
  if (hasRules(runtime, source, area) || hasRules(runtime, target, below)) return undefined;
  if (source.getMergeData().some((merged) => areasTouch(merged, area))) return undefined;
  const styles = workbook.getWorkbook().getStyles();
  const plain = plainStyle(styles);
  const { matrix } = copied;
  const shared = sharedFormulas(runtime, source);
  const isValues = isPastedAsValues(copied.range, pasteType);
  const resultAt = copiedResults(injector, source, copied.range, pasteType);
  const place = { sheetName: source.getName(), area: wholeArea(copied.range) };
  const pasted = formulasOfCopies(lazyWorkbookRef.current ?? undefined, place, target.getName());
  const lineStyle = (sheet: Worksheet, row: number, column: number) =>
    sheet.getRowStyle(row) || sheet.getColumnStyle(column);
  return {
    rows: rows.length,
    columns: cols.length,
    columnWidths: widthsOfColumns(source, copied.range),
    rowHeights: heightsOfRows(source, copied.range),
    cellAt(at, across, row, column) {
      // This runs for up to a million cells, so it creates no objects that aren't needed.
      const fromRow = rows[at] ?? 0;
      const fromColumn = cols[across] ?? 0;
      const own = matrix.getValue(at, across) ?? EMPTY;
      const { s, p, f, si } = own;
      const filled = hasContent(own) ? undefined : resultAt?.(fromRow, fromColumn);
      const { v, t: type } = filled ?? own;
      const written = isValues ? undefined : f ? ([f, fromRow, fromColumn] as const) : si ? shared(si) : undefined;
      const look = lineStyle(source, fromRow, fromColumn)
        ? styles.setValue(source.getComposedCellStyleByCellData(fromRow, fromColumn, s ? { s } : undefined))
        : s;
      const style = look || (lineStyle(target, row, column) ? plain : undefined);
      const cell: ICellData = {};
      if (v !== null && v !== undefined) {
        cell.v = v;
        if (type) cell.t = type;
      }
      if (p) cell.p = p;
      if (written) {
        const [text, textRow, textColumn] = written;
        if (readsThisRow(text)) {
          const moved = offsetFormula(text, fromRow - textRow, fromColumn - textColumn);
          const formula = pasted(moved, [fromRow, fromColumn], [row, column]);
          if (formula) cell.f = formula;
        } else cell.f = offsetFormula(text, row - textRow, column - textColumn);
      }
      if (style) cell.s = style;
      return "v" in cell || cell.p || cell.f || style ? cell : null;
    },
  };
}

function textBlock(lines: readonly (readonly string[])[], styles: Styles, view: ViewContext): Block {
  const read = typedTexts(view);
  return {
    rows: lines.length,
    columns: lines.reduce((most, line) => Math.max(most, line.length), 0),
    cellAt(at, across, _row, _column, now) {
      const text = lines[at]?.[across] ?? "";
      const look = styles.getStyleByCell(now);
      const kept = now?.s ? { s: now.s } : {};
      if (text === "") return now?.s ? kept : null;
      const { cell, pattern } = read(text, look?.n?.pattern);
      return { ...cell, ...(pattern ? { s: styles.setValue({ ...look, n: { pattern } }) } : kept) };
    },
  };
}

/** The cells of a list that was copied from another workbook. */
function carriedBlock(list: CarriedList, styles: Styles, target: Worksheet, date1904: boolean): Block {
  const plain = plainStyle(styles);
  const ids = new Map<IStyleData, ICellData["s"]>();
  return {
    ...list,
    columnWidths: list.isOfColumns ? list.columnWidths : undefined,
    cellAt(at, across, row, column) {
      const { value = null, look = null, formula: text, rich } = list.cellAt(at, across) ?? {};
      const isPlain = look === null && (target.getRowStyle(row) || target.getColumnStyle(column));
      const style = look ? getOrCreate(ids, look, () => styles.setValue(look)) : isPlain ? plain : undefined;
      const days = typeof value === "number" ? daysBefore(look?.n?.pattern ?? "General", date1904) : 0;
      const { copied } = list;
      const place = copied && { row: copied.startRow + at, column: copied.startColumn + across, copied };
      const f = text && place && formulaElsewhere({ text, ...place }, { row, column });
      const content = gridValue(typeof value === "number" ? value - days : value);
      const p = rich && buildRichCell(String(value), rich, look ?? undefined);
      const cell = { ...content, ...(p && { p }), ...(f && { f }), ...(style && { s: style }) };
      return Object.keys(cell).length > 0 ? cell : null;
    },
  };
}

/** For each way to paste, the cell that results from the copied one and the existing one. */
const PARTS: Readonly<Record<string, (cell: ICellData, now: ICellData, styles: Styles) => ICellData>> = {
  [PREDEFINED_HOOK_NAME.SPECIAL_PASTE_VALUE]: ({ v, t: type, p }, { s }) => ({
    ...(p ? gridValue(plainTextOf(p)) : v !== undefined && { v, t: type ?? null }),
    ...(s && { s }),
  }),
  [PREDEFINED_HOOK_NAME.SPECIAL_PASTE_FORMULA]: ({ s: _, ...content }, { s }) => ({ ...content, ...(s && { s }) }),
  [PREDEFINED_HOOK_NAME.SPECIAL_PASTE_FORMAT]: ({ s }, { s: _, ...content }) => ({ ...content, ...(s && { s }) }),
  [PREDEFINED_HOOK_NAME.SPECIAL_PASTE_BESIDES_BORDER]({ s, ...content }, _, styles) {
    const { bd, ...look } = styles.getStyleByCell({ s }) ?? {};
    return { ...content, ...(s && { s: bd ? styles.setValue(look) : s }) };
  },
};

const PARTS_WITH_MERGES: readonly string[] = [
  PREDEFINED_HOOK_NAME.SPECIAL_PASTE_FORMAT,
  PREDEFINED_HOOK_NAME.SPECIAL_PASTE_BESIDES_BORDER,
];

function partOf(block: Block, pasteType: string, styles: Styles): Block {
  const take = PARTS[pasteType];
  if (!take) return block;
  const { rows, columns, merged = [] } = block;
  return {
    rows,
    columns,
    merged: PARTS_WITH_MERGES.includes(pasteType) ? merged : [],
    cellAt(at, across, row, column, now) {
      const cell = take(block.cellAt(at, across, row, column, now) ?? {}, now ?? {}, styles);
      return Object.keys(cell).length > 0 ? cell : null;
    },
  };
}

/**
 * Repeats a block if the selection is several times as high or wide. A selection of whole rows or columns only gives
 * the place where the block begins.
 */
function repeated(block: Block, { startRow, startColumn, endRow, endColumn }: CellArea, sheet: Worksheet): Block {
  const times = (selected: number, own: number, available: number) =>
    selected < available && selected % own === 0 ? selected / own : 1;
  const down = times(endRow - startRow + 1, block.rows, sheet.getRowCount());
  const across = times(endColumn - startColumn + 1, block.columns, sheet.getColumnCount());
  if (down * across === 1) return block;
  const merged = Array.from({ length: down * across }, (_, at) => {
    const [rows, columns] = [Math.floor(at / across) * block.rows, (at % across) * block.columns];
    return (block.merged ?? []).map((area) => ({
      startRow: area.startRow + rows,
      endRow: area.endRow + rows,
      startColumn: area.startColumn + columns,
      endColumn: area.endColumn + columns,
    }));
  });
  return {
    rows: block.rows * down,
    columns: block.columns * across,
    columnWidths: block.columnWidths,
    rowHeights: block.rowHeights,
    cellAt: (row, column, ...place) => block.cellAt(row % block.rows, column % block.columns, ...place),
    merged: merged.flat(),
  };
}

/** The rows and columns that a paste fills, without rows that a filter hides. */
function targetOf(sheet: Worksheet, { startRow, startColumn }: CellArea, { rows, columns }: Block): IDiscreteRange {
  const targets: number[] = [];
  for (let row = startRow; targets.length < rows; row++) if (!sheet.getRowFiltered(row)) targets.push(row);
  return { rows: targets, cols: Array.from({ length: columns }, (_, across) => startColumn + across) };
}

/** The places of the merged cells in the target. Those with a hidden row within them are left out. */
function mergesIn({ rows, cols }: IDiscreteRange, merged: readonly CellArea[] = []): CellArea[] {
  return merged.flatMap(({ startRow, endRow, startColumn, endColumn }) => {
    const [first, last, left, right] = [rows[startRow], rows[endRow], cols[startColumn], cols[endColumn]];
    if (first === undefined || last === undefined || left === undefined || right === undefined) return [];
    return last - first === endRow - startRow
      ? { startRow: first, endRow: last, startColumn: left, endColumn: right }
      : [];
  });
}

const tableItem = (html: string) => availableItem({ "text/html": textOnlyBlob(html, "text/html") });

/** An HTML table with only the column widths, in the form from which the grid reads them. */
const widthsTable = ({ columnWidths }: CarriedList) =>
  `<table><colgroup>${columnWidths.map((width) => `<col width="${width}">`).join("")}</colgroup>
  <tr>${columnWidths.map(() => "<td></td>").join("")}</tr></table>`;

/**
 * The lines of a text from a web page, if the grid would join them in one cell. Without a table, it only separates lines
 * by the line breaks of the HTML, and not by its paragraphs.
 */
async function linesOfPage(runtime: GridRuntime, item: ClipboardItem, text: string) {
  const html = item.types.includes("text/html") ? await (await item.getType("text/html")).text() : "";
  if (!html || /<table\b/i.test(html)) return undefined;
  const plain = text.replace(/\r\n?/g, "\n").trimEnd();
  // Browsers put an empty line between paragraphs.
  const areParagraphs = !plain.match(/\n+/g)?.some((breaks) => breaks.length % 2 === 1);
  const lines = linesOf(areParagraphs ? plain.replaceAll("\n\n", "\n") : plain);
  if (!lines) return undefined;
  const rows = htmlReaderOf(runtime)?.convert(html).cellMatrix.getLength() ?? lines.length;
  return rows < lines.length ? lines : undefined;
}

export function installManyPasted(runtime: GridRuntime, view: ViewContext): Disposer {
  const clipboard = runtime.univer.__getInjector().get(ISheetClipboardService);

  /** Pastes a block. Undefined if the grid has to do it. */
  async function paste(
    blockFor: (workbook: FWorkbook, sheet: Worksheet, selected: CellArea) => Block | undefined,
  ): Promise<boolean | undefined> {
    const startedAt = performance.now();
    const workbook = runtime.api.getActiveWorkbook();
    const selected = workbook?.getActiveRange()?.getRange();
    const sheet = workbook?.getActiveSheet().getSheet();
    const copied = workbook && sheet && selected && blockFor(workbook, sheet, selected);
    if (!copied) return undefined;
    const block = repeated(copied, selected, sheet);
    const range = targetOf(sheet, selected, block);
    const { startRow, startColumn, endRow, endColumn } = areaOf(range);
    if (endRow > FORMULA_MAX_ROW) return undefined;
    const target = { unitId: workbook.getId(), subUnitId: sheet.getSheetId() };
    // Enlarging the sheet isn't part of the undo step, since the new rows are empty.
    showUpTo(runtime, workbook.getActiveSheet(), endRow, endColumn);
    const work = putCells(runtime, {
      ...target,
      range,
      cellAt: block.cellAt,
      columnWidths: block.columnWidths,
      rowHeights: block.rowHeights,
      merged: mergesIn(range, block.merged),
    });
    const isDone = await runWorkbookTask(view, () => doLongWork(t.pasting(), work, { startedAt }));
    if (!isDone) return false;
    workbook.setActiveRange(
      workbook.getActiveSheet().getRange(startRow, startColumn, endRow - startRow + 1, endColumn - startColumn + 1),
    );
    return true;
  }

  async function carriedBy(item: ClipboardItem): Promise<CarriedList | undefined> {
    if (!item.types.includes(CELLS_TYPE)) return undefined;
    return readList(new Uint8Array(await (await item.getType(CELLS_TYPE)).arrayBuffer()));
  }

  /** Whether a few copied cells are repeated in a long selection. */
  function fillsMany(copyId: string): boolean {
    const copied = clipboard.copyContentCache().get(copyId)?.range;
    const sheet = runtime.api.getActiveWorkbook()?.getActiveSheet().getSheet();
    const selected = runtime.api.getActiveWorkbook()?.getActiveRange()?.getRange();
    if (!copied || !sheet || !selected || cellCountOf(selected) <= MANY_FILLED) return false;
    const { startRow, endRow, startColumn, endColumn } = selected;
    const [rows, columns] = [endRow - startRow + 1, endColumn - startColumn + 1];
    return (
      rows < sheet.getRowCount() &&
      columns < sheet.getColumnCount() &&
      rows % copied.rows.length === 0 &&
      columns % copied.cols.length === 0 &&
      !sheet.getMergeData().some((merged) => areasTouch(merged, selected)) &&
      filteredOutRows(runtime, sheet.getUnitId(), sheet.getSheetId(), selected).length === 0
    );
  }

  const asTyped = pasteTextsAsTyped(runtime, view);
  const { DEFAULT_PASTE, SPECIAL_PASTE_COL_WIDTH, SPECIAL_PASTE_VALUE } = PREDEFINED_HOOK_NAME;
  const takesCells = (pasteType: string) => pasteType === DEFAULT_PASTE || pasteType in PARTS;
  return inReverse([
    asTyped.dispose,
    // The grid calls this for everything that was copied in this program.
    wrapMethod(clipboard as unknown as PasteOfCopy, "_pasteInternal", (own) => async (copyId, pasteType) => {
      const isLong = copyId === lastLongCopy(runtime)?.copyId || fillsMany(copyId);
      const done =
        isLong && takesCells(pasteType)
          ? await paste((workbook, sheet, area) => {
              const copied = copiedBlock(runtime, { copyId, pasteType }, workbook, sheet, area, view);
              return copied && partOf(copied, pasteType, workbook.getWorkbook().getStyles());
            })
          : undefined;
      return done ?? own(copyId, pasteType);
    }),
    wrapMethod(clipboard, "paste", (own) => async (item, asked = DEFAULT_PASTE) => {
      const text = item.types.includes("text/plain") ? await (await item.getType("text/plain")).text() : "";
      const last = lastLongCopy(runtime);
      if (last?.text === text && clipboard.copyContentCache().get(last.copyId)?.matrix)
        return clipboard.pasteByCopyId(last.copyId, asked);
      // Plain text has only values. Pasting it as such would drop the formats that its dates need.
      const isText = item.types.every((type) => type === "text/plain");
      const pasteType = isText && asked === SPECIAL_PASTE_VALUE ? DEFAULT_PASTE : asked;
      const carried = await carriedBy(item);
      if (carried && pasteType === SPECIAL_PASTE_COL_WIDTH) return own(tableItem(widthsTable(carried)), pasteType);
      if (takesCells(pasteType) && (carried || isLongList(text))) {
        const done = await paste((workbook, sheet) => {
          const styles = workbook.getWorkbook().getStyles();
          const date1904 = view.lazyWorkbookRef.current?.file.date1904 === true;
          const block = carried
            ? carriedBlock(carried, styles, sheet, date1904)
            : textBlock(parseCsv(text, "\t"), styles, view);
          return partOf(block, pasteType, styles);
        });
        if (done !== undefined) return done;
      }
      const isPlain = item.types.every((type) => PLAIN_TYPES.includes(type));
      const lines = isPlain ? linesOf(text) : await linesOfPage(runtime, item, text);
      if (!lines) return own(item, pasteType);
      return pasteType === DEFAULT_PASTE ? asTyped.paste(lines) : own(tableItem(tableOf(lines)), pasteType);
    }),
  ]);
}

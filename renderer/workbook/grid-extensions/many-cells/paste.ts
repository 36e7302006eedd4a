/** Long lists on their way into the sheet, from here or as the text of another program. */
import type { ICellData, Styles, Worksheet } from "@univerjs/core";
import type { IDiscreteRange } from "@univerjs/sheets";
import type { FWorkbook } from "@univerjs/sheets/facade";
import { ConditionalFormattingRuleModel } from "@univerjs/sheets-conditional-formatting";
import { SheetDataValidationModel } from "@univerjs/sheets-data-validation";
import { ISheetClipboardService, PREDEFINED_HOOK_NAME } from "@univerjs/sheets-ui";
import { areasTouch, type CellArea, FORMULA_MAX_ROW } from "../../../../shared/workbook/index.ts";
import { offsetFormula } from "../../../../xlsx-runtime/formulas/index.ts";
import {
  type Disposer,
  type GridRuntime,
  inReverse,
  isLongList,
  itemAtHand,
  parseCsv,
  showUpTo,
  tableOf,
  textAtHand,
  wrapMethod,
} from "../../grid/index.ts";
import { toGridStyle } from "../../journal/index.ts";
import { doLongWork, runWorkbookTask, type ViewContext } from "../../view/index.ts";
import { pasteTextsAsTyped, typedTexts } from "../clipboard/typed-texts.ts";
import { worksheetAt } from "../worksheet-at.ts";
import { lastManyCopied } from "./copy.ts";
import { type CellsToPut, putCells } from "./put-cells.ts";
import { sharedFormulas } from "./shared-formulas.ts";
import { t } from "./texts.ts";

interface Block extends Pick<CellsToPut, "cellAt"> {
  readonly rows: number;
  readonly columns: number;
}

/** Says which format covers that of a column, where a cell without one comes in. */
function plainStyle(styles: Styles) {
  const plain = {
    bold: false,
    italic: false,
    underline: false,
    strikethrough: false,
    wrapText: false,
    diagonalUp: false,
    diagonalDown: false,
  };
  return styles.setValue({ ...toGridStyle(plain), n: { pattern: "General" } });
}

/** Undefined where the grid has more to take along than cells. */
function copiedBlock(runtime: GridRuntime, copyId: string, workbook: FWorkbook, target: Worksheet): Block | undefined {
  const injector = runtime.univer.__getInjector();
  const copied = injector.get(ISheetClipboardService).copyContentCache().get(copyId);
  const source = copied && worksheetAt(runtime, copied.unitId, copied.subUnitId);
  if (!copied?.matrix || !source || copied.copyType === "CUT" || copied.unitId !== workbook.getId()) return undefined;
  const { rows, cols } = copied.range;
  const area = areaOf(copied.range);
  const sheetIds = [source.getSheetId(), target.getSheetId()];
  const hasRules = sheetIds.some(
    (id) =>
      injector.get(ConditionalFormattingRuleModel).getSubunitRules(copied.unitId, id)?.length ||
      injector.get(SheetDataValidationModel).getRules(copied.unitId, id).length,
  );
  if (hasRules || source.getMergeData().some((merged) => areasTouch(merged, area))) return undefined;
  const styles = workbook.getWorkbook().getStyles();
  const plain = plainStyle(styles);
  const { matrix } = copied;
  const shared = sharedFormulas(runtime, source);
  const lineStyle = (sheet: Worksheet, row: number, column: number) =>
    sheet.getRowStyle(row) || sheet.getColumnStyle(column);
  return {
    rows: rows.length,
    columns: cols.length,
    cellAt(at, across, row, column) {
      const { v, t: type, s, p, f, si } = matrix.getValue(at, across) ?? {};
      const [fromRow = 0, fromColumn = 0] = [rows[at], cols[across]];
      const [text, textRow, textColumn] = f ? [f, fromRow, fromColumn] : si ? (shared(si) ?? []) : [];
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
      if (text) cell.f = offsetFormula(text, row - (textRow ?? 0), column - (textColumn ?? 0));
      if (style) cell.s = style;
      return Object.keys(cell).length > 0 ? cell : null;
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

const areaOf = ({ rows, cols }: IDiscreteRange): CellArea => ({
  startRow: rows[0] ?? 0,
  endRow: rows.at(-1) ?? -1,
  startColumn: cols[0] ?? 0,
  endColumn: cols.at(-1) ?? -1,
});

/** Rows that a filter hides are passed over. Undefined when more is selected than comes, which is then repeated. */
function targetOf(sheet: Worksheet, selected: CellArea, { rows, columns }: Block): IDiscreteRange | undefined {
  const { startRow, startColumn, endRow, endColumn } = selected;
  if (endRow - startRow >= rows || endColumn - startColumn >= columns) return undefined;
  const targets: number[] = [];
  for (let row = startRow; targets.length < rows; row++) if (!sheet.getRowFiltered(row)) targets.push(row);
  return { rows: targets, cols: Array.from({ length: columns }, (_, across) => startColumn + across) };
}

export function installManyPasted(runtime: GridRuntime, view: ViewContext): Disposer {
  const clipboard = runtime.univer.__getInjector().get(ISheetClipboardService);

  /** Undefined where the grid has to do it. */
  async function paste(text: string, copyId: string | undefined): Promise<boolean | undefined> {
    const workbook = runtime.api.getActiveWorkbook();
    const selected = workbook?.getActiveRange()?.getRange();
    const sheet = workbook?.getActiveSheet().getSheet();
    if (!workbook || !selected || !sheet) return undefined;
    const styles = workbook.getWorkbook().getStyles();
    const block = copyId
      ? copiedBlock(runtime, copyId, workbook, sheet)
      : textBlock(parseCsv(text, "\t"), styles, view);
    const range = block && targetOf(sheet, selected, block);
    if (!block || !range || sheet.getMergeData().some((merged) => areasTouch(merged, areaOf(range)))) return undefined;
    if (areaOf(range).endRow > FORMULA_MAX_ROW) return undefined;
    const target = { unitId: workbook.getId(), subUnitId: sheet.getSheetId() };
    const { startRow, startColumn, endRow, endColumn } = areaOf(range);
    // More rows without content are nothing to take back.
    showUpTo(runtime, workbook.getActiveSheet(), endRow, endColumn);
    const work = putCells(runtime, { ...target, range, cellAt: block.cellAt });
    const isDone = await runWorkbookTask(view, () => doLongWork(t.pasting(), work));
    if (!isDone) return false;
    workbook.setActiveRange(
      workbook.getActiveSheet().getRange(startRow, startColumn, endRow - startRow + 1, endColumn - startColumn + 1),
    );
    return true;
  }

  const asTyped = pasteTextsAsTyped(runtime, view);
  const isUsual = (pasteType?: string) => !pasteType || pasteType === PREDEFINED_HOOK_NAME.DEFAULT_PASTE;
  return inReverse([
    asTyped.dispose,
    // The grid comes here by itself when the system's clipboard has nothing to give.
    wrapMethod(clipboard, "pasteByCopyId", (own) => async (copyId, pasteType) => {
      const isLong = copyId === lastManyCopied(runtime)?.copyId;
      const done = isLong && isUsual(pasteType) ? await paste("", copyId) : undefined;
      return done ?? own(copyId, pasteType);
    }),
    wrapMethod(clipboard, "paste", (own) => async (item, pasteType) => {
      const text = item.types.includes("text/plain") ? await (await item.getType("text/plain")).text() : "";
      const last = lastManyCopied(runtime);
      if (last?.text === text && clipboard.copyContentCache().get(last.copyId)?.matrix)
        return clipboard.pasteByCopyId(last.copyId, pasteType);
      const done = isUsual(pasteType) && isLongList(text) ? await paste(text, undefined) : undefined;
      if (done !== undefined) return done;
      const table = item.types.every((type) => type === "text/plain") ? tableOf(text) : undefined;
      if (table === undefined) return own(item, pasteType);
      if (isUsual(pasteType)) return asTyped.paste(parseCsv(text, "\t"), text);
      return own(itemAtHand({ "text/html": textAtHand(table, "text/html") }), pasteType);
    }),
  ]);
}

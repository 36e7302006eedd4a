import { CellValueType, type ICellData, type Nullable, WrapStrategy } from "@univerjs/core";
import { AFTER_CELL_EDIT, SheetInterceptorService } from "@univerjs/sheets";
import type { Disposer, GridRuntime } from "../../grid/index.ts";

const hasBreak = (cell: Nullable<ICellData>) =>
  /[\r\n]/.test((cell?.p?.body?.dataStream ?? String(cell?.v ?? "")).replace(/\r\n$/, ""));

const ownStyle = ({ s }: ICellData) => (typeof s === "object" ? s : undefined);

/**
 * The grid stores every text of several lines as rich text. If it has no formats of its own, it becomes plain text
 * here.
 */
function withPlainText(cell: ICellData): ICellData {
  const body = cell.p?.body;
  if (!body || cell.f) return cell;
  const text = body.dataStream.replace(/\r\n$/, "");
  const [run, another] = body.textRuns?.filter(({ st }) => st < text.length) ?? [];
  const isPlain = !another && (!run || (run.st === 0 && run.ed >= text.length && !run.ts?.va));
  const holdsMore =
    body.customRanges?.length || body.customBlocks?.length || body.paragraphs?.some((one) => one.bullet);
  if (!isPlain || holdsMore || text === "") return cell;
  const s = run?.ts ? { ...ownStyle(cell), ...run.ts } : cell.s;
  return { ...cell, p: null, v: text.replaceAll("\r", "\n"), t: CellValueType.STRING, ...(s && { s }) };
}

/**
 * Turns on text wrapping when people first type a line break into a cell. This grid shows the lines without it, but
 * other programs would show them as one. If people turn wrapping off again, it stays off.
 */
export function wrapTypedBreaks({ univer }: GridRuntime): Disposer {
  const { writeCellInterceptor } = univer.__getInjector().get(SheetInterceptorService);
  return writeCellInterceptor.intercept(AFTER_CELL_EDIT, {
    // This priority runs it after texts were converted to numbers.
    priority: -0.5,
    handler(entered, { worksheet, row, col }, next) {
      const cell = entered && withPlainText(entered);
      const isFirst = cell && !cell.f && hasBreak(cell) && !hasBreak(worksheet.getCellRaw(row, col));
      if (!isFirst || worksheet.getComposedCellStyle(row, col).tb === WrapStrategy.WRAP) return next(cell);
      return next({ ...cell, s: { ...ownStyle(cell), tb: WrapStrategy.WRAP } });
    },
  });
}

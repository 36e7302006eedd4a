/**
 * Copies of long lists. The grid asks for the look of every cell several times, for a table that other programs could show.
 * That takes it a minute, and then no clipboard takes the table. So these reach other programs as text alone.
 */
import {
  CellValueType,
  generateRandomId,
  getEmptyCell,
  type ICellData,
  type Nullable,
  ObjectMatrix,
  type Workbook,
  type Worksheet,
} from "@univerjs/core";
import { type IDiscreteRange, SheetsSelectionsService } from "@univerjs/sheets";
import { ISheetClipboardService, PREDEFINED_HOOK_NAME } from "@univerjs/sheets-ui";
import { areasTouch, type CellArea, cellCountOf } from "../../../../shared/workbook/index.ts";
import { type Disposer, type GridRuntime, inReverse, MANY_CELLS, wrapMethod } from "../../grid/index.ts";
import { doLongWork, type LongWork, runWorkbookTask, type ViewContext } from "../../view/index.ts";
import { quoted, shownText } from "../clipboard/copy-text.ts";
import { t } from "./texts.ts";

type CopyContent = NonNullable<ReturnType<ISheetClipboardService["generateCopyContent"]>>;

/** What was copied last, by which a paste knows it again. */
interface ManyCopied {
  readonly text: string;
  readonly copyId: string;
}

const lastCopies = new WeakMap<GridRuntime, ManyCopied>();

export function lastManyCopied(runtime: GridRuntime): ManyCopied | undefined {
  return lastCopies.get(runtime);
}

function* gather(workbook: Workbook, sheet: Worksheet, { rows, cols }: IDiscreteRange): LongWork<CopyContent> {
  const styles = workbook.getStyles();
  const area = areaOf({ rows, cols });
  const hasMerges = sheet.getMergeData().some((merged) => areasTouch(merged, area));
  const matrixFragment = new ObjectMatrix<ICellData & { rowSpan?: number; colSpan?: number }>();
  /** A long list says the same again and again. */
  const known = new Map<string, string>();
  function textOf(cell: Nullable<ICellData>, row: number, column: number): string {
    if (cell?.v === undefined || cell.v === null) return cell?.p ? shownText(sheet, row, column) : "";
    const pattern = styles.getStyleByCell(cell)?.n?.pattern;
    const isPlain = !cell.p && cell.t !== CellValueType.BOOLEAN && (!pattern || pattern === "General");
    if (isPlain) return String(typeof cell.v === "number" ? Number(cell.v.toPrecision(15)) : cell.v);
    if (cell.p || typeof cell.s !== "string") return shownText(sheet, row, column);
    const key = `${cell.s} ${cell.t} ${cell.v}`;
    const text = known.get(key) ?? shownText(sheet, row, column);
    known.set(key, text);
    return text;
  }
  const lines: string[] = [];
  for (const [at, row] of rows.entries()) {
    const texts = cols.map((column, across) => {
      const cell = sheet.getCellRaw(row, column);
      const merged = hasMerges ? sheet.getMergedCell(row, column) : undefined;
      if (merged && (merged.startRow !== row || merged.startColumn !== column)) return "";
      matrixFragment.setValue(at, across, {
        ...getEmptyCell(),
        ...cell,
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
  return {
    copyId: generateRandomId(6),
    plain: lines.join("\n"),
    html: "",
    matrixFragment,
    discreteRange: { rows, cols },
  };
}

const areaOf = ({ rows, cols }: IDiscreteRange): CellArea => ({
  startRow: rows[0] ?? 0,
  endRow: rows.at(-1) ?? -1,
  startColumn: cols[0] ?? 0,
  endColumn: cols.at(-1) ?? -1,
});

const countTo = (first: number, last: number) => Array.from({ length: last - first + 1 }, (_, at) => first + at);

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
        clipboard
          .getClipboardHooks()
          .flatMap((hook) => hook.getFilteredOutRows?.(workbook.getId(), sheet.getSheetId(), range) ?? []),
      );
      const rows = countTo(range.startRow, range.endRow).filter((row) => !left.has(row));
      const cols = countTo(range.startColumn, range.endColumn);
      return runWorkbookTask(view, async () => {
        const content = await doLongWork(t.copying(), gather(workbook.getWorkbook(), sheet, { rows, cols }));
        if (!content) return false;
        gathered = content;
        lastCopies.set(runtime, { text: content.plain, copyId: content.copyId });
        try {
          return await copy(options);
        } finally {
          gathered = undefined;
        }
      });
    }),
  ]);
}

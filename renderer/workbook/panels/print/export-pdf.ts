import { createElement } from "react";
import {
  areaAround,
  type CellArea,
  cellCountOf,
  MAX_PRINTED_HTML,
  parseArea,
  parsePrintTitleSpans,
} from "../../../../shared/workbook/index.ts";
import { defineMessages } from "../../../ui-kit/index.ts";
import { effectivePageSetup } from "../../features/page-setup.ts";
import { computeRuleFormulas } from "../../grid-extensions/index.ts";
import { loadRangeIntoGrid } from "../../loader/index.ts";
import { readSurface } from "../../visuals/layer/surface.ts";
import { sheetVisuals } from "../../visuals/shown-visuals.ts";
import { runWorkbookTask, type ViewCommandContext } from "../../window/index.ts";
import { readHeaderFooter } from "../page/header-footer.ts";
import { effectivePageBreaks } from "../page/page-breaks.ts";
import { paperOf, scaleFor, splitIntoPages } from "./paper.ts";

const t = defineMessages({
  untitled: ["工作簿", "Workbook"],
  preparing: ["正在准备 PDF…", "Preparing the PDF…"],
  empty: ["这张工作表是空的，没有可以导出的内容。", "This sheet is empty. There is nothing to export."],
  tooLarge: [
    "要导出的单元格太多，请先设置较小的打印区域（最多 {max} 个单元格）。",
    "There are too many cells to export. Set a smaller print area (up to {max} cells).",
  ],
  tooHeavy: [
    "工作表中的图片太大，无法导出。请先压缩图片。",
    "The pictures on this sheet are too large to export. Make them smaller first.",
  ],
  done: ["已导出到 {path}", "Exported to {path}"],
});

const MOST_CELLS = 100_000;

const range = (first: number, last: number) => Array.from({ length: last - first + 1 }, (_, at) => first + at);

/** The active sheet: its print area, else all that is in it and over it. */
export async function exportPdf(context: ViewCommandContext): Promise<void> {
  const sheet = context.gridRef.current?.api.getActiveWorkbook()?.getActiveSheet();
  if (!sheet) return;
  const state = context.lazyWorkbookRef.current;
  const sheetId = sheet.getSheetId();
  const setup = state ? effectivePageSetup(state, sheetId) : {};
  const anchors = sheetVisuals(context, sheetId).map(({ anchor }) => anchor);
  const used = {
    ...{ startRow: 0, startColumn: 0 },
    endRow: Math.max(sheet.getLastRow(), ...anchors.map(({ toRow }) => toRow)),
    endColumn: Math.max(sheet.getLastColumn(), ...anchors.map(({ toColumn }) => toColumn)),
  };
  const printed = setup.printArea?.split(",").flatMap((text) => parseArea(text) ?? []) ?? [];
  const wanted = printed.reduce(areaAround, printed[0] ?? used);
  const area: CellArea = {
    ...wanted,
    endRow: Math.min(wanted.endRow, used.endRow),
    endColumn: Math.min(wanted.endColumn, used.endColumn),
  };
  if (area.endRow < area.startRow || area.endColumn < area.startColumn) return context.setMessage(t.empty());
  if (cellCountOf(area) > MOST_CELLS) return context.setMessage(t.tooLarge({ max: MOST_CELLS }));
  context.setMessage(t.preparing());
  await runWorkbookTask(context, async (task) => {
    if (!(await loadRangeIntoGrid(task.runtime, context.lazyWorkbookRef, sheet, area, context.setMessage))) return;
    await computeRuleFormulas(task.runtime, sheet, area);
    const headerFooter = await readHeaderFooter(context);
    const [{ renderToStaticMarkup }, { PrintedSheet }, { printedObjects }] = await Promise.all([
      import("react-dom/server"),
      import("./printed-sheet.tsx"),
      import("./printed-objects.tsx"),
    ]);
    const lines = readSurface(task.runtime)?.lines ?? { rows: [], columns: [] };
    const objects = await printedObjects(sheetId, lines);
    if (!task.isCurrent()) return;

    const model = sheet.getSheet();
    const rows = range(area.startRow, area.endRow).filter((row) => model.getRowVisible(row));
    const columns = range(area.startColumn, area.endColumn).filter((column) => model.getColVisible(column));
    const widths = columns.map((column) => sheet.getColumnWidth(column));
    const paper = paperOf(setup);
    const sum = (sizes: readonly number[]) => sizes.reduce((total, size) => total + size, 0);
    const size = { width: sum(widths), height: sum(rows.map((row) => sheet.getRowHeight(row))) };
    const scale = Math.min(2, Math.max(0.1, scaleFor(setup, paper, size)));
    const breaks = (state && effectivePageBreaks(state, sheetId)) ?? { rowBreaks: [], colBreaks: [] };
    const columnBreaks = breaks.colBreaks.map((column) => columns.findIndex((one) => one >= column));
    const titles = parseArea(setup.printTitles ? parsePrintTitleSpans(setup.printTitles).rows : undefined);
    const file = state?.file.name ?? t.untitled();
    // Drawn from the grid, so one of these is made once for each export and never on the page itself.
    const html = renderToStaticMarkup(
      createElement(PrintedSheet, {
        sheet,
        rows,
        columnPages: splitIntoPages(widths, paper.width / scale + 1, columnBreaks).map(([first, last]) =>
          columns.slice(first, last + 1),
        ),
        titleRows: titles ? rows.filter((row) => row >= titles.startRow && row <= titles.endRow) : [],
        rowBreaks: breaks.rowBreaks,
        lines,
        objects,
        gridlines: setup.printGridlines ?? false,
        headings: setup.printHeadings ?? false,
        header: headerFooter.header,
        footer: headerFooter.footer,
        names: { file, sheet: sheet.getSheetName() },
      }),
    );
    if (html.length > MAX_PRINTED_HTML - 100) return context.setMessage(t.tooHeavy());
    const result = await window.workbookHost.exportPdf({
      fileName: file.replace(/\.[^.]+$/, ""),
      html: `<!DOCTYPE html>${html}`,
      landscape: paper.landscape,
      pageSize: paper.pageSize,
      margins: paper.margins,
      scale,
    });
    context.setMessage(result.canceled ? "" : t.done({ path: result.path }));
  });
}

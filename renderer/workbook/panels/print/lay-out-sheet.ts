import { createElement } from "react";
import { sumOf } from "../../../../shared/index.ts";
import {
  areaAround,
  type CellArea,
  cellCountOf,
  MAX_PRINTED_HTML,
  parseArea,
  parsePrintTitleSpans,
  type WorkbookExportPdfRequest,
} from "../../../../shared/workbook/index.ts";
import { defineMessages } from "../../../ui-kit/index.ts";
import { effectivePageSetup } from "../../features/page-setup.ts";
import { computeRuleFormulas } from "../../grid-extensions/index.ts";
import { loadRangeIntoGrid } from "../../loader/index.ts";
import { keepTyping } from "../../ribbon/commands/handlers.ts";
import { readSurface } from "../../visuals/layer/surface.ts";
import { sheetVisuals } from "../../visuals/shown-visuals.ts";
import { runWorkbookTask, type ViewCommandContext } from "../../window/index.ts";
import { readHeaderFooter } from "../page/header-footer.ts";
import { effectivePageBreaks } from "../page/page-breaks.ts";
import { paperOf, scaleFor, splitIntoPages } from "./paper.ts";

const t = defineMessages({
  untitled: ["工作簿", "Workbook"],
  empty: ["这张工作表是空的，没有内容可以放到页面上。", "This sheet is empty. There is nothing to put on a page."],
  tooLarge: [
    "单元格太多，请先设置较小的打印区域（最多 {max} 个单元格）。",
    "There are too many cells. Set a smaller print area (up to {max} cells).",
  ],
  tooHeavy: [
    "工作表中的图片太大，请先压缩图片。",
    "The pictures on this sheet are too large. Make them smaller first.",
  ],
});

const MOST_CELLS = 100_000;

const range = (first: number, last: number) => Array.from({ length: last - first + 1 }, (_, at) => first + at);

/** Pages of the active sheet: its print area, else all that is in it and over it. Why there are none is told. */
export async function layOutSheet(
  context: ViewCommandContext,
  preparing: string,
): Promise<WorkbookExportPdfRequest | undefined> {
  const workbook = context.gridRef.current?.api.getActiveWorkbook();
  if (!workbook) return undefined;
  await keepTyping(workbook);
  const sheet = workbook.getActiveSheet();
  const refuse = (why: string) => {
    context.setMessage(why);
    return undefined;
  };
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
  if (area.endRow < area.startRow || area.endColumn < area.startColumn) return refuse(t.empty());
  if (cellCountOf(area) > MOST_CELLS) return refuse(t.tooLarge({ max: MOST_CELLS }));
  context.setMessage(preparing);
  return runWorkbookTask(context, async (task) => {
    const spans = setup.printTitles ? parsePrintTitleSpans(setup.printTitles) : {};
    const [topTitles, sideTitles] = [parseArea(spans.rows), parseArea(spans.columns)];
    // Titles are repeated from outside of the print area, too.
    const startColumn = Math.min(area.startColumn, sideTitles?.startColumn ?? area.startColumn);
    const areas = [
      { ...area, startColumn },
      ...(topTitles && topTitles.startRow < area.startRow
        ? [{ ...area, startColumn, startRow: topTitles.startRow, endRow: Math.min(topTitles.endRow, area.startRow) }]
        : []),
    ];
    for (const needed of areas)
      if (!(await loadRangeIntoGrid(task.runtime, context.lazyWorkbookRef, sheet, needed, context.setMessage)))
        return undefined;
    await computeRuleFormulas(task.runtime, sheet, area);
    const headerFooter = await readHeaderFooter(context);
    const [{ renderToStaticMarkup }, { PrintedSheet }, { printedObjects }] = await Promise.all([
      import("react-dom/server"),
      import("./printed-sheet.tsx"),
      import("./printed-objects.tsx"),
    ]);
    const lines = readSurface(task.runtime)?.lines ?? { rows: [], columns: [] };
    const objects = await printedObjects(sheetId, lines);
    if (!task.isCurrent()) return undefined;

    const model = sheet.getSheet();
    const shownRows = (first: number, last: number) => range(first, last).filter((row) => model.getRowVisible(row));
    const shownColumns = (first: number, last: number) =>
      range(first, last).filter((column) => model.getColVisible(column));
    const rows = shownRows(area.startRow, area.endRow);
    const columns = shownColumns(area.startColumn, area.endColumn);
    const titleRows = topTitles ? shownRows(topTitles.startRow, Math.min(topTitles.endRow, area.endRow)) : [];
    const titleColumns = sideTitles
      ? shownColumns(sideTitles.startColumn, Math.min(sideTitles.endColumn, area.endColumn))
      : [];
    const widthOf = (column: number) => sheet.getColumnWidth(column);
    const widths = columns.map(widthOf);
    const paper = paperOf(setup);
    const titleWidth = (first: number) =>
      sumOf(titleColumns.filter((column) => column < (columns[first] ?? 0)).map(widthOf));
    const size = { width: titleWidth(0) + sumOf(widths), height: sumOf(rows.map((row) => sheet.getRowHeight(row))) };
    const scale = Math.min(2, Math.max(0.1, scaleFor(setup, paper, size)));
    const breaks = (state && effectivePageBreaks(state, sheetId)) ?? { rowBreaks: [], colBreaks: [] };
    // A break before a hidden line comes before the next one that is shown.
    const columnBreaks = breaks.colBreaks.map((column) => columns.findIndex((one) => one >= column));
    const rowBreaks = breaks.rowBreaks.flatMap((row) => rows.find((one) => one >= row) ?? []);
    const file = state?.file.name ?? t.untitled();
    // Drawn from the grid, so one of these is made once for each print and never on the page itself.
    const html = renderToStaticMarkup(
      createElement(PrintedSheet, {
        sheet,
        rows,
        columnPages: splitIntoPages(widths, paper.width / scale + 1, columnBreaks, titleWidth).map(([first, last]) =>
          columns.slice(first, last + 1),
        ),
        titleRows,
        titleColumns,
        rowBreaks,
        lines,
        objects,
        gridlines: setup.printGridlines ?? false,
        headings: setup.printHeadings ?? false,
        header: headerFooter.header,
        footer: headerFooter.footer,
        names: { file, sheet: sheet.getSheetName() },
      }),
    );
    if (html.length > MAX_PRINTED_HTML - 100) return refuse(t.tooHeavy());
    return {
      fileName: file.replace(/\.[^.]+$/, ""),
      html: `<!DOCTYPE html>${html}`,
      landscape: paper.landscape,
      pageSize: paper.pageSize,
      margins: paper.margins,
      scale,
    };
  });
}

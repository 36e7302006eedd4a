import { createElement } from "react";
import { sumOf } from "../../../../shared/index.ts";
import {
  areaAround,
  type CellArea,
  MAX_PRINTED_HTML,
  parseArea,
  parsePrintTitleSpans,
  type WorkbookExportPdfRequest,
} from "../../../../shared/workbook/index.ts";
import { confirm, defineMessages, showDialog, toast } from "../../../ui-kit/index.ts";
import { effectivePageSetup } from "../../features/index.ts";
import { keepTyping } from "../../grid/index.ts";
import { computeRuleFormulas } from "../../grid-extensions/index.ts";
import { type PageSetup, sheetInFile } from "../../journal/index.ts";
import { loadRangeIntoGrid } from "../../loader/index.ts";
import { settleLastEntry } from "../../reading/index.ts";
import { captureWorkbookCurrency, runWorkbookTask, type ViewCommandContext } from "../../view/index.ts";
import { coveredCells, readSurface, sheetVisuals } from "../../visuals/index.ts";
import { readHeaderFooter } from "../page/header-footer.ts";
import { effectivePageBreaks } from "../page/page-breaks.ts";
import { changePageSetup } from "../page/page-setup.ts";
import { PageSetupDialog } from "../page/page-setup-dialog.tsx";
import { t as pageTexts } from "../page/texts.ts";
import { cellsInSight } from "./cells-in-sight.ts";
import { HEADINGS, paperOf, scaleFor, splitIntoPages } from "./paper.ts";
import { withSharedLooks } from "./shared-looks.ts";

const t = defineMessages({
  untitled: ["工作簿", "Workbook"],
  empty: ["这张工作表是空的，没有内容可以放到页面上。", "This sheet is empty. There is nothing to put on a page."],
  tooLarge: ["单元格太多，无法放到页面上", "There are too many cells to put on pages"],
  ways: [
    "最多可以放 {max} 个单元格。请在页面设置中填写较小的打印区域，或者先用筛选隐藏不需要的行。",
    "Up to {max} cells can be. Set a smaller print area in the page setup, or hide rows with a filter first.",
  ],
  tooHeavy: [
    "工作表中的图片太大，请先压缩图片。",
    "The pictures on this sheet are too large. Make them smaller first.",
  ],
});

const MOST_CELLS = 100_000;

/** Who wants to print looks for a dialog, and finds there what can be done. */
async function offerPageSetup(context: ViewCommandContext, start: PageSetup): Promise<void> {
  const message = t.ways({ max: MOST_CELLS.toLocaleString("en-US") });
  if (!(await confirm({ title: t.tooLarge(), message, confirmLabel: pageTexts.pageSetup() }))) return;
  await showDialog((close) =>
    createElement(PageSetupDialog, { start, apply: (edit) => changePageSetup(context, edit), onClose: () => close() }),
  );
}

const range = (first: number, last: number) => Array.from({ length: last - first + 1 }, (_, at) => first + at);

/** Pages of the active sheet: its print area, else all that is in it and over it. Why there are none is told. */
export async function layOutSheet(
  context: ViewCommandContext,
  preparing: string,
): Promise<WorkbookExportPdfRequest | undefined> {
  const runtime = context.gridRef.current;
  const workbook = runtime?.api.getActiveWorkbook();
  if (!runtime || !workbook) return undefined;
  await keepTyping(workbook);
  const sheet = workbook.getActiveSheet();
  const refuse = (why: string) => {
    context.setMessage("");
    toast(why, { tone: "warning" });
    return undefined;
  };
  const state = context.lazyWorkbookRef.current;
  const currency = captureWorkbookCurrency(context);
  context.setMessage(preparing);
  // The last row may still be on its way, and so may what formulas give.
  await settleLastEntry(runtime, state);
  if (!currency.isCurrent()) return undefined;
  const sheetId = sheet.getSheetId();
  const setup = state ? effectivePageSetup(state, sheetId) : {};
  const shownLines = readSurface(runtime)?.lines ?? { rows: [], columns: [] };
  const anchors = sheetVisuals(context, sheetId).map((visual) => coveredCells(shownLines, visual));
  const seen = cellsInSight(sheet, workbook.getWorkbook().getStyles());
  const used = {
    ...{ startRow: 0, startColumn: 0 },
    endRow: Math.max(seen.endRow, ...anchors.map(({ toRow, toRowOffset }) => (toRowOffset > 0 ? toRow : toRow - 1))),
    endColumn: Math.max(
      seen.endColumn,
      ...anchors.map(({ toColumn, toColumnOffset }) => (toColumnOffset > 0 ? toColumn : toColumn - 1)),
    ),
  };
  const printed = setup.printArea?.split(",").flatMap((text) => parseArea(text) ?? []) ?? [];
  const areas = (printed.length > 0 ? printed : [used])
    .map((wanted) => ({
      ...wanted,
      endRow: Math.min(wanted.endRow, used.endRow),
      endColumn: Math.min(wanted.endColumn, used.endColumn),
    }))
    .filter(({ startRow, endRow, startColumn, endColumn }) => startRow <= endRow && startColumn <= endColumn);
  const [firstArea] = areas;
  if (!firstArea) return refuse(t.empty());
  const model = sheet.getSheet();
  const shownRows = (first: number, last: number) => range(first, last).filter((row) => model.getRowVisible(row));
  const shownColumns = (first: number, last: number) =>
    range(first, last).filter((column) => model.getColVisible(column));
  const cellsShown = ({ startRow, endRow, startColumn, endColumn }: CellArea) =>
    shownRows(startRow, endRow).length * shownColumns(startColumn, endColumn).length;
  if (sumOf(areas.map(cellsShown)) > MOST_CELLS) {
    context.setMessage("");
    void offerPageSetup(context, setup);
    return undefined;
  }
  return runWorkbookTask(context, async (task) => {
    const spans = setup.printTitles ? parsePrintTitleSpans(setup.printTitles) : {};
    const [topTitles, sideTitles] = [parseArea(spans.rows), parseArea(spans.columns)];
    const needed = areas.flatMap((area): CellArea[] => {
      // Titles are repeated from outside of the print area, too.
      const startColumn = Math.min(area.startColumn, sideTitles?.startColumn ?? area.startColumn);
      const body = { ...area, startColumn };
      return topTitles && topTitles.startRow < area.startRow
        ? [body, { ...body, startRow: topTitles.startRow, endRow: Math.min(topTitles.endRow, area.startRow) }]
        : [body];
    });
    for (const area of needed)
      if (!(await loadRangeIntoGrid(task.runtime, context.lazyWorkbookRef, sheet, area, context.setMessage)))
        return undefined;
    await computeRuleFormulas(task.runtime, sheet, areas.reduce(areaAround, firstArea));
    const headerFooter = await readHeaderFooter(context);
    const [{ renderToStaticMarkup }, { PrintedSheet }, { printedObjects }] = await Promise.all([
      import("react-dom/server"),
      import("./printed-sheet.tsx"),
      import("./printed-objects.tsx"),
    ]);
    const lines = readSurface(task.runtime)?.lines ?? { rows: [], columns: [] };
    const objects = await printedObjects(sheetId, lines);
    if (!task.isCurrent()) return undefined;

    const widthOf = (column: number) => sheet.getColumnWidth(column);
    const placement = state && sheetInFile(state, sheetId)?.printPlacement;
    const paper = paperOf(setup, placement?.margins);
    const breaks = (state && effectivePageBreaks(state, sheetId)) ?? { rowBreaks: [], colBreaks: [] };
    const parts = areas.map((area) => {
      const [rows, columns] = [shownRows(area.startRow, area.endRow), shownColumns(area.startColumn, area.endColumn)];
      const titleRows = topTitles ? shownRows(topTitles.startRow, Math.min(topTitles.endRow, area.endRow)) : [];
      const titleColumns = sideTitles
        ? shownColumns(sideTitles.startColumn, Math.min(sideTitles.endColumn, area.endColumn))
        : [];
      const titleWidth = (first: number) =>
        (setup.printHeadings ? HEADINGS.width : 0) +
        sumOf(titleColumns.filter((column) => column < (columns[first] ?? 0)).map(widthOf));
      const width = titleWidth(0) + sumOf(columns.map(widthOf));
      const height = sumOf(rows.map((row) => sheet.getRowHeight(row)));
      return { rows, columns, titleRows, titleColumns, titleWidth, scale: scaleFor(setup, paper, { width, height }) };
    });
    const scale = Math.min(2, Math.max(0.1, Math.min(...parts.map((part) => part.scale))));
    const printedAreas = parts.map(({ rows, columns, titleRows, titleColumns, titleWidth }) => {
      // A break before a hidden line comes before the next one that is shown.
      const columnBreaks = breaks.colBreaks.map((column) => columns.findIndex((one) => one >= column));
      const pages = splitIntoPages(columns.map(widthOf), paper.width / scale + 1, columnBreaks, titleWidth);
      const [first, last] = pages.at(-1) ?? [0, -1];
      const room = paper.width / scale - titleWidth(first) - sumOf(columns.slice(first, last + 1).map(widthOf));
      return {
        ...{ rows, titleRows, titleColumns },
        columnPages: pages.map(([first, last]) => columns.slice(first, last + 1)),
        rowBreaks: breaks.rowBreaks.flatMap((row) => rows.find((one) => one >= row) ?? []),
        // What reaches out of a print area is not asked for.
        roomBeside: printed.length > 0 ? 0 : Math.max(0, placement?.centerHorizontally ? room / 2 : room),
      };
    });
    const file = state?.file.name ?? t.untitled();
    // Drawn from the grid, so one of these is made once for each print and never on the page itself.
    const drawn = renderToStaticMarkup(
      createElement(PrintedSheet, {
        sheet,
        areas: printedAreas,
        lines,
        objects,
        gridlines: setup.printGridlines ?? false,
        headings: setup.printHeadings ?? false,
        isCentered: { across: placement?.centerHorizontally ?? false, down: placement?.centerVertically ?? false },
        pageHeight: paper.height / scale,
        scale,
        headerFooter,
        names: { file, sheet: sheet.getSheetName() },
      }),
    );
    const html = withSharedLooks(drawn);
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

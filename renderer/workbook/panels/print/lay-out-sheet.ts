import { createElement } from "react";
import { sumOf } from "../../../../shared/index.ts";
import {
  areaAround,
  type CellArea,
  MAX_PRINTED_HTML,
  type WorkbookExportPdfRequest,
} from "../../../../shared/workbook/index.ts";
import { confirm, defineMessages, showDialog, toast } from "../../../ui-kit/index.ts";
import { effectivePageSetup } from "../../features/index.ts";
import { keepTyping } from "../../grid/index.ts";
import { computeRuleFormulas } from "../../grid-extensions/index.ts";
import { type PageSetup, sheetInFile } from "../../journal/index.ts";
import { loadRangeIntoGrid } from "../../loader/index.ts";
import { settleLastEntry } from "../../reading/index.ts";
import { rememberShownWorkbook, runWorkbookTask, type ViewCommandContext } from "../../view/index.ts";
import { readSurface, sheetVisuals } from "../../visuals/index.ts";
import { readHeaderFooter } from "../page/header-footer.ts";
import { changePageSetup } from "../page/page-setup.ts";
import { PageSetupDialog } from "../page/page-setup-dialog.tsx";
import { t as pageTexts } from "../page/texts.ts";
import { readHeaderPictures } from "./header-pictures.ts";
import { withSharedLooks } from "./shared-looks.ts";
import { areasToPrint, pagesOf, printTitles, shownColumns, shownRows } from "./sheet-pages.ts";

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

const MAX_CELLS = 100_000;

/** Explains that the sheet is too large to print, and offers the page setup, where a print area can be chosen. */
async function offerPageSetup(context: ViewCommandContext, start: PageSetup): Promise<void> {
  const message = t.ways({ max: MAX_CELLS.toLocaleString("en-US") });
  if (!(await confirm({ title: t.tooLarge(), message, confirmLabel: pageTexts.pageSetup() }))) return;
  await showDialog((close) =>
    createElement(PageSetupDialog, { start, apply: (edit) => changePageSetup(context, edit), onClose: () => close() }),
  );
}

/** Lays out the active sheet's pages: its print area, or else all of it. Shows a message when there are none. */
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
  const shown = rememberShownWorkbook(context);
  context.setMessage(preparing);
  // The cell that is being edited is saved first, and its formulas are computed.
  await settleLastEntry(runtime, state);
  if (!shown.isCurrent()) return undefined;
  const sheetId = sheet.getSheetId();
  const setup = state ? effectivePageSetup(state, sheetId) : {};
  const shownLines = readSurface(runtime)?.lines ?? { rows: [], columns: [] };
  const visuals = sheetVisuals(context, sheetId);
  const areas = areasToPrint(sheet, state, visuals, shownLines);
  const [firstArea] = areas;
  if (!firstArea) return refuse(t.empty());
  const cellsShown = ({ startRow, endRow, startColumn, endColumn }: CellArea) =>
    shownRows(sheet, startRow, endRow).length * shownColumns(sheet, startColumn, endColumn).length;
  if (sumOf(areas.map(cellsShown)) > MAX_CELLS) {
    context.setMessage("");
    void offerPageSetup(context, setup);
    return undefined;
  }
  return runWorkbookTask(context, async (task) => {
    const { top: topTitles, side: sideTitles } = printTitles(sheet, state);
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
    const pictures = state ? await readHeaderPictures(state.file.sessionId, headerFooter.pictures ?? []) : [];
    const [{ renderToStaticMarkup }, { PrintedSheet }, { printedObjects }] = await Promise.all([
      import("react-dom/server"),
      import("./printed-sheet.tsx"),
      import("./printed-objects.tsx"),
    ]);
    const lines = readSurface(task.runtime)?.lines ?? { rows: [], columns: [] };
    const objects = await printedObjects(sheetId, lines);
    if (!task.isCurrent()) return undefined;

    const placement = state && sheetInFile(state, sheetId)?.printPlacement;
    const filled = areasToPrint(sheet, state, visuals, lines, true);
    if (filled.length === 0) return refuse(t.empty());
    const { paper, scale, pageHeight, headings, areas: printed } = pagesOf(sheet, state, filled);
    const file = state?.file.name ?? t.untitled();
    // The component is only rendered for printing, and never as a part of the page.
    const drawn = renderToStaticMarkup(
      createElement(PrintedSheet, {
        sheet,
        areas: printed,
        lines,
        objects,
        gridlines: setup.printGridlines ?? false,
        headings,
        isCentered: { across: placement?.centerHorizontally ?? false, down: placement?.centerVertically ?? false },
        pageHeight,
        scale,
        headerFooter,
        pictures,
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

/** Computes which cells are printed on which page. This is used for printing and for the preview of page breaks. */
import type { FWorksheet } from "@univerjs/sheets/facade";
import { sumOf, wholeNumbers } from "../../../../shared/index.ts";
import {
  type CellArea,
  parseArea,
  parsePrintTitleSpans,
  type VisualObject,
} from "../../../../shared/workbook/index.ts";
import { effectivePageSetup } from "../../features/index.ts";
import { tablesOn } from "../../grid-extensions/index.ts";
import { sheetInFile } from "../../journal/index.ts";
import { isSheetWhole } from "../../reading/index.ts";
import { type LazyWorkbook, pivotAreas, sheetExtent } from "../../view/index.ts";
import { coveredCells, type SheetLines } from "../../visuals/index.ts";
import { effectivePageBreaks } from "../page/page-breaks.ts";
import { cellsInSight } from "./cells-in-sight.ts";
import { HEADINGS, type Paper, paperOf, scaleFor, splitIntoPages } from "./paper.ts";

export const shownRows = (sheet: FWorksheet, first: number, last: number) =>
  wholeNumbers(first, last).filter((row) => sheet.getSheet().getRowVisible(row));

export const shownColumns = (sheet: FWorksheet, first: number, last: number) =>
  wholeNumbers(first, last).filter((column) => sheet.getSheet().getColVisible(column));

const setupOf = (state: LazyWorkbook | undefined, sheet: FWorksheet) =>
  state ? effectivePageSetup(state, sheet.getSheetId()) : {};

/** The print areas, or else the one area with all the sheet's cells and objects. */
export function areasToPrint(
  sheet: FWorksheet,
  state: LazyWorkbook | undefined,
  visuals: readonly VisualObject[],
  lines: SheetLines,
  /** Whether all printed cells have been loaded into the grid, even if the sheet has others. */
  isLoaded = false,
): readonly CellArea[] {
  const sheetId = sheet.getSheetId();
  const tables = state ? [...tablesOn(state, sheetId).map(({ range }) => range), ...pivotAreas(state, sheetId)] : [];
  const seen = cellsInSight(sheet, sheet.getWorkbook().getStyles(), tables);
  // Cells that haven't been loaded yet are printed as well.
  const inFile = state && !isLoaded && !isSheetWhole(state, sheetId) ? sheetExtent(state, sheetId) : undefined;
  const anchors = visuals.map((visual) => coveredCells(lines, visual));
  const endRow = Math.max(
    seen.endRow,
    (inFile?.rows ?? 0) - 1,
    ...anchors.map(({ toRow, toRowOffset }) => (toRowOffset > 0 ? toRow : toRow - 1)),
  );
  const endColumn = Math.max(
    seen.endColumn,
    (inFile?.columns ?? 0) - 1,
    ...anchors.map(({ toColumn, toColumnOffset }) => (toColumnOffset > 0 ? toColumn : toColumn - 1)),
  );
  const chosen = chosenAreas(sheet, state);
  return (chosen.length > 0 ? chosen : [{ startRow: 0, startColumn: 0, endRow, endColumn }])
    .map((area) => ({
      ...area,
      endRow: Math.min(area.endRow, endRow),
      endColumn: Math.min(area.endColumn, endColumn),
    }))
    .filter((area) => area.startRow <= area.endRow && area.startColumn <= area.endColumn);
}

const chosenAreas = (sheet: FWorksheet, state: LazyWorkbook | undefined): readonly CellArea[] =>
  setupOf(state, sheet)
    .printArea?.split(",")
    .flatMap((text) => parseArea(text) ?? []) ?? [];

/** The rows and columns that are repeated on each page. */
export function printTitles(
  sheet: FWorksheet,
  state: LazyWorkbook | undefined,
): { readonly top: CellArea | undefined; readonly side: CellArea | undefined } {
  const titles = setupOf(state, sheet).printTitles;
  const spans = titles ? parsePrintTitleSpans(titles) : {};
  return { top: parseArea(spans.rows), side: parseArea(spans.columns) };
}

/** An area to print. Each one begins on a new page. */
export interface PrintedArea {
  readonly rows: readonly number[];
  /** The columns of each page across. */
  readonly columnPages: readonly (readonly number[])[];
  /** The rows that are repeated on each page after the one on which they stand. */
  readonly titleRows: readonly number[];
  readonly titleColumns: readonly number[];
  /** The rows before which the person has set a page break. */
  readonly rowBreaks: readonly number[];
  readonly columnBreaks: readonly number[];
  /** The free width beside the columns of the last page across. */
  readonly roomBeside: number;
}

interface SheetPages {
  readonly paper: Paper;
  readonly scale: number;
  /** The height of a page between its margins, in the sheet's pixels. */
  readonly pageHeight: number;
  readonly headings: boolean;
  readonly areas: readonly PrintedArea[];
}

export function pagesOf(sheet: FWorksheet, state: LazyWorkbook | undefined, printed: readonly CellArea[]): SheetPages {
  const sheetId = sheet.getSheetId();
  const setup = setupOf(state, sheet);
  const headings = setup.printHeadings ?? false;
  const placement = state && sheetInFile(state, sheetId)?.printPlacement;
  const paper = paperOf(setup, placement?.margins);
  const breaks = (state && effectivePageBreaks(state, sheetId)) ?? { rowBreaks: [], colBreaks: [] };
  const titles = printTitles(sheet, state);
  const isChosen = chosenAreas(sheet, state).length > 0;
  const widthOf = (column: number) => sheet.getColumnWidth(column);
  const parts = printed.map((area) => {
    const rows = shownRows(sheet, area.startRow, area.endRow);
    const columns = shownColumns(sheet, area.startColumn, area.endColumn);
    const { top, side } = titles;
    const titleRows = top ? shownRows(sheet, top.startRow, Math.min(top.endRow, area.endRow)) : [];
    const titleColumns = side ? shownColumns(sheet, side.startColumn, Math.min(side.endColumn, area.endColumn)) : [];
    const titleWidth = (first: number) =>
      (headings ? HEADINGS.width : 0) +
      sumOf(titleColumns.filter((column) => column < (columns[first] ?? 0)).map(widthOf));
    const width = titleWidth(0) + sumOf(columns.map(widthOf));
    const height = sumOf(rows.map((row) => sheet.getRowHeight(row)));
    return { rows, columns, titleRows, titleColumns, titleWidth, scale: scaleFor(setup, paper, { width, height }) };
  });
  const scale = Math.min(2, Math.max(0.1, Math.min(...parts.map((part) => part.scale))));
  const areas = parts.map(({ rows, columns, titleRows, titleColumns, titleWidth }) => {
    // A break before a hidden line comes before the next one that is shown.
    const columnBreaks = breaks.colBreaks.flatMap((column) => columns.find((one) => one >= column) ?? []);
    const breaksAt = columnBreaks.map((column) => columns.indexOf(column));
    const pages = splitIntoPages(columns.map(widthOf), paper.width / scale + 1, breaksAt, titleWidth);
    const [first, last] = pages.at(-1) ?? [0, -1];
    const room = paper.width / scale - titleWidth(first) - sumOf(columns.slice(first, last + 1).map(widthOf));
    return {
      rows,
      titleRows,
      titleColumns,
      columnBreaks,
      columnPages: pages.map(([first, last]) => columns.slice(first, last + 1)),
      rowBreaks: breaks.rowBreaks.flatMap((row) => rows.find((one) => one >= row) ?? []),
      // Text that extends beyond a chosen print area isn't printed.
      roomBeside: isChosen ? 0 : Math.max(0, placement?.centerHorizontally ? room / 2 : room),
    };
  });
  return { paper, scale, pageHeight: paper.height / scale, headings, areas };
}

/** Groups of rows in the printed document. Merged cells are divided between groups. */
export interface Sections {
  /** The rows before the titles, which are only printed once. */
  readonly opening: readonly number[];
  readonly titles: readonly number[];
  readonly body: readonly number[];
}

export function sectionsOf({ rows, titleRows }: Pick<PrintedArea, "rows" | "titleRows">): Sections {
  const [firstTitle = 0, lastTitle = -1] = [titleRows[0], titleRows.at(-1)];
  return {
    opening: rows.filter((row) => row < firstTitle),
    titles: titleRows,
    body: rows.filter((row) => row > lastTitle),
  };
}

/** The first row of each page, according to the layout by the browser. */
export function pageStarts(
  sheet: FWorksheet,
  { rowBreaks }: Pick<PrintedArea, "rowBreaks">,
  { headings, pageHeight }: Pick<SheetPages, "headings" | "pageHeight">,
  { opening, titles, body }: Sections,
): readonly number[] {
  const rows = [...opening, ...titles, ...body];
  const heightOf = (row: number) => sheet.getRowHeight(row);
  const titlesHeight = sumOf(titles.map(heightOf));
  const pages = splitIntoPages(
    rows.map(heightOf),
    pageHeight - (headings ? HEADINGS.height : 0),
    rowBreaks.map((row) => rows.indexOf(row)),
    (first) => (first < rows.length - body.length ? 0 : titlesHeight),
  );
  return pages.map(([first]) => rows[first] ?? 0);
}

/** Converts a block of cells to the series of a chart. */
import { wholeNumbers } from "../../../shared/index.ts";
import {
  areaAddress,
  type CellArea,
  type CellScalar,
  type ChartValue,
  cellArea,
  chartValue,
} from "../../../shared/workbook/index.ts";
import { nameOfSeries } from "./series-name.ts";

/** The most categories of a chart, as in other programs. */
const MAX_CATEGORIES = 32_000;
const MAX_SERIES = 255;
const MAX_TEXT = 255;

interface DetectedSeries {
  readonly name: string;
  readonly values: readonly ChartValue[];
  /** The index of the column, in the block as arranged with series in columns. */
  readonly column: number;
}

export interface ChartLayout {
  /** Whether the series are in rows. */
  readonly byRow: boolean;
  readonly hasHeaderRow: boolean;
  readonly hasCategoryColumn: boolean;
}

export interface DetectedChartData extends ChartLayout {
  /** The number of cells with the name of each series. */
  readonly headerRows: number;
  readonly categories: readonly string[];
  /**
   * The names from the columns before the numbers, such as departments and items. Empty if the categories have no
   * names.
   */
  readonly names: readonly (readonly string[])[];
  readonly series: readonly DetectedSeries[];
}

type Cell = CellScalar | undefined;

const isEmpty = (cell: Cell) => cell === null || cell === undefined || cell === "";

function isNumeric(cell: Cell): boolean {
  return typeof cell === "number" || (typeof cell === "string" && cell.trim() !== "" && Number.isFinite(Number(cell)));
}

const isWord = (cell: Cell) => !isEmpty(cell) && !isNumeric(cell);

const LETTERS = /^[^#]*\p{L}/u;

/**
 * Whether the next row also belongs to the names of the series, such as items below departments. A row without numbers,
 * such as a month without sales, is an ordinary one.
 */
function goesOnNaming([row = [], next]: readonly (readonly Cell[])[]): boolean {
  const [heading, ...cells] = row;
  const hasDigit = (cell: Cell) => /\d/.test(textOf(cell));
  if (!isWord(heading) || hasDigit(heading) || cells.some(isNumeric) || !next) return false;
  return cells.some((cell) => LETTERS.test(textOf(cell))) || hasDigit(next[0]);
}

const textOf = (cell: Cell) => (isEmpty(cell) ? "" : String(cell)).slice(0, MAX_TEXT);

/** The known parts of the layout. The others are detected. */
interface Detecting extends Partial<ChartLayout> {
  readonly numericCategoryColumn?: boolean;
}

export function detectChartSeries(
  block: readonly (readonly Cell[])[],
  { numericCategoryColumn = false, ...known }: Detecting = {},
): DetectedChartData | undefined {
  const width = block[0]?.length ?? 0;
  if (width === 0) return undefined;
  const byRow = known.byRow ?? (width > 1 && block.length <= width);
  const rows = byRow ? Array.from({ length: width }, (_, at) => block.map((row) => row[at])) : block;
  const [first = []] = rows;
  const hasEmptyCorner = first.length > 1 && isEmpty(first[0]) && !first.slice(1).some(isEmpty);
  const hasHeaderRow =
    rows.length > 1 &&
    (known.hasHeaderRow ?? (hasEmptyCorner || (first.length > 1 ? first.slice(1) : first).some(isWord)));
  let headerRows = hasHeaderRow ? 1 : 0;
  while (byRow && hasHeaderRow && goesOnNaming(rows.slice(headerRows))) headerRows++;
  const data = rows.slice(headerRows, headerRows + MAX_CATEGORIES);
  if (data.length === 0) return undefined;
  const hasCategoryColumn =
    first.length > 1 &&
    (known.hasCategoryColumn ??
      ((hasHeaderRow && hasEmptyCorner) ||
        data.some(([cell]) => isWord(cell)) ||
        (numericCategoryColumn && data.some(([cell]) => isNumeric(cell)))));
  const series: DetectedSeries[] = [];
  for (let column = hasCategoryColumn ? 1 : 0; column < first.length && series.length < MAX_SERIES; column++) {
    if (!data.some((row) => isNumeric(row[column]))) continue;
    const names = rows.slice(0, headerRows).map((row) => textOf(row[column]));
    const name = names.join(" ").trim().slice(0, MAX_TEXT) || nameOfSeries(series.length);
    series.push({ name, values: data.map((row) => chartValue(row[column])), column });
  }
  if (series.length === 0) return undefined;
  const isNaming = (column: number) =>
    column === 0 || (data.some((row) => isWord(row[column])) && !data.some((row) => isNumeric(row[column])));
  const [{ column: firstSeries }] = series as [DetectedSeries];
  const columns = hasCategoryColumn ? Array.from({ length: firstSeries }, (_, column) => column) : [];
  const end = columns.findIndex((column) => !isNaming(column));
  const names = (end < 0 ? columns : columns.slice(0, end)).map((column) => data.map((row) => textOf(row[column])));
  const categories = names[0] ?? data.map((_, at) => String(at + 1));
  return { byRow, hasHeaderRow, headerRows, hasCategoryColumn, categories, names, series };
}

/** The area on the sheet for one column of the block, without its header. */
export function columnArea(
  area: CellArea,
  { byRow, headerRows, categories }: DetectedChartData,
  column: number,
): CellArea {
  const last = headerRows + categories.length - 1;
  const { startRow, startColumn } = area;
  return byRow
    ? {
        startRow: startRow + column,
        endRow: startRow + column,
        startColumn: startColumn + headerRows,
        endColumn: startColumn + last,
      }
    : {
        startRow: startRow + headerRows,
        endRow: startRow + last,
        startColumn: startColumn + column,
        endColumn: startColumn + column,
      };
}

/** The areas of category names with several levels. The level next to the values comes first. */
export function categoryLevels(names: CellArea, values: CellArea | undefined): CellArea[] {
  const { startRow, startColumn, endRow, endColumn } = names;
  if (!values) return [names];
  const isAcross = values.startColumn < values.endColumn;
  const [length, points] = isAcross
    ? [endColumn - startColumn, values.endColumn - values.startColumn]
    : [endRow - startRow, values.endRow - values.startRow];
  const isLine = startRow === endRow || startColumn === endColumn;
  if (isLine && length !== points) return [names];
  return linesIn(names, isAcross).reverse();
}

/** The rows or the columns of an area, one by one. */
export function linesIn(area: CellArea, areRows: boolean): CellArea[] {
  return areRows
    ? wholeNumbers(area.startRow, area.endRow).map((row) => ({ ...area, startRow: row, endRow: row }))
    : wholeNumbers(area.startColumn, area.endColumn).map((line) => ({ ...area, startColumn: line, endColumn: line }));
}

/** The area with the name of the series in a column of the block. */
export function headerArea(
  { startRow, startColumn }: CellArea,
  { byRow, headerRows }: DetectedChartData,
  column: number,
): CellArea | undefined {
  if (headerRows === 0) return undefined;
  if (!byRow) return cellArea(startRow, startColumn + column);
  return { ...cellArea(startRow + column, startColumn), endColumn: startColumn + headerRows - 1 };
}

/**
 * An absolute reference such as "'Sales 2024'!$B$2:$B$9", as charts and sparklines use it. Several areas are put in
 * brackets.
 */
export function absoluteReference(sheetName: string, ...areas: readonly CellArea[]): string {
  const references = areas.map((area) => {
    const address = areaAddress(area).replace(/([A-Z]+)(\d+)/g, "$$$1$$$2");
    return `'${sheetName.replaceAll("'", "''")}'!${address}`;
  });
  return references.length > 1 ? `(${references.join(",")})` : references.join();
}

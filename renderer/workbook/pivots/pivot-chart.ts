/** Derives the series of a chart from a pivot table: its members and values without the totals. */
import type { FWorksheet } from "@univerjs/sheets/facade";
import { compact } from "../../../shared/index.ts";
import {
  areaHolds,
  type CellArea,
  type CellScalar,
  type ChartSeries,
  cellArea,
  MAX_FORMULA_TEXT,
  type PivotLayoutLine,
  type WorkbookPivotAdd,
  type WorkbookPivotDefinition,
} from "../../../shared/workbook/index.ts";
import { absoluteReference, formatsOf, nameOfSeries } from "../drawings/index.ts";
import { filePivotAt, type LazyWorkbook, sessionPivotAt } from "../view/index.ts";
import { captionOf } from "./compute.ts";
import { readDefinition } from "./read-definition.ts";
import { isFoldedLine } from "./recompute/lines.ts";
import { memberText, VALUES_FIELD } from "./recompute/members.ts";
import { t } from "./texts.ts";

/** A row or column of members. Its index counts from the first one with values. */
interface ChartLine {
  readonly at: number;
  /** The names of the members, beginning with the outermost field. */
  readonly texts: readonly string[];
}

interface Rows {
  readonly startRow: number;
  readonly endRow: number;
}

interface ChartedPivot {
  readonly location: CellArea;
  readonly firstDataRow: number;
  readonly firstDataCol: number;
  readonly rows: readonly ChartLine[];
  readonly columns: readonly ChartLine[];
  readonly valueNames: readonly string[];
}

export interface PivotChart {
  readonly title: string;
  readonly series: readonly {
    readonly name: string;
    /** The cell with the name. Undefined if no cell has exactly this name. */
    readonly nameArea?: CellArea;
    readonly values: readonly (number | null)[];
    readonly column: number;
  }[];
  readonly categories: readonly string[];
  /** The category names by level, as their cells show them. The level next to the values comes first. */
  readonly levels: readonly (readonly string[])[];
  readonly nameColumns: Pick<CellArea, "startColumn" | "endColumn">;
  /** The rows of members. There are several runs if totals lie between them. */
  readonly memberRows: readonly Rows[];
  /** All rows, including totals. */
  readonly allRows: Rows;
}

const MAX_SIZE = { rows: 1000, columns: 24 } as const;

function chartedDefinition(location: CellArea, definition: WorkbookPivotDefinition): ChartedPivot {
  const { fields, fieldItems, dataFields } = definition;
  const captionAt = (field: number, member: number | null | undefined): string => {
    if (member === null || member === undefined) return "";
    if (field === VALUES_FIELD) return dataFields[member]?.name ?? "";
    return memberText(fields[field]?.sharedItems[fieldItems[field]?.[member]?.x ?? -1]);
  };
  const linesOf = (axis: readonly number[], lines: readonly PivotLayoutLine[]) =>
    lines.flatMap((line, at): ChartLine | [] =>
      // The heading of a group shows the group's total.
      line.t === "data" && (line.depth === axis.length || isFoldedLine(definition, axis, line))
        ? { at, texts: axis.map((field, level) => captionAt(field, line.members[level])) }
        : [],
    );
  return {
    location,
    firstDataRow: definition.firstDataRow,
    firstDataCol: definition.firstDataCol,
    rows: linesOf(definition.rowFields, definition.rowLines),
    columns: linesOf(definition.colFields, definition.colLines),
    valueNames: dataFields.map(({ name }) => name),
  };
}

function chartedRecord(record: WorkbookPivotAdd): ChartedPivot {
  const { location, rowFieldIndices, rowLines = [], colLines, values, fieldNames } = record;
  const valueNames = values.map((value) => captionOf(fieldNames, value));
  const captions = (items: readonly (readonly string[])[] = [], members: readonly number[]) =>
    members.map((member, level) => items[level]?.[member] ?? "");
  const columns = (colLines ?? [{ t: "data" as const, members: [] }]).flatMap(({ t, members }, line) =>
    valueNames.flatMap((name, at): ChartLine | [] => {
      const texts = [...captions(record.colLevelItems, members), ...(valueNames.length > 1 ? [name] : [])];
      return t === "data" ? { at: line * valueNames.length + at, texts } : [];
    }),
  );
  return {
    location,
    // The last row is the grand total.
    firstDataRow: location.endRow - location.startRow - rowLines.length,
    firstDataCol: rowFieldIndices.length,
    rows: rowLines.flatMap(({ t, members }, at): ChartLine | [] =>
      t === "data" ? { at, texts: captions(record.rowLevelItems, members) } : [],
    ),
    columns,
    valueNames,
  };
}

const joined = (texts: readonly string[]) => texts.filter((text) => text !== "").join(" ");

function numberOf(value: CellScalar | undefined): number | null {
  const number = typeof value === "string" ? Number(value.trim() || Number.NaN) : value;
  return typeof number === "number" && Number.isFinite(number) ? number : null;
}

/** The category names by level. As in the cells, a group is named only beside its first member. */
function levelsOf(rows: readonly ChartLine[]): string[][] {
  const depth = rows[0]?.texts.length ?? 0;
  const isGoingOn = (at: number, level: number) =>
    level < depth - 1 && rows[at]?.texts.slice(0, level + 1).every((text, one) => text === rows[at - 1]?.texts[one]);
  return Array.from({ length: depth }, (_, level) =>
    rows.map(({ texts }, at) => (isGoingOn(at, level) ? "" : (texts[level] ?? ""))),
  ).reverse();
}

/** Joins adjacent lines to runs. */
function runsOf(lines: readonly ChartLine[], first: number): Rows[] {
  const runs: Rows[] = [];
  for (const { at } of lines) {
    const [last, row] = [runs.at(-1), first + at];
    if (last?.endRow === row - 1) runs[runs.length - 1] = { ...last, endRow: row };
    else runs.push({ startRow: row, endRow: row });
  }
  return runs;
}

/** The series of a pivot table. `output` has the values of the whole table. */
function pivotChartSeries(
  { location, firstDataRow, firstDataCol, valueNames, ...lines }: ChartedPivot,
  output: readonly (readonly (CellScalar | undefined)[])[],
): PivotChart {
  const [rows, columns] = [lines.rows.slice(0, MAX_SIZE.rows), lines.columns.slice(0, MAX_SIZE.columns)];
  const firstRow = location.startRow + firstDataRow;
  const nameOf = ({ at, texts }: ChartLine, index: number) => {
    const header = texts.length > 1 ? "" : String(output[firstDataRow - 1]?.[firstDataCol + at] ?? "");
    const nameArea = cellArea(firstRow - 1, location.startColumn + firstDataCol + at);
    const name = joined(texts) || header || valueNames[at % valueNames.length] || nameOfSeries(index);
    return { name, ...(header && { nameArea }) };
  };
  return {
    title: valueNames.length === 1 ? (valueNames[0] ?? "") : t.pivotChart(),
    categories: rows.map(({ texts }) => joined(texts) || t.total()),
    levels: levelsOf(rows),
    nameColumns: { startColumn: location.startColumn, endColumn: location.startColumn + firstDataCol - 1 },
    memberRows: runsOf(rows, firstRow),
    allRows: { startRow: firstRow, endRow: location.endRow },
    series: (rows.length > 0 ? columns : []).map((column, index) => ({
      ...nameOf(column, index),
      values: rows.map((row) => numberOf(output[firstDataRow + row.at]?.[firstDataCol + column.at])),
      column: location.startColumn + firstDataCol + column.at,
    })),
  };
}

/**
 * The series in the form of chart records. Pivot charts, which belong to their table, refer to all rows, and leave out
 * totals when they are drawn.
 */
export function pivotSeries(chart: PivotChart, sheet: FWorksheet, isPivotChart = false): ChartSeries[] {
  const { series, categories, levels, nameColumns, memberRows, allRows } = chart;
  const formatAt = formatsOf(sheet);
  const rows = isPivotChart ? [allRows] : memberRows;
  /** The reference to some areas. Undefined if there are more than a reference can contain. */
  const refOf = (...areas: readonly CellArea[]) => {
    const reference = absoluteReference(sheet.getSheetName(), ...areas);
    return reference.length > MAX_FORMULA_TEXT ? undefined : reference;
  };
  const { startColumn, endColumn } = nameColumns;
  // If all members are in one column, only a pivot chart can show their groups.
  const hasCategoryCells = endColumn >= startColumn && (isPivotChart || endColumn - startColumn === levels.length - 1);
  const categoriesRef = hasCategoryCells ? refOf(...rows.map((run) => ({ ...run, ...nameColumns }))) : undefined;
  const [nearest = [], ...outer] = levels;
  const names =
    categoriesRef && outer.length > 0
      ? { categories: [...nearest], outerCategories: outer.map((level) => [...level]) }
      : { categories: [...categories] };
  return series.map(({ name, nameArea, values, column }) =>
    compact({
      name,
      nameRef: nameArea && refOf(nameArea),
      values: [...values],
      valuesRef: refOf(...rows.map((run) => ({ ...run, startColumn: column, endColumn: column }))),
      numberFormat: formatAt(memberRows[0]?.startRow ?? allRows.startRow, column),
      ...names,
      categoriesRef,
    }),
  );
}

/** The chart data of the pivot table that contains the whole area. */
async function chartedAt(state: LazyWorkbook, sheetId: string, area: CellArea): Promise<ChartedPivot | undefined> {
  const pivot = filePivotAt(state, sheetId, area);
  const record = pivot ? pivot.relayout : sessionPivotAt(state, sheetId, area);
  const location = pivot?.location ?? record?.location;
  if (!location || !areaHolds(location, area)) return undefined;
  return record ? chartedRecord(record) : pivot && chartedDefinition(location, await readDefinition(state, pivot));
}

/** The chart of the pivot table that contains the whole area. `readValues` reads its cells. */
export async function pivotChartAt(
  state: LazyWorkbook,
  sheetId: string,
  area: CellArea,
  readValues: (area: CellArea) => Promise<readonly (readonly (CellScalar | undefined)[])[]>,
): Promise<{ readonly location: CellArea; readonly chart: PivotChart } | undefined> {
  const charted = await chartedAt(state, sheetId, area);
  return (
    charted && { location: charted.location, chart: pivotChartSeries(charted, await readValues(charted.location)) }
  );
}

/** The rows and columns with totals. Undefined if no pivot table contains the whole area. */
export async function pivotTotalsAt(
  state: LazyWorkbook,
  sheetId: string,
  area: CellArea,
): Promise<((row: number, column: number) => boolean) | undefined> {
  const charted = await chartedAt(state, sheetId, area);
  if (!charted) return undefined;
  const { location, firstDataRow, firstDataCol } = charted;
  const [rows, columns] = [charted.rows, charted.columns].map((lines) => new Set(lines.map(({ at }) => at)));
  const isTotal = (members: ReadonlySet<number> | undefined, at: number) => at >= 0 && !members?.has(at);
  return (row, column) =>
    isTotal(rows, row - location.startRow - firstDataRow) ||
    isTotal(columns, column - location.startColumn - firstDataCol);
}

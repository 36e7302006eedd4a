/** Creates an example's workbook with the program's own writer. */
import {
  columnLabel,
  type WorkbookCellEdit,
  type WorkbookSavePayload,
  type WorkbookStyleEdit,
} from "../../shared/workbook/index.ts";
import { blankWorkbook, openWorkbookBytes, saveWorkbookFile } from "../../xlsx-runtime/file/index.ts";
import { area, editOf, payloadOf } from "../../xlsx-runtime/testing/saves.ts";

interface Column {
  readonly head: string;
  /** The column's width, in characters. */
  readonly width: number;
  readonly format?: string;
  /**
   * The column's formula, in which `#` is replaced by the cell's row. A column without a formula takes its cells from
   * the row's values.
   */
  readonly formula?: string;
  /** The formula in the last row, in which `:` is replaced by the range of the column's cells above it. */
  readonly total?: string;
  readonly marks?: "bars" | { readonly below: number };
}

export interface WorkbookContent {
  readonly title: string;
  readonly color: string;
  readonly columns: readonly Column[];
  readonly rows: readonly (readonly (string | number)[])[];
  /** The chart. Its categories are in the first column. */
  readonly chart?: {
    readonly kind: "column" | "line" | "doughnut";
    readonly title: string;
    readonly columns: readonly number[];
  };
  /** A calendar of narrow columns behind the others. Each row has a bar from one of them to another. */
  readonly calendar?: {
    readonly heads: readonly string[];
    readonly bars: readonly (readonly [from: number, to: number])[];
  };
}

const SHEET = "sheet-1";
/** The row of the table's head. Above it are the title and an empty row. */
const HEAD_ROW = 3;
export const SERIES_COLORS = ["#2F7BEA", "#F2A31B", "#2FA36B", "#8457E0", "#E5534B", "#12A5C6", "#8A94A6"];
const EDGE = { style: "thin", color: "#DDE2EA" } as const;
const GRID = { borderTop: EDGE, borderBottom: EDGE, borderLeft: EDGE, borderRight: EDGE };

function styled(address: string, value: string | number | null, style: WorkbookStyleEdit): WorkbookCellEdit {
  return { ...editOf(address, value, SHEET), style: { verticalAlignment: "center", ...style } };
}

export async function workbookFile(content: WorkbookContent): Promise<Uint8Array> {
  const opened = await openWorkbookBytes(await blankWorkbook(), "example.xlsx");
  return (await saveWorkbookFile(opened, payloadOf(recordsOf(content)))).bytes;
}

function recordsOf({ title, color, columns, rows, chart, calendar }: WorkbookContent): Partial<WorkbookSavePayload> {
  const first = HEAD_ROW + 1;
  const last = HEAD_ROW + rows.length;
  const hasTotal = columns.some(({ total }) => total !== undefined);
  const cellsOf = (column: number) => `${columnLabel(column)}${first}:${columnLabel(column)}${last}`;
  const head = { ...GRID, bold: true, fontColor: "#FFFFFF", fillColor: color, horizontalAlignment: "center" } as const;
  const weeks = calendar?.heads ?? [];

  const edits = [
    styled("A1", title, { bold: true, fontSize: 18, fontColor: color }),
    ...[...columns.map((column) => column.head), ...weeks].map((name, at) =>
      styled(`${columnLabel(at)}${HEAD_ROW}`, name, head),
    ),
    ...rows.flatMap((values, at) => {
      const row = first + at;
      const rest = values.values();
      const band = at % 2 === 1 ? { fillColor: "#F6F8FB" } : {};
      const [from, to] = calendar?.bars[at] ?? [0, -1];
      return [
        ...columns.map(({ formula, format }, column) =>
          styled(`${columnLabel(column)}${row}`, formula?.replaceAll("#", String(row)) ?? rest.next().value ?? null, {
            ...GRID,
            ...band,
            ...(format && { numberFormat: format }),
          }),
        ),
        ...weeks.map((_, week) =>
          styled(`${columnLabel(columns.length + week)}${row}`, null, {
            ...GRID,
            ...(week >= from && week <= to && { fillColor: SERIES_COLORS[at % SERIES_COLORS.length] }),
          }),
        ),
      ];
    }),
    ...(hasTotal ? columns : []).map(({ total = null, format }, column) =>
      styled(`${columnLabel(column)}${last + 1}`, total?.replace(":", cellsOf(column)) ?? null, {
        ...GRID,
        bold: true,
        fillColor: "#E9EEF6",
        ...(format && { numberFormat: format }),
      }),
    ),
  ];

  const rules = columns.flatMap(({ marks }, column) => {
    if (!marks) return [];
    const rule =
      marks === "bars"
        ? { type: "dataBar", isShowValue: true, config: { min: { type: "num", value: 0 }, max: { type: "max" } } }
        : {
            type: "highlightCell",
            subType: "formula",
            value: `=${columnLabel(column)}${first}<${marks.below}`,
            style: { cl: { rgb: "#C62828" }, bl: 1 },
          };
    return [{ ranges: [area(cellsOf(column))], stopIfTrue: false, rule }];
  });

  const width = columns.length + weeks.length;
  return {
    edits,
    structuralOps: [
      { kind: "set-row-size", sheetId: SHEET, start: 0, end: 0, size: 36 },
      { kind: "set-row-size", sheetId: SHEET, start: HEAD_ROW - 1, end: last, size: 24 },
      ...columns.map(
        (column, at) => ({ kind: "set-col-size", sheetId: SHEET, start: at, end: at, size: column.width }) as const,
      ),
      ...(weeks.length > 0
        ? [{ kind: "set-col-size", sheetId: SHEET, start: columns.length, end: width - 1, size: 5 } as const]
        : []),
    ],
    cfStates: rules.length > 0 ? [{ sheetId: SHEET, rules }] : [],
    visualAdditions: chart
      ? [
          {
            sheetId: SHEET,
            anchor: {
              fromRow: HEAD_ROW - 1,
              fromColumn: width + 1,
              toRow: HEAD_ROW + 12,
              toColumn: width + 9,
              fromRowOffset: 0,
              fromColumnOffset: 0,
              toRowOffset: 0,
              toColumnOffset: 0,
            },
            chart: {
              chartType: chart.kind,
              title: chart.title,
              legend: chart.columns.length > 1 || chart.kind === "doughnut" ? "bottom" : "none",
              gridlines: true,
              series: chart.columns.map((column, at) => ({
                name: columns[column]?.head ?? "",
                categories: rows.map(([name]) => String(name)),
                categoriesRef: `Sheet1!${absolute(cellsOf(0))}`,
                values: [],
                valuesRef: `Sheet1!${absolute(cellsOf(column))}`,
                ...(chart.kind !== "doughnut" && { color: SERIES_COLORS[at] }),
              })),
            },
          },
        ]
      : [],
  };
}

function absolute(range: string): string {
  return range.replace(/([A-Z]+)(\d+)/g, "$$$1$$$2");
}

import type { WorkbookSavePayload } from "../../shared/workbook/index.ts";
import { area, editOf } from "./saves.ts";

const sheetId = "sheet-1";
const PIXEL = "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==";
const ROWS = [
  ["City", "Net", "Tax"],
  ["Oslo", 10, 1],
  ["Rome", 20, 3],
  ["Oslo", 40, 7],
];
const series = [
  {
    name: "Net",
    categories: ["Oslo", "Rome", "Oslo"],
    values: [10, 20, 40],
    valuesRef: "Sheet1!$B$2:$B$4",
    color: "#112233",
    pointColors: { 1: "#445566" },
  },
  { name: "Tax", categories: [], values: [1, 3, 7] },
];
const ranges = [area("B2:B4")];

export const ANCHOR = {
  fromRow: 12,
  fromColumn: 1,
  toRow: 20,
  toColumn: 6,
  fromRowOffset: 5,
  fromColumnOffset: 6,
  toRowOffset: 7,
  toColumnOffset: 8,
};
export const CHART_TYPES = ["column", "bar", "line", "area", "pie", "doughnut", "scatter", "radar", "combo"] as const;

/** A save with a record of every kind that adds something. It is for a workbook with two empty sheets. */
export const EVERYTHING = {
  edits: [
    ...ROWS.flatMap((row, at) => row.map((value, column) => editOf(`${"ABC"[column]}${at + 1}`, value))),
    editOf("E1", "=SUM(Sales[Net])"),
    editOf("E2", "#N/A"),
    {
      ...editOf("E3", " a_x0041_\u0001<"),
      style: { bold: true, fillColor: "#FFEE00", numberFormat: "0.0", wrapText: true, borderTop: { style: "thin" } },
    },
    editOf("A1", "=Sheet1!B3*Rate", "sheet-2"),
  ],
  bulkConstantFills: [{ sheetId, ...area("G1:G2"), value: true }],
  formulaValues: [{ sheetId, row: 0, column: 4, value: 70 }],
  structuralOps: [
    { kind: "merge-cells", sheetId, range: area("A8:B9") },
    { kind: "set-col-size", sheetId, start: 1, end: 2, size: 20 },
    { kind: "set-rows-outline", sheetId, start: 2, end: 2, level: 2 },
  ],
  hyperlinkEdits: [
    { sheetId, row: 1, column: 0, target: "https://example.com/?a=1&b=2" },
    { sheetId, row: 2, column: 0, target: "#Sheet1!B4" },
  ],
  noteStates: [{ sheetId, notes: [{ row: 1, column: 1, author: "Ann", text: "Check $& <this>" }] }],
  filterStates: [
    {
      sheetId: "sheet-2",
      filter: { range: area("H1:I4"), columns: [{ colId: 1, values: ["x"] }] },
      hiddenRows: [2],
      visibilityRange: area("H2:I4"),
    },
  ],
  cfStates: [
    {
      sheetId,
      rules: [
        { type: "highlightCell", subType: "formula", value: "=B2>15", style: { bl: 1, bg: { rgb: "rgb(255,0,0)" } } },
        {
          type: "colorScale",
          config: [
            { index: 1, value: { type: "max" }, color: "#00FF00" },
            { index: 0, value: { type: "min" } },
          ],
        },
        { type: "dataBar", config: { min: { type: "min" }, max: { type: "num", value: 50 }, isGradient: true } },
        {
          type: "iconSet",
          config: [0, 1, 2].map((iconId) => ({
            iconType: "3Arrows",
            iconId,
            value: { type: "num", value: 30 - iconId * 10 },
          })),
        },
      ].map((rule) => ({ ranges, stopIfTrue: false, rule })),
    },
  ],
  dvStates: [{ sheetId, rules: [{ ranges, rule: { type: "list", formula1: "10,20,40" } }] }],
  pageSetupStates: [
    {
      sheetId,
      orientation: "landscape",
      fitToPage: true,
      margins: "wide",
      printArea: "A1:E9",
      printTitles: "1:1",
      frozenRows: 1,
      frozenColumns: 0,
      header: { center: "&P" },
      rowBreaks: [6],
    },
  ],
  sheetProtections: [{ sheetId, protected: true }],
  protectedRangeStates: [{ sheetId, ranges: [{ name: "Input", sqref: "B2:B4" }] }],
  workbookProtectionState: { lockStructure: true },
  tableAdditions: [
    { sheetId, area: area("A1:C4"), name: "Sales", columnNames: ["City", "Old", "Tax"], bandedRows: true },
  ],
  visualAdditions: [
    ...CHART_TYPES.map((chartType) => ({
      sheetId,
      anchor: ANCHOR,
      chart: { chartType, title: chartType, series, dataLabels: "value", dataLabelPosition: "outside-end" } as const,
    })),
    { sheetId, anchor: ANCHOR, shape: { shapeType: "star5", text: "Hi", fillColor: "#AA0000" } },
    { sheetId, anchor: ANCHOR, image: { mediaType: "image/png", base64: PIXEL } },
  ],
  sparklineAdditions: [{ sheetId, type: "column", cells: [{ cell: "F2", sourceRef: "Sheet1!B2:C2" }] }],
  pivotAdditions: [
    {
      sheetId: "sheet-2",
      sourceSheetId: sheetId,
      sourceArea: area("A1:C4"),
      location: area("C6:E9"),
      name: "Cities",
      fieldNames: ["City", "Net", "Tax"],
      rowFieldIndices: [0],
      rowItems: ["Oslo", "Rome"],
      values: [
        { fieldIndex: 1, agg: "sum" },
        { fieldIndex: 2, agg: "max", numFmt: "0.000" },
      ],
      filters: [{ kind: "label", field: 0, op: "contains", value: "o" }],
    },
  ],
  definedNamesState: { names: [{ name: "Rate", formula: "Sheet1!$C$3" }], preserveNames: [] },
  themeState: { fonts: { name: "Own", major: "Arial", minor: "Verdana" } },
} satisfies Partial<WorkbookSavePayload>;

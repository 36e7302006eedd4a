/** References to a sheet stay correct if it is renamed, even if another sheet gets its former name. */
import type { FWorkbook, FWorksheet } from "@univerjs/sheets/facade";
import { expect, test } from "vitest";
import { openWorkbookBytes, saveWorkbookFile } from "../../../xlsx-runtime/file/index.ts";
import { cellsOf, payloadOf, windowOf } from "../../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { shownVisuals } from "../drawings/index.ts";
import { installFormulaEngine } from "../formulas/engine/install.ts";
import { cellKey, changeSparklines, mergeChartEdit } from "../journal/index.ts";
import { openInGrid } from "./testing/file-in-grid.ts";

type Book = Awaited<ReturnType<typeof openInGrid>>;
type Saved = Awaited<ReturnType<Book["save"]>>;

const offsets = { fromRowOffset: 0, fromColumnOffset: 0, toRowOffset: 0, toColumnOffset: 0 };
const anchor = { ...offsets, fromRow: 4, fromColumn: 1, toRow: 9, toColumn: 4 };
const seriesOf = (valuesRef: string) => [{ name: "a", values: [1, 2], valuesRef, categories: [] }];
const REFERENCE = "Sheet1!$A$1:$A$2";

/**
 * Opens a workbook with objects on the second sheet that refer to the first one. By default, the file's own chart does
 * so, too.
 */
async function openBook(valuesRef = REFERENCE): Promise<Book> {
  const rows = '<row r="1"><c r="A1"><v>1</v></c></row><row r="2"><c r="A2"><v>2</v></c></row>';
  const blank = await openWorkbookBytes(
    smallWorkbook([
      { name: "Sheet1", rows },
      { name: "Report", rows },
    ]),
    "a.xlsx",
  );
  const chart = { chartType: "column", title: "Old", series: seriesOf(valuesRef) } as const;
  const payload = payloadOf({ visualAdditions: [{ sheetId: "sheet-2", anchor, chart }] });
  return openInGrid((await saveWorkbookFile(blank, payload)).bytes, undefined, installFormulaEngine);
}

const report = ({ workbook }: Book): FWorksheet => workbook.getSheetByName("Report")!;
const idOf = ({ file }: Saved, name: string) => file.sheets.find((sheet) => sheet.name === name)?.id ?? "";
const chartOf = ({ file }: Saved, title: string) =>
  file.visuals.find(({ chart }) => chart?.title === title)?.chart?.series[0]?.valuesRef;

interface Kind {
  readonly make: (book: Book) => unknown;
  readonly read: (saved: Saved) => unknown;
}

const KINDS: Record<string, Kind> = {
  "a formula": {
    make: (book) =>
      report(book)
        .getRange("C1")
        .setValue({ f: `=SUM(${REFERENCE})` }),
    read: (saved) => cellsOf(saved, idOf(saved, "Report")).C1,
  },
  "a link": {
    make: ({ state }) => state.editJournal.hyperlinks.set("sheet-2", new Map([[cellKey(0, 0), `#${REFERENCE}`]])),
    read: (saved) => windowOf(saved, idOf(saved, "Report")).hyperlinks[0]?.target,
  },
  "a new chart": {
    make: ({ state }) =>
      state.editJournal.visualAdds.push({
        id: "added-chart-1",
        kind: "chart",
        sheetId: "sheet-2",
        anchor,
        chart: { chartTypes: ["barChart"], title: "New", series: seriesOf(REFERENCE) },
      }),
    read: (saved) => chartOf(saved, "New"),
  },
  "a changed chart": {
    make: ({ state }) =>
      mergeChartEdit(state.editJournal, shownVisuals(state, "sheet-2")[0]!.chartPath!, {
        series: [{ index: 0, values: [1, 2], valuesRef: REFERENCE }],
      }),
    read: (saved) => chartOf(saved, "Old"),
  },
  "a sparkline": {
    make: ({ state }) =>
      changeSparklines(state, "sheet-2", [{ type: "line", cells: [{ cell: "D1", sourceRef: REFERENCE }] }]),
    read: ({ file }) => file.sheets.flatMap(({ sparklines }) => sparklines)[0]?.cells[0]?.sourceRef,
  },
  "a name": {
    make: ({ workbook }) => workbook.insertDefinedName("Numbers", REFERENCE),
    read: ({ file }) => file.definedNames[0]?.formula,
  },
  "a validation": {
    make(book) {
      const rule = book.runtime.api.newDataValidation().requireFormulaSatisfied(`=SUM(${REFERENCE})>1`).build();
      report(book).getRange("A1:A2").setDataValidation(rule);
    },
    read: (saved) => windowOf(saved, idOf(saved, "Report")).dataValidations[0]?.formulas[0],
  },
  "a pivot table": {
    make: ({ state }) =>
      state.editJournal.pivotAdds.push({
        sheetId: "sheet-2",
        sourceSheetId: "sheet-1",
        name: "Pivot",
        sourceArea: { startRow: 0, endRow: 1, startColumn: 0, endColumn: 0 },
        location: { startRow: 19, endRow: 21, startColumn: 0, endColumn: 1 },
        fieldNames: ["1"],
        rowFieldIndices: [0],
        rowItems: ["2"],
        values: [{ fieldIndex: 0, agg: "sum" }],
      }),
    async read(saved) {
      const [{ path, cachePath } = {}] = saved.file.sheets.flatMap(({ pivotTables }) => pivotTables);
      if (!path || !cachePath) return undefined;
      const { sourceSheet, sourceRef } = await saved.readPivotDefinition({ path, cachePath });
      return `${sourceSheet}!${sourceRef}`;
    },
  },
};

const addNamesake = (workbook: FWorkbook) => workbook.insertSheet("Sheet1").getRange("A1").setValue(500);

test.each(Object.entries(KINDS))("%s refers to the same sheet after it was renamed", async (_, { make, read }) => {
  const book = await openBook("Report!$A$1:$A$2");
  const { workbook, runtime, sheet } = book;
  make(book);
  const before = await read(await book.save());
  expect(JSON.stringify(before)).toContain("Sheet1");
  const renamed = JSON.parse(JSON.stringify(before).replaceAll(/'?Sheet1'?!/g, "甲表!"));

  sheet.setName("甲表");
  addNamesake(workbook);
  expect(await read(await book.save())).toEqual(renamed);
  for (let step = 0; step < 3; step++) await runtime.api.undo();
  expect(await read(await book.save())).toEqual(before);
  for (let step = 0; step < 3; step++) await runtime.api.redo();
  expect(await read(await book.save())).toEqual(renamed);
  for (let step = 0; step < 3; step++) await runtime.api.undo();

  workbook.deleteSheet(sheet);
  addNamesake(workbook);
  expect(JSON.stringify((await read(await book.save())) ?? "")).not.toContain("Sheet1");
  for (let step = 0; step < 3; step++) await runtime.api.undo();
  expect(await read(await book.save())).toEqual(before);
  runtime.univer.dispose();
});

test("a chart doesn't use a new sheet that has the name of its removed one", async () => {
  const { workbook, runtime, sheet, state } = await openBook();
  const reference = () => shownVisuals(state, "sheet-2")[0]?.chart?.series[0]?.valuesRef;
  workbook.deleteSheet(sheet);
  addNamesake(workbook);
  expect(reference()).toBe("#REF!");
  for (let step = 0; step < 3; step++) await runtime.api.undo();
  expect(reference()).toBe(REFERENCE);
  runtime.univer.dispose();
});

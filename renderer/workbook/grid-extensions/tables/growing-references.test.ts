import { Direction, ICommandService } from "@univerjs/core";
import { MoveSelectionEnterAndTabCommand } from "@univerjs/sheets-ui";
import { KeyCode } from "@univerjs/ui";
import { afterEach, expect, test, vi } from "vitest";
import { ANCHOR } from "../../../../xlsx-runtime/testing/full-workbook.ts";
import { cellsOf, savedAndReopened } from "../../../../xlsx-runtime/testing/saves.ts";
import { mainXml, smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { shownVisuals } from "../../drawings/index.ts";
import { installFileNames } from "../../features/index.ts";
import { installFormulaEngine } from "../../formulas/engine/install.ts";
import { tablesOf } from "../../formulas/index.ts";
import { openLoaded } from "../../loader/testing/open-loaded.ts";
import { followCalculation } from "../../saving/testing/shown-results.ts";
import { growCharts } from "../../visuals/data/chart-references.ts";
import { fillCalculatedColumns } from "./calculated-columns.ts";
import { growTables } from "./growing-tables.ts";

afterEach(() => vi.unstubAllGlobals());

const text = (at: string, value: string) => `<c r="${at}" t="str"><v>${value}</v></c>`;
const formula = (at: string, value: string) => `<c r="${at}"><f>${value}</f></c>`;

const grown = {
  B1: ["=VLOOKUP(A1,Goods!$A$2:$B$4,2,0)", "=VLOOKUP(A1,Goods!$A$2:$B$5,2,0)"],
  B2: ["=COUNTA(Goods!A1:A4)", "=COUNTA(Goods!A1:A5)"],
  B3: ["=SUM(Prices)", "=SUM(Prices)"],
  // The following references stay as they are: a running total, and ranges that don't match the records.
  B4: ["=SUM(Goods!B$2:B4)", "=SUM(Goods!B$2:B4)"],
  B5: ["=SUM(Goods!B2:B3)+SUM(Goods!A2:D4)", "=SUM(Goods!B2:B3)+SUM(Goods!A2:D4)"],
} as const;

function book(totals: 0 | 1) {
  const records = ["pen", "ink", "pad"].map(
    (name, at) =>
      `<row r="${at + 2}">${text(`A${at + 2}`, name)}<c r="B${at + 2}"><v>${(at + 1) * 10}</v></c>${formula(`C${at + 2}`, `B${at + 2}*2`)}</row>`,
  );
  const columns =
    '<tableColumns count="3"><tableColumn id="1" name="Name"/><tableColumn id="2" name="Price"/><tableColumn id="3" name="Twice"/></tableColumns>';
  const table = mainXml(
    "table",
    columns,
    `id="1" name="Goods" displayName="Goods" ref="A1:C${4 + totals}" totalsRowCount="${totals}"`,
  );
  const rule =
    '<conditionalFormatting sqref="A2:B4"><cfRule type="expression" priority="1"><formula>COUNTIF($A$2:$A$4,$A2)&gt;1</formula></cfRule></conditionalFormatting>';
  const list =
    '<dataValidations count="1"><dataValidation type="list" sqref="A1:A9"><formula1>Goods!$A$2:$A$4</formula1></dataValidation></dataValidations>';
  const rows = Object.entries(grown).map(
    ([at, [before]], row) =>
      `<row r="${row + 1}">${row === 0 ? text("A1", "cup") : ""}${formula(at, before.slice(1))}</row>`,
  );
  return smallWorkbook(
    [
      {
        name: "Goods",
        rows: `<row r="1">${text("A1", "Name")}${text("B1", "Price")}${text("C1", "Twice")}</row>${records.join("")}${totals ? `<row r="5">${text("A5", "Total")}</row>` : ""}`,
        after: `${rule}<tableParts count="1"><tablePart r:id="rId1"/></tableParts>`,
        parts: [{ kind: "table", path: "xl/tables/table1.xml", content: table }],
      },
      { name: "Orders", rows: rows.join(""), after: list },
    ],
    { after: '<definedNames><definedName name="Prices">Goods!$B$2:$B$4</definedName></definedNames>' },
  );
}

const chart = {
  sheetId: "sheet-2",
  anchor: ANCHOR,
  chart: {
    chartType: "column" as const,
    title: "",
    series: [
      {
        name: "Price",
        values: [10, 20, 30],
        valuesRef: "Goods!$B$2:$B$4",
        categories: ["pen", "ink", "pad"],
        categoriesRef: "Goods!$A$2:$A$4",
      },
    ],
  },
};

test.each([0, 1] as const)(
  "references to all records of a table include new ones, with %i totals below",
  async (totals) => {
    const { bytes } = await savedAndReopened(book(totals), { visualAdditions: [chart] });
    const { runtime, workbook, sheet, state, save } = await openLoaded(bytes, installFormulaEngine);
    installFileNames(runtime, state);
    fillCalculatedColumns(runtime, { current: state });
    const dispose = growTables(runtime, { current: state });
    growCharts(runtime, { gridRef: { current: runtime }, lazyWorkbookRef: { current: state } });
    const { settled } = followCalculation(runtime);
    const orders = workbook.getSheetByName("Orders");
    const formulas = () => Object.keys(grown).map((at) => orders?.getRange(at).getFormula());
    const charted = () => shownVisuals(state, "sheet-2")[0]?.chart?.series[0]?.valuesRef;
    const values = () => ["B1", "B2", "B3"].map((at) => orders?.getRange(at).getValue());
    if (totals) sheet.insertRowsBefore(4, 1);
    sheet.getRange("A5:B5").setValues([["cup", 40]]);
    await settled();
    expect(formulas()).toEqual(Object.values(grown).map(([, after]) => after));
    expect(values()).toEqual([40, 5, 100]);
    expect(charted()).toBe("Goods!$B$2:$B$5");

    await workbook.undo();
    await settled();
    expect(charted()).toBe("Goods!$B$2:$B$4");
    expect(formulas()).toEqual(Object.values(grown).map(([before]) => before));
    await workbook.redo();
    await settled();
    expect(values()).toEqual([40, 5, 100]);

    const saved = await save(true);
    expect(cellsOf(saved, "sheet-2")).toMatchObject(
      Object.fromEntries(Object.entries(grown).map(([at, [, f]]) => [at, f])),
    );
    expect(saved.file.visuals[0]?.chart?.series[0]).toMatchObject({
      valuesRef: "Goods!$B$2:$B$5",
      categoriesRef: "Goods!$A$2:$A$5",
    });
    expect(saved.file.definedNames[0]?.formula).toBe("Goods!$B$2:$B$5");
    const [goods, others] = saved.package.sheets.map(({ xml }) => String(xml.bytes));
    expect(goods).toMatch(/sqref="A2:B5".*COUNTIF\(\$A\$2:\$A\$5,/s);
    expect(others).toContain("Goods!$A$2:$A$5");
    dispose();
    runtime.univer.dispose();
  },
);

test.each([
  ["nothing", "E1"],
  ["a note", "E4"],
])("references include a record that is added by Tab, with %s beside it", async (_, note) => {
  const { bytes } = await savedAndReopened(book(1), { visualAdditions: [chart] });
  const { runtime, workbook, sheet, state, save } = await openLoaded(bytes, installFormulaEngine);
  fillCalculatedColumns(runtime, { current: state });
  growTables(runtime, { current: state });
  growCharts(runtime, { gridRef: { current: runtime }, lazyWorkbookRef: { current: state } });
  runtime.univer.__getInjector().get(ICommandService).registerCommand(MoveSelectionEnterAndTabCommand);
  const { settled } = followCalculation(runtime);
  const seen = () => [
    shownVisuals(state, "sheet-2")[0]?.chart?.series[0]?.valuesRef,
    workbook.getSheetByName("Orders")?.getRange("B2").getFormula(),
    sheet.getRange("A5:A7").getValues().flat(),
  ];
  sheet.getRange(note).setValue("x");
  const before = seen();
  const tab = { direction: Direction.RIGHT, keycode: KeyCode.TAB };
  const begin = () => {
    sheet.getRange(`C${tablesOf(state)[0]?.area.endRow}`).activate();
    return runtime.api.executeCommand(MoveSelectionEnterAndTabCommand.id, tab);
  };
  await begin();
  const after = ["Goods!$B$2:$B$5", "=COUNTA(Goods!A1:A5)", [null, "Total", null]];
  expect(seen()).toEqual(after);
  await workbook.undo();
  await settled();
  expect(seen()).toEqual(before);
  await workbook.redo();
  await settled();
  expect(seen()).toEqual(after);
  // A record that was left empty doesn't prevent the next one from being added.
  await begin();
  sheet.getRange("A6:B6").setValues([["cup", 40]]);
  await settled();
  expect(seen()).toEqual(["Goods!$B$2:$B$6", "=COUNTA(Goods!A1:A6)", [null, "cup", "Total"]]);
  expect((await save(true)).file.visuals[0]?.chart?.series[0]?.valuesRef).toBe("Goods!$B$2:$B$6");
  runtime.univer.dispose();
});

test("references include rows inserted above the totals one by one, as they are filled", async () => {
  const { bytes } = await savedAndReopened(book(1), { visualAdditions: [chart] });
  const { runtime, workbook, sheet, state } = await openLoaded(bytes, installFormulaEngine);
  fillCalculatedColumns(runtime, { current: state });
  growTables(runtime, { current: state });
  growCharts(runtime, { gridRef: { current: runtime }, lazyWorkbookRef: { current: state } });
  const charted = () => shownVisuals(state, "sheet-2")[0]?.chart?.series[0]?.valuesRef;
  sheet.insertRowsBefore(4, 3);
  const ends: (string | undefined)[] = [];
  for (const [at, value] of [
    ["A5", "cup"],
    ["B5", 40],
    ["A6", "mug"],
    ["B2", 11],
  ] as const) {
    sheet.getRange(at).setValue(value);
    ends.push(charted());
  }
  expect(ends).toEqual([5, 5, 6, 6].map((row) => `Goods!$B$2:$B$${row}`));
  await workbook.undo();
  await workbook.undo();
  expect(charted()).toBe("Goods!$B$2:$B$5");
  runtime.univer.dispose();
});

import { ICommandService, type IUnitRange } from "@univerjs/core";
import { FormulaDataModel, type IFormulaData, SetFormulaCalculationStartMutation } from "@univerjs/engine-formula";
import { expect, test } from "vitest";
import { readFormulaReferences } from "../../../../xlsx-runtime/formulas/index.ts";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openInGrid } from "../../saving/testing/file-in-grid.ts";
import { affectedRows } from "./affected-formulas.ts";
import { formulasToCompute } from "./formula-cells.ts";
import { formulaRuns } from "./formula-runs.ts";
import { installFormulaEngine } from "./install.ts";
import { orderRuns } from "./run-order.ts";
import { followingArea, shiftedArea } from "./shifted-lines.ts";

const ROWS = 2000;

/** The formulas of a row: twice its number, the running total, its sum with a fixed cell, and a sum of earlier rows. */
const formulasOf = (row: number) => [
  `A${row}*2`,
  `SUM($A$1:A${row})`,
  `A${row}+$H$1`,
  row > 2 ? `B${row - 2}+C${row - 1}` : "0",
];
const cell = (address: string, formula: string) => `<c r="${address}"><f>${formula}</f></c>`;
const rowXml = (_: unknown, at: number) => {
  const row = at + 1;
  const formulas = formulasOf(row).map((formula, column) => cell(`${"BCDE"[column]}${row}`, formula));
  const fixed = at === 0 ? '<c r="H1"><v>5</v></c>' : "";
  return `<row r="${row}"><c r="A${row}"><v>${row}</v></c>${formulas.join("")}${fixed}</row>`;
};

test("results are correct, whatever changes during a calculation", async () => {
  const bytes = smallWorkbook([{ rows: Array.from({ length: ROWS }, rowXml).join("") }]);
  const { runtime, sheet } = await openInGrid(bytes, undefined, installFormulaEngine);
  runtime.api.getFormula().executeCalculation();
  const numbers = () => sheet.getRange(0, 0, sheet.getMaxRows(), 8).getValues();
  function expected() {
    const inputs = numbers().map(([a]) => Number(a ?? 0));
    const fixed = Number(numbers()[0]?.[7] ?? 0);
    let sum = 0;
    return inputs.slice(0, ROWS).map((input) => {
      sum += input;
      return [input * 2, sum, input + fixed];
    });
  }
  const results = () =>
    numbers()
      .slice(0, ROWS)
      .map((row) => row.slice(1, 4).map(Number));
  await expect.poll(results).toEqual(expected());
  sheet.getRange("H1").setValue(100);
  // After this pause, the first calculation has just begun.
  await new Promise((resolve) => setTimeout(resolve, 110));
  sheet.getRange("A3").setValue(-50);
  await expect.poll(results).toEqual(expected());
  sheet.getRange("A1:A2").setValues([[7], [8]]);
  await new Promise((resolve) => setTimeout(resolve, 110));
  sheet.deleteRows(9, 5);
  const shorter = () => results().slice(0, ROWS - 5);
  await expect.poll(shorter).toEqual(expected().slice(0, ROWS - 5));
  runtime.univer.dispose();
});

test("a cell that moves right after its change is computed in its new place", async () => {
  const rows = Array.from(
    { length: ROWS },
    (_, at) => `<row r="${at + 1}">${cell(`B${at + 1}`, `A${at + 1}*2`)}</row>`,
  );
  const { runtime, sheet } = await openInGrid(
    smallWorkbook([{ rows: rows.join("") }]),
    undefined,
    installFormulaEngine,
  );
  runtime.api.getFormula().executeCalculation();
  await expect.poll(() => sheet.getRange("B1500").getValue()).toBe(0);
  // After an insertion, all formulas are read again, which takes several turns.
  sheet.insertRows(0, 1);
  sheet.getRange("A1500").setValue(21);
  const commands = runtime.univer.__getInjector().get(ICommandService);
  const told = commands.onCommandExecuted(({ id }) => {
    if (id !== SetFormulaCalculationStartMutation.id) return;
    told.dispose();
    sheet.deleteRows(9, 5);
  });
  await expect.poll(() => sheet.getRange("A1495:B1495").getValues()).toEqual([[21, 42]]);
  runtime.univer.dispose();
});

test("the engine gets the current formulas, in the same object as long as none has changed", async () => {
  const rows = `<row r="1"><c r="A1"><v>1</v></c><c r="B1"><f t="shared" si="0" ref="B1:B3">A1*2</f><v>2</v></c></row>
    <row r="2"><c r="A2"><v>2</v></c><c r="B2"><f t="shared" si="0"/><v>4</v></c></row>
    <row r="3"><c r="A3"><v>3</v></c><c r="B3"><f t="shared" si="0"/><v>6</v></c></row>`;
  const { runtime, sheet } = await openInGrid(smallWorkbook([{ rows }]), undefined, installFormulaEngine);
  const model = runtime.univer.__getInjector().get(FormulaDataModel);
  const given = () => Object.values(formulasToCompute(runtime)).flatMap((sheets) => Object.values(sheets ?? {}));
  let [before] = given();
  const changes: readonly (readonly [what: string, act: () => unknown, isNew: boolean])[] = [
    ["a number", () => sheet.getRange("A2").setValue(7), false],
    ["a formula", () => sheet.getRange("C1").setValue({ f: "=A1+1" }), true],
    ["its text", () => sheet.getRange("C1").setValue({ f: "=A1+2" }), true],
    [
      "formulas that share one",
      () => sheet.getRange("D1:D2").setValues([[{ f: "=A1", si: "x" }], [{ si: "x" }]]),
      true,
    ],
    ["what they share", () => sheet.getRange("D1").setValue({ f: "=A3", si: "x" }), true],
    ["a row", () => sheet.insertRowsBefore(0, 1), true],
    ["none", () => sheet.getRange("C2").clearContent(), true],
  ];
  for (const [what, act, isNew] of changes) {
    act();
    expect(formulasToCompute(runtime), what).toEqual(model.getFormulaData());
    const [now] = given();
    expect(now !== before, what).toBe(isNew);
    before = now;
  }
  runtime.univer.dispose();
});

const column = (texts: readonly string[], at: number): IFormulaData => ({
  book: { s: Object.fromEntries(texts.map((f, row) => [row, { [at]: { f } }])) },
});
const filled = (formula: (row: number) => string) => Array.from({ length: 100 }, (_, at) => formula(at + 1));

test.each([
  ["its own row", filled((row) => `=E${row}*F${row}`), [4, 10, 10], [[10, 10]]],
  ["a fixed cell", filled((row) => `=E${row}*$H$1`), [7, 0, 0], [[0, 99]]],
  ["all rows down to its own", filled((row) => `=SUM(E$1:E${row})`), [4, 40, 41], [[40, 99]]],
  ["the rows from its own on", filled((row) => `=SUM(E${row}:E$100)`), [4, 40, 41], [[0, 41]]],
  ["the result above it", filled((row) => `=E${row}+${row > 1 ? `G${row - 1}` : "0"}`), [4, 50, 50], [[49, 98]]],
  ["a cell that INDIRECT names", filled((row) => `=INDIRECT("E"&${row})`), [0, 0, 0], "all"],
  ["a range with the sheet's name at both ends", filled((row) => `=SUM(s!E${row}:s!F${row})`), [0, 0, 0], "all"],
  ["another column", filled((row) => `=E${row}`), [5, 1, 1], []],
] as const)("a changed cell updates formulas that read %s", (_, texts, [at, startRow, endRow], expected) => {
  const runs = formulaRuns(column(texts, 6));
  const range = { startRow, endRow, startColumn: at, endColumn: at };
  const dirty: IUnitRange[] = [{ unitId: "book", sheetId: "s", range }];
  const affected = affectedRows(runs, dirty, () => undefined);
  if (expected === "all") expect(affected?.size).toBe(runs.length);
  else expect([...(affected?.values() ?? [])].map(({ from, to }) => [from, to])).toEqual(expected);
});

const sorted = (startColumn: number, endColumn: number): IUnitRange[] => {
  const changed = { unitId: "book", sheetId: "s", range: { startRow: 0, endRow: 99, startColumn, endColumn } };
  return [{ ...changed, isSorted: true } as IUnitRange];
};

test.each([
  ["its own row", filled((row) => `=E${row}*F${row}`), sorted(4, 6), 0],
  ["a cell that stays", filled((row) => `=E${row}*$H$1`), sorted(4, 6), 0],
  [
    "a cell that stays, when another has changed too",
    filled((row) => `=E${row}*$H$1`),
    [...sorted(4, 6), ...sorted(5, 6)],
    1,
  ],
  ["a cell among the sorted ones", filled((row) => `=E${row}*$F$1`), sorted(4, 6), 1],
  ["a column that stays", filled((row) => `=E${row}*H${row}`), sorted(4, 6), 1],
  ["the row above", filled((row) => `=E${row + 1}`), sorted(4, 6), 1],
  ["nothing but its place", filled(() => "=ROW()"), sorted(4, 6), 1],
  ["a cell, from a single row", ["=E1*$F$1"], sorted(4, 6), 1],
  ["another sheet", ["=other!E7", "=other!E3"], sorted(4, 6), 0],
  ["a sorted cell by its sheet's name", ["=s!E1"], sorted(4, 6), 1],
] as const)(
  "after sorting, results of formulas that read %s are only calculated again if they can change",
  (_, texts, dirty, computed) => {
    expect(affectedRows(formulaRuns(column(texts, 6)), dirty, (_unit, name) => name)?.size).toBe(computed);
  },
);

const cellAt = (row: number): IUnitRange[] => [
  { unitId: "book", sheetId: "s", range: { startRow: row, endRow: row, startColumn: 4, endColumn: 4 } },
];

const lines = (sheetId: string, start: number, delta: number): IUnitRange[] => {
  const range = { startRow: start, endRow: 1_048_575, startColumn: 0, endColumn: 16_383 };
  const moved = shiftedArea({ unitId: "book", sheetId, range }, { axis: "row", start, delta });
  return [moved, followingArea({ ...moved, range: { ...range, startColumn: 6, endColumn: 6 } })];
};

test.each([
  ["its own row", filled((row) => `=E${row}*F${row}`), lines("s", 50, 1), [[50, 50]]],
  ["a row next to removed ones", filled((row) => `=E${row}`), lines("s", 50, -3), [[49, 50]]],
  ["an area that has grown", filled(() => "=SUM(E$1:E$90)"), lines("s", 50, 2), [[0, 99]]],
  ["a deleted cell", filled((row) => `=E${row}+#REF!`), lines("s", 50, -1), [[0, 99]]],
  ["its own place", filled((row) => `=ROW(E${row})`), lines("s", 50, 1), [[0, 99]]],
  ["its own row of an area elsewhere", filled(() => "=other!$E$20:$E$30*2"), lines("other", 0, 1), [[18, 30]]],
  ["a cell that has changed too", filled((row) => `=E${row}`), [...cellAt(10), ...lines("s", 5, 2)], [[5, 12]]],
] as const)("inserted and deleted rows update formulas that read %s", (_, texts, dirty, expected) => {
  const affected = affectedRows(formulaRuns(column(texts, 6)), dirty, (_unit, name) => name);
  expect([...(affected?.values() ?? [])].map(({ from, to }) => [from, to])).toEqual(expected);
});

test("formulas are calculated after the formulas that they read", () => {
  const columns: Readonly<Record<string, (row: number) => string>> = {
    A: (row) => `=B${row}*$F$50`,
    B: (row) => `=C${row}+B${row + 1}`,
    C: (row) => `=H${row}+${row > 1 ? `C${row - 1}` : 0}`,
    D: (row) => `=E${row}`,
    E: (row) => `=D${row}`,
    F: (row) => `=SUM(A$200:A${row + 200})`,
    G: (row) => `=D${row}+1`,
  };
  const data: IFormulaData = { book: { s: {} } };
  for (let row = 1; row <= 100; row++) {
    const line = Object.values(columns).map((text, at) => [at, { f: text(row) }]);
    Object.assign(data.book?.s ?? {}, { [row - 1]: Object.fromEntries(line) });
  }
  const all = new Map(formulaRuns(data).map((run) => [run, { from: 0, to: run.texts.length - 1 }]));
  const { inOrder, others } = orderRuns(all, () => undefined);
  const done = new Set<string>();
  for (const { run, from, to, isUpwards } of inOrder) {
    const rows = Array.from({ length: to - from + 1 }, (_, at) => (isUpwards ? to - at : from + at));
    for (const at of rows) {
      const own = `${run.column} ${run.startRow + at}`;
      for (const { area } of readFormulaReferences(run.texts[at] ?? "")) {
        const read = `${area.startColumn} ${area.startRow}`;
        if (area.startRow < 100 && area.startColumn < 7) expect(done, `${own} reads ${read}`).toContain(read);
      }
      done.add(own);
    }
  }
  expect(done.size).toBe(400);
  expect(new Set([...others.keys()].map((run) => run.column))).toEqual(new Set([3, 4, 6]));
});

import { expect, test } from "vitest";
import { openWorkbookBytes } from "../../../../xlsx-runtime/file/index.ts";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { createLazyWorkbook } from "../../view/lazy-workbook.ts";
import { createGrid, gridDataOf } from "../testing/file-in-grid.ts";
import { installFormulaEngine } from "./install.ts";

async function grid(after = "") {
  const opened = await openWorkbookBytes(smallWorkbook([{ rows: "" }], { after }), "book.xlsx");
  const lazy = createLazyWorkbook(opened.file, true);
  lazy.flags.preloadComplete = true;
  const runtime = createGrid();
  const dispose = installFormulaEngine(runtime, { current: lazy });
  const { data } = gridDataOf(opened);
  for (const one of Object.values(data.sheets)) Object.assign(one, { rowCount: 40, columnCount: 26 });
  await new Promise((resolve) => setTimeout(resolve, 20));
  const sheet = runtime.api.createWorkbook(data).getActiveSheet();
  return {
    sheet,
    shownIn: (address: string) => sheet.getRange(address).getValue(),
    end: () => {
      dispose();
      runtime.univer.dispose();
    },
  };
}

const CIRCLE = "#CYCLE!";

test("only circular formulas have an error, after any number of changes", async () => {
  const { sheet, shownIn, end } = await grid();
  const expected: Record<string, [formula: string, value: unknown]> = {
    A4: ["=SUM(A1:A4)", CIRCLE],
    B4: ["=A4+1", CIRCLE],
    C1: ["=D1+A1", CIRCLE],
    D1: ["=E1", CIRCLE],
    E1: ["=C1+1", CIRCLE],
    C2: ["=SUM(OFFSET(C2,0,-2,1,3))", CIRCLE],
    F1: ["=ROW(F1)+A1*0", 1],
    F2: ["=COLUMNS($A2:F2)+A1*0", 6],
    K4: ["=SUM(K1:INDEX(K:K,ROW()-1))", 7],
    L4: ["=SUM(K:K)", 14],
    G1: ["=IF(A2=20,100,H1*2)", 100],
    H1: ["=IF(A2=20,G1/2,7)", 50],
    I2: ["=I1+A1", 0],
  };
  for (let row = 2; row <= 30; row++) expected[`J${row}`] = [`=N(INDEX(J:J,ROW()-1))+$A$2`, (row - 1) * 20];
  sheet.getRange("A1:A3").setValues([[10], [20], [30]]);
  sheet.getRange("K1").setValue(7);
  for (const [address, [f]] of Object.entries(expected)) sheet.getRange(address).setValue({ f });
  for (const first of [11, 12, 13]) {
    sheet.getRange("A1").setValue(first);
    await expect.poll(() => shownIn("I2")).toBe(first);
    const found = Object.fromEntries(Object.keys(expected).map((address) => [address, shownIn(address)]));
    const values = Object.fromEntries(Object.entries(expected).map(([address, [, value]]) => [address, value]));
    expect(found).toEqual({ ...values, I2: first });
  }
  sheet.getRange("A4").setValue({ f: "=SUM(A1:A3)" });
  await expect.poll(() => shownIn("B4")).toBe(64);
  end();
});

test("with iterative calculation, circular formulas are computed as often as the workbook says", async () => {
  const { sheet, shownIn, end } = await grid('<calcPr iterate="1" iterateCount="3"/>');
  sheet.getRange("A1").setValue(1);
  sheet.getRange("A2").setValue({ f: "=A1+A2" });
  await expect.poll(() => shownIn("A2")).toBe(3);
  sheet.getRange("A1").setValue(5);
  await expect.poll(() => shownIn("A2")).toBe(18);
  end();
});

test("circular formulas for interest have their final results immediately, for each year", async () => {
  const { sheet, shownIn, end } = await grid('<calcPr iterate="1"/>');
  const years = ["B", "C", "D", "E", "F"];
  sheet.getRange("A1:A3").setValues([[0.1], [0], [1000]]);
  for (const [at, year] of years.entries()) {
    const before = years[at - 1] ?? "A";
    sheet.getRange(`${year}2`).setValue({ f: `=AVERAGE(${before}3,${year}3)*$A$1` });
    sheet.getRange(`${year}3`).setValue({ f: `=${before}3+${year}2` });
  }
  sheet.getRange("G3").setValue({ f: "=F3*1" });
  const debt = () => Number(Number(shownIn("G3")).toFixed(2));
  for (const rate of [0.1, 0.08]) {
    sheet.getRange("A1").setValue(rate);
    const growth = (1 + rate / 2) / (1 - rate / 2);
    await expect.poll(debt).toBe(Number((1000 * growth ** years.length).toFixed(2)));
  }
  end();
});

/**
 * Changes cells one by one. Whatever a formula reads, its result must then be that of a calculation of the whole
 * workbook.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { ConditionalFormattingService } from "@univerjs/sheets-conditional-formatting";
import { afterEach, describe, expect, test, vi } from "vitest";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { type ComputedBook, openComputed } from "../../saving/testing/edit-and-compare.ts";
import { isSame, resultsOf } from "../../saving/testing/shown-results.ts";

afterEach(() => vi.unstubAllGlobals());

interface Input {
  readonly sheetId: string;
  readonly row: number;
  readonly column: number;
  readonly value: string | number;
}

/** Functions whose results differ each time. */
const VOLATILE = /\b(RAND\w*|NOW)\(/i;

/**
 * Changes the inputs one by one. Returns the cells whose results differ from those of a calculation of the whole
 * workbook.
 */
async function outdatedAfter({ runtime, workbook, calculation }: ComputedBook, inputs: readonly Input[]) {
  const outdated: string[] = [];
  for (const { sheetId, row, column, value } of inputs) {
    workbook.getSheetBySheetId(sheetId)?.getRange(row, column).setValue(value);
    await calculation.settled();
    const followed = resultsOf(workbook);
    runtime.api.getFormula().executeCalculation();
    await calculation.settled();
    for (const [cell, { formula, value: whole }] of resultsOf(workbook)) {
      const shown = followed.get(cell)?.value;
      if (!isSame(shown, whole) && !VOLATILE.test(formula))
        outdated.push(`${cell} ${formula} is ${shown}, not ${whole}, after ${value} in R${row + 1}C${column + 1}`);
    }
  }
  return outdated;
}

/**
 * Formulas whose references depend on `k`, which is 2. `v` is a column with the values 10, 20 and so on, like column A.
 */
const FORMS: Readonly<Record<string, number>> = {
  "SUM(v1:INDEX(v1:v6,k))": 30,
  "SUM(INDEX(v1:v6,k):v6)": 200,
  "SUM(INDEX(v:v,k):INDEX(v:v,k+1))": 50,
  "SUM(v1:INDEX(v1:v6,MATCH(k*10,A1:A6,0)))": 30,
  "SUM(v1:INDEX(v1:v6,INDEX(k:k,1)))": 30,
  "SUM(v1:INDEX(v1:v6,k,0))": 30,
  "SUM(v1:v2:INDEX(v1:v6,k))": 30,
  "SUM(v1:CHOOSE(k,v2,v4,v5,v6))": 100,
  "SUM(IF(k>2,v3,v6):v1)": 210,
  "SUM(v1:IFS(k>2,v3,TRUE,v6))": 210,
  "SUM(v1:SWITCH(k,1,v3,2,v4,v6))": 100,
  "SUM(XLOOKUP(k*10,A1:A6,v1:v6):XLOOKUP(k*10+10,A1:A6,v1:v6))": 50,
  "SUM(v1:OFFSET(v1,k,0))": 60,
  "SUM(v1:OFFSET(INDEX(v1:v6,k),1,0))": 60,
  "SUM(OFFSET(v1:INDEX(v1:v6,k),1,0))": 50,
  "SUM(OFFSET(v1,0,0,k,1))": 30,
  'SUM(v1:INDIRECT("v"&k))': 30,
  'SUM(INDIRECT("v1:"&"v"&k))': 30,
  "SUM(IF(k>2,v1:v3,v4:v6))": 150,
  "SUM(CHOOSE(k,v1:v2,v2:v3,v3:v4,v4:v5))": 50,
  "SUM((v1:INDEX(v1:v6,k),v6))": 90,
  "SUM(v1:v6 v1:INDEX(v1:v6,k))": 30,
  'SUMIF(v1:INDEX(v1:v6,k),">10")': 20,
  'SUMIF(A1:A3,">10",INDEX(v1:v6,k))': 70,
  "ROWS(v1:INDEX(v1:v6,k))": 2,
  "SUM(到v)": 30,
};

/** Replaces `v` by a column, and `k` by a cell. */
const formOf = (form: string, [values = "", k = ""]: readonly string[]) =>
  form.replace(/(?<![A-Z])v(?=\$?\d|[:,"]|\)$)/g, values).replace(/\bk\b/g, k);

const PLACES = [
  ["A", "$B$1"],
  ["C", "$D$1"],
];

test("formulas are calculated again after a change of any of their cells, also in functions such as INDEX", async () => {
  const names = PLACES.map(
    ([v, k]) => `<definedName name="到${v}">Data!$${v}$1:INDEX(Data!$${v}$1:$${v}$6,Data!${k})</definedName>`,
  );
  const after = `<definedNames>${names.join("")}</definedNames>`;
  const book = await openComputed(smallWorkbook([{ name: "Data", rows: "" }], { after }));
  const { sheet, runtime, calculation } = book;
  const forms = Object.keys(FORMS);
  sheet.getRange("A1:A6").setValues([10, 20, 30, 40, 50, 60].map((value) => [value]));
  sheet.getRange("B1:D1").setValues([[3, "=A1+($B$1-2)*100", "=B1"]]);
  sheet.getRange("C2:C6").setValues([2, 3, 4, 5, 6].map((row) => [`=A${row}+($B$1-2)*100`]));
  sheet
    .getRange(0, 5, forms.length, 2)
    .setValues(forms.map((form) => PLACES.map((place) => `=${formOf(form, place)}`)));
  const sheetId = sheet.getSheetId();
  const chosen = [1, 4, 3].map((value) => ({ sheetId, row: 0, column: 1, value }));
  const values = [0, 1, 2, 3, 4, 5].map((row) => ({ sheetId, row, column: 0, value: 10 * row + 11 }));
  const back = values.map((input) => ({ ...input, value: input.value - 1 }));
  expect(await outdatedAfter(book, [...chosen, ...values, ...back])).toEqual([]);
  sheet.getRange("B1").setValue(2);
  await calculation.settled();
  const results = sheet.getRange(0, 5, forms.length, 2).getValues();
  expect(Object.fromEntries(forms.map((form, at) => [form, results[at]]))).toEqual(
    Object.fromEntries(Object.entries(FORMS).map(([form, result]) => [form, [result, result]])),
  );
  runtime.univer.dispose();
});

test("conditional formats are updated when the computed end of a range in their formula changes", async () => {
  const { sheet, workbook, runtime, calculation } = await openComputed(smallWorkbook([{ rows: "" }]));
  sheet.getRange("A1:E3").setValues([
    [1, 1, 1, "", 1],
    [1, 5, 1, "", ""],
    [1, 1, 5, "", ""],
  ]);
  const rule = sheet.newConditionalFormattingRule().whenFormulaSatisfied("=SUM($A1:INDEX($A1:$C1,$E$1))>5");
  sheet.addConditionalFormattingRule(
    rule
      .setBackground("#FF0000")
      .setRanges([sheet.getRange("A1:A3").getRange()])
      .build(),
  );
  const formats = runtime.univer.__getInjector().get(ConditionalFormattingService);
  const filled = () =>
    [0, 1, 2].filter(
      (row) => "bg" in (formats.composeStyle(workbook.getId(), sheet.getSheetId(), row, 0)?.style ?? {}),
    );
  for (const [end, rows] of [
    [2, [1]],
    [3, [1, 2]],
    [1, []],
  ] as const) {
    sheet.getRange("E1").setValue(end);
    await calculation.settled();
    await expect.poll(filled).toEqual(rows);
  }
  runtime.univer.dispose();
});

const FOLDER = process.env.QUORVEL_WORKBOOK_CORPUS;
const BOOKS = FOLDER ? readdirSync(FOLDER).filter((name) => name.endsWith(".xlsx")) : [];
/** The number of cells that are changed in each real workbook. */
const CHANGES = 10;

/** Cells all over the workbook, each with the value of another one in its column. */
function inputsOf({ workbook }: ComputedBook): Input[] {
  const all = workbook.getSheets().flatMap((sheet) => {
    const cells: Input[] = [];
    const sheetId = sheet.getSheetId();
    sheet
      .getSheet()
      .getCellMatrix()
      .forValue((row, column, cell) => {
        const value = cell?.f || cell?.si ? undefined : cell?.v;
        if (typeof value === "number" || typeof value === "string") cells.push({ sheetId, row, column, value });
      });
    return cells;
  });
  return Array.from({ length: Math.min(CHANGES, all.length) }, (_, at) => all[Math.floor((at * all.length) / CHANGES)])
    .filter((input) => input !== undefined)
    .map((input) => {
      const { sheetId, column, value } = input;
      const other = all.find((one) => one.sheetId === sheetId && one.column === column && one.value !== value);
      return { ...input, value: other?.value ?? 1 };
    });
}

describe.skipIf(BOOKS.length === 0)("real workbooks", () => {
  test.each(BOOKS)("%s", async (name) => {
    const book = await openComputed(new Uint8Array(readFileSync(join(FOLDER ?? "", name))));
    expect(await outdatedAfter(book, inputsOf(book))).toEqual([]);
    book.runtime.univer.dispose();
  });
});

import { expect, test } from "vitest";
import { cellAddress } from "../../../shared/workbook/index.ts";
import { openWorkbookBytes } from "../../file/index.ts";
import { linkedWorkbook } from "../../testing/linked-workbook.ts";
import { area } from "../../testing/saves.ts";
import { smallWorkbook } from "../../testing/small-workbook.ts";
import { recalculate, renew } from "./recalculate.ts";

const CALCULATED = '<calcPr calcId="191029"/>';

/** The stored results are outdated. A formula that isn't recalculated keeps 0. */
function formula(address: string, text: string): string {
  return `<c r="${address}"><f>${text}</f><v>0</v></c>`;
}

async function book() {
  const numbers = [1, 2, 3, 4].map(
    (n) => `<row r="${n}"><c r="A${n}"><v>${n}</v></c>${formula(`B${n}`, `A${n}*10`)}</row>`,
  );
  const other = `<row r="1">${formula("A1", "SUM(Data!B:B)")}${formula("B1", "Rate*A1")}${formula("C1", "C1+A1")}${formula("F1", "SUM(D1:F1)")}${formula("G1", "SUM(D1:F1)")}</row>`;
  const bytes = smallWorkbook(
    [
      { name: "Data", rows: numbers.join("") },
      { name: "Sums", rows: other },
    ],
    {
      after: `<definedNames><definedName name="Rate">Data!$A$2</definedName></definedNames>${CALCULATED}`,
    },
  );
  return openWorkbookBytes(bytes, "a.xlsx");
}

async function shown(edits: Record<string, string>, ...reads: string[]) {
  const place = (text: string) => {
    const [sheet = "", address = ""] = text.split("!");
    const range = area(address);
    return { sheetId: sheet === "Sums" ? "sheet-2" : "sheet-1", range };
  };
  const { cells } = await recalculate(await book(), {
    edits: Object.entries(edits).map(([address, input]) => {
      const { sheetId, range } = place(address);
      return { sheetId, row: range.startRow, column: range.startColumn, input };
    }),
    reads: reads.map(place),
  });
  return Object.fromEntries(
    cells.map(({ sheetId, row, column, formatted }) => [
      `${sheetId === "sheet-2" ? "Sums" : "Data"}!${cellAddress(row, column)}`,
      formatted,
    ]),
  );
}

test("only formulas that depend on a change are calculated, also on other sheets", async () => {
  expect(await shown({ "Data!A3": "30" }, "Data!A1:B4", "Sums!A1:B1")).toEqual({
    "Data!A1": "1",
    "Data!A2": "2",
    "Data!A3": "30",
    "Data!A4": "4",
    "Data!B1": "0",
    "Data!B2": "0",
    "Data!B3": "300",
    "Data!B4": "0",
    "Sums!A1": "300",
    "Sums!B1": "600",
  });
});

test.each([
  ["a new formula", { "Data!C1": '=SUM(A1:A4)&"!"', "Data!A1": "5" }, "Data!C1", "14!"],
  ["a formula in the place of another", { "Data!B1": "=A1+1" }, "Data!B1", "2"],
  ["a number in the place of a formula", { "Data!B1": "7" }, "Sums!A1", "7"],
  ["a percentage", { "Data!A1": "50%" }, "Data!B1", "5"],
  ["a text that looks like a number", { "Data!A1": "'12" }, "Data!A1", "12"],
  ["an emptied cell", { "Data!A2": "" }, "Sums!B1", "0"],
  ["an error", { "Data!C1": "=1/0" }, "Data!C1", "#DIV/0!"],
  ["a function that throws", { "Data!C1": '=CELL("width")', "Data!A1": "5" }, "Data!B1", "50"],
  ["cells beyond the last used ones", { "Data!C1": "=SUM(A1:A2000)+Z2000" }, "Data!C1", "10"],
  ["a range up to a chosen cell", { "Data!A3": "30", "Data!C1": "=SUM(B1:CHOOSE(2,B2,B4))" }, "Data!C1", "300"],
  ["a formula that reads its own result", { "Sums!A1": "1" }, "Sums!C1", "#CYCLE!"],
  ["a total of one that includes itself", { "Sums!D1": "1" }, "Sums!G1", "#CYCLE!"],
  ["a total that includes itself", { "Data!A5": "=SUM(A1:A5)" }, "Data!A5", "#CYCLE!"],
  ["formulas that read each other", { "Data!A5": "=B5+1", "Data!B5": "=C5", "Data!C5": "=A5" }, "Data!B5", "#CYCLE!"],
  [
    "formulas that only name each other",
    { "Data!A5": "=IF(A1>0,7,C5)", "Data!B5": "=A5+1", "Data!C5": "=B5+1" },
    "Data!C5",
    "9",
  ],
  ["a formula that only names its own cell", { "Data!A5": "=ROW(A5)" }, "Data!A5", "5"],
])("%s", async (_, edits, read, value) => {
  expect(await shown(edits, read)).toEqual({ [read]: value });
});

test("references to other workbooks use the values that the file has stored", async () => {
  const rows = `<row r="1"><c r="A1"><v>3</v></c>${formula("B1", "[1]数据!A1*A1")}${formula("C1", "[1]Lost!A1*A1")}</row>`;
  const opened = await openWorkbookBytes(smallWorkbook([{ rows }], linkedWorkbook), "a.xlsx");
  const { cells } = await recalculate(opened, {
    edits: [{ sheetId: "sheet-1", row: 0, column: 0, input: "10" }],
    reads: [{ sheetId: "sheet-1", range: area("B1:C1") }],
  });
  expect(cells.map(({ formatted }) => formatted)).toEqual(["1200", "#REF!"]);
});

/** Reads C1:D2 after A1 and A2 were changed from 1 and 2 to 10 and 20. */
async function arraysAfterEdits(array: string, below = "") {
  const rows = `<row r="1"><c r="A1"><v>1</v></c><c r="B1"><v>5</v></c><c r="C1">${array}<v>0</v></c>${formula("D1", "C2+1")}</row>
    <row r="2"><c r="A2"><v>2</v></c><c r="C2">${below}<v>0</v></c></row>`;
  const { cells, hasOldResults } = await recalculate(
    await openWorkbookBytes(smallWorkbook([{ rows }], { after: CALCULATED }), "a.xlsx"),
    {
      edits: [10, 20].map((value, row) => ({ sheetId: "sheet-1", row, column: 0, input: String(value) })),
      reads: [{ sheetId: "sheet-1", range: area("C1:D2") }],
    },
  );
  return { shown: cells.map(({ formatted }) => formatted).join(" "), hasOldResults };
}

test.each([
  ["fills several cells", '<f t="array" ref="C1:C2">A1:A2*2</f>', "20 41 40"],
  ["has fewer results than cells", '<f t="array" ref="C1:C2">SUM(A1:A2)</f>', "30 31 30"],
  ["adds up an array", '<f t="array" ref="C1">SUM(A1:A2*A1:A2)</f>', "500 0 0"],
  ["reads nothing that has changed", '<f t="array" ref="C1:C2">B1:B2*2</f>', "0 0 0"],
])("a formula that %s", async (_, array, shown) => {
  expect(await arraysAfterEdits(array)).toEqual({ shown });
});

test.each([
  ["refers to cells only indirectly", '<f>LET(x,"A1",INDIRECT(x))</f>', ""],
  ["computes a what-if table", "", '<f t="dataTable" ref="C2:C3" dt2D="0" dtr="0" r1="A1"/>'],
])("outdated results are reported for a formula that %s", async (_, ...old) => {
  expect((await arraysAfterEdits(...old)).hasOldResults).toBe(true);
});

test("formulas that read a cell whose result can't be calculated have no result either", async () => {
  const formulas = ['LET(x,"E1",INDIRECT(x))', "A1+5", "SUM(A1:B1)", "2*5", "7"];
  const cells = formulas.map((text, column) => `<c r="${cellAddress(0, column)}"><f>${text}</f></c>`);
  const opened = await openWorkbookBytes(smallWorkbook([{ rows: `<row r="1">${cells.join("")}</row>` }]), "a.xlsx");
  const renewed = await renew(opened, [{ sheetId: "sheet-1", range: area("A1:E1") }]);
  expect(renewed.cells.map(({ column, formatted }) => [column, formatted])).toEqual([
    [3, "10"],
    [4, "7"],
  ]);
});

test("formulas can't create texts without limit, and empty cells of whole sheets aren't read", async () => {
  const doubled = Array.from(
    { length: 38 },
    (_, at) => `<row r="${at + 2}">${formula(`A${at + 2}`, `A${at + 1}&amp;A${at + 1}`)}</row>`,
  );
  const rows = `<row r="1"><c r="A1"><v>7</v></c></row>${doubled.join("")}`;
  const opened = await openWorkbookBytes(smallWorkbook([{ rows }]), "a.xlsx");
  const { cells } = await recalculate(opened, {
    edits: [
      { sheetId: "sheet-1", row: 0, column: 0, input: "7" },
      { sheetId: "sheet-1", row: 0, column: 2, input: "=SUM(D1:XFD1048576,7)" },
    ],
    reads: ["A15", "A16", "A39", "C1"].map((address) => ({ sheetId: "sheet-1", range: area(address) })),
  });
  expect(cells.map(({ formatted }) => formatted)).toEqual(["7".repeat(2 ** 14), "#VALUE!", "#VALUE!", "7"]);
});

test.each<[string, (row: number) => string, string]>([
  ["its own row", (row) => `A${row}*2`, "2 4 6 8"],
  ["fixed cells", (row) => `A${row}*10/SUM(A$1:A$4)`, "1 2 3 4"],
  ["a growing range", (row) => `SUM(A$1:A${row})`, "1 3 6 10"],
  ["a range whose ends pass each other", (row) => `SUM(A$3:A${row})`, "6 5 3 7"],
  ["the cells that a function finds", (row) => `SUM(OFFSET(A${row},0,0,ROW()))`, "1 5 7 4"],
])("formulas that were filled down a column refer to %s", async (_, text, results) => {
  const rows = [1, 2, 3, 4].map(
    (row) => `<row r="${row}"><c r="A${row}"><v>${row}</v></c><c r="B${row}"><f>${text(row)}</f></c></row>`,
  );
  const opened = await openWorkbookBytes(smallWorkbook([{ rows: rows.join("") }]), "a.xlsx");
  const { cells } = await renew(opened, [{ sheetId: "sheet-1", range: area("B1:B4") }]);
  expect(cells.map(({ formatted }) => formatted).join(" ")).toBe(results);
});

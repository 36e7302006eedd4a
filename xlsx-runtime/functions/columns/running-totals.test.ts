import { expect, test } from "vitest";
import { openWorkbookBytes } from "../../file/index.ts";
import { recalculate } from "../../sidecar/recalculation/recalculate.ts";
import { smallWorkbook } from "../../testing/small-workbook.ts";

const ROWS = 120;

/** Column A holds 1, 2, 3 and so on; B its running totals, and C those from row 3 on. */
async function totals(edits: Record<number, string>) {
  const rows = Array.from({ length: ROWS }, (_, at) => {
    const row = at + 1;
    const formula = (column: string, text: string) => `<c r="${column}${row}"><f>${text}</f><v>0</v></c>`;
    return `<row r="${row}"><c r="A${row}"><v>${row}</v></c>${formula("B", `SUM($A$1:A${row})`)}${formula("C", `SUM(A$3:A${row},1)`)}</row>`;
  });
  const sheetId = "sheet-1";
  const { cells } = await recalculate(
    await openWorkbookBytes(smallWorkbook([{ name: "Data", rows: rows.join("") }]), "a.xlsx"),
    {
      edits: Object.entries(edits).map(([row, input]) => ({ sheetId, row: Number(row) - 1, column: 0, input })),
      reads: [{ sheetId, range: { startRow: 0, endRow: ROWS - 1, startColumn: 1, endColumn: 2 } }],
    },
  );
  return (row: number) => cells.filter((cell) => cell.row === row - 1).map(({ formatted }) => formatted);
}

test("running totals include all changed values above them", async () => {
  const at = await totals({ 1: "2", 3: "3", 50: "text", 90: "0.5" });
  const upTo = (row: number) => (row * (row + 1)) / 2;
  expect(at(20)).toEqual([`${upTo(20) + 1}`, `${upTo(20) - 2}`]);
  expect(at(60)).toEqual([`${upTo(60) + 1 - 50}`, `${upTo(60) - 2 - 50}`]);
  expect(at(120)).toEqual([`${upTo(120) + 1 - 50 - 89.5}`, `${upTo(120) - 2 - 50 - 89.5}`]);
});

test("all running totals below an error have that error", async () => {
  const at = await totals({ 1: "1", 70: "=1/0" });
  expect([at(69)[0], at(70)[0], at(120)[0]]).toEqual(["2415", "#DIV/0!", "#DIV/0!"]);
});

test("a long running count has the same results as COUNTIF over a short list", async () => {
  const entries = ["ab", "7", "AB", "x*", "1", ""];
  const rows = Array.from({ length: ROWS }, (_, at) => {
    const row = at + 1;
    const entry = entries[at % entries.length] ?? "";
    const type = at % 12 < 6 && Number(entry) > 0 ? "" : ' t="str"';
    const count = `COUNTIF($A$1:A${row},A${row})`;
    return `<row r="${row}"><c r="A${row}"${type}><v>${entry}</v></c><c r="B${row}"><f>${count}</f><v>0</v></c></row>`;
  });
  const sheetId = "sheet-1";
  const { cells } = await recalculate(
    await openWorkbookBytes(smallWorkbook([{ name: "Data", rows: rows.join("") }]), "a.xlsx"),
    {
      edits: [{ sheetId, row: 0, column: 0, input: "ab" }],
      reads: [{ sheetId, range: { startRow: 0, endRow: ROWS - 1, startColumn: 1, endColumn: 1 } }],
    },
  );
  const counts = (from: number) => cells.slice(from, from + 5).map(({ formatted }) => Number(formatted));
  // Of six rows, two contain "ab", and each other text occurs once. The pattern "x*" only matches itself.
  expect(counts(24)).toEqual([9, 5, 10, 5, 5]);
  expect(counts(114)).toEqual([39, 20, 40, 20, 20]);
});

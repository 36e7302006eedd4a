import { expect, test } from "vitest";
import { openWorkbookBytes } from "../../file/index.ts";
import { recalculate } from "../../sidecar/recalculation/recalculate.ts";
import { smallWorkbook } from "../../testing/small-workbook.ts";

/** Labels that are used as criteria. Some of them would become numbers or dates if they were typed into a cell. */
const LABELS = [
  "2026-01",
  "2026/2",
  "2026年3月",
  "Apr-26",
  "May 2026",
  "6-30",
  "7/31",
  "8月",
  "09",
  "1E3",
  "10%",
  "Q4",
];

test("SUMIF finds all kinds of labels, in columns and rows", async () => {
  const row = (number: number, cells: readonly string[]) =>
    `<row r="${number}">${cells.map((cell, at) => `<c r="${String.fromCharCode(65 + at)}${number}"${cell}</c>`).join("")}</row>`;
  const label = (text: string) => ` t="str"><v>${text}</v>`;
  const amount = (at: number) => `><v>${2 ** at}</v>`;
  const list = LABELS.map((text, at) => row(at + 1, [label(text), amount(at)]));
  const rows = [
    ...list,
    row(20, LABELS.map(label)),
    row(
      21,
      LABELS.map((_, at) => amount(at)),
    ),
  ].join("");
  const sheetId = "sheet-1";
  const formulas = LABELS.flatMap((text, at) => [
    `=SUMIFS(B1:B12,A1:A12,"${text}")`,
    `=SUMIF(A20:L20,A${at + 1},A21:L21)`,
  ]);
  const { cells } = await recalculate(await openWorkbookBytes(smallWorkbook([{ rows }]), "a.xlsx"), {
    edits: formulas.map((input, at) => ({ sheetId, row: 30 + at, column: 0, input })),
    reads: [{ sheetId, range: { startRow: 30, endRow: 29 + formulas.length, startColumn: 0, endColumn: 0 } }],
  });
  const found = Object.fromEntries(cells.map(({ row, formatted }) => [formulas[row - 30], Number(formatted)]));
  expect(found).toEqual(Object.fromEntries(formulas.map((formula, at) => [formula, 2 ** Math.floor(at / 2)])));
});

import { expect, test } from "vitest";
import { type CellArea, parseArea, type WorkbookStructuralOp } from "../../../shared/workbook/index.ts";
import { CHART_TYPES, EVERYTHING } from "../../testing/full-workbook.ts";
import {
  area,
  cellsOf,
  editOf,
  hasLibreOffice,
  savedAndReopened,
  throughLibreOffice,
  windowOf,
} from "../../testing/saves.ts";
import { smallWorkbook } from "../../testing/small-workbook.ts";
import { openWorkbookBytes } from "../index.ts";

const sheetId = "sheet-1";
const SEEDS = (process.env.QUORVEL_WORKBOOK_SEEDS ?? "20240,77").split(",").map(Number);

/**
 * The results of all formulas, and the values of the cells to which tables, rules, names and drawings of the first
 * sheet belong.
 */
async function findings(bytes: Uint8Array) {
  const book = await openWorkbookBytes(bytes, "a.xlsx");
  const { sheets, visuals, definedNames } = book.file;
  const under = (...ranges: CellArea[]) =>
    ranges
      .flatMap((range) => book.readRange({ sheetId, range }).cells)
      .flatMap(({ value }) => (value === null || /^Column\d/.test(String(value)) ? [] : [value]))
      .sort();
  const named = (formula = "") => under(parseArea(formula.replace(/.*!/, "")) ?? area("Z99"));
  const { conditionalRules, dataValidations } = windowOf(book);
  return {
    results: windowOf(book, "sheet-2").cells.flatMap(({ formula, value }) => (formula ? [value] : [])),
    formulas: Object.values(cellsOf(book)).filter((cell) => String(cell).startsWith("=")),
    tables: sheets[0]?.tables.map(({ name, range }) => [name, under(range)]),
    notes: sheets[0]?.comments.map(({ row, column, text }) => [
      text,
      under({ startRow: row, endRow: row, startColumn: column, endColumn: column }),
    ]),
    charts: visuals.flatMap(({ chart }) => (chart ? [named(chart.series[0]?.valuesRef)] : [])),
    name: named(definedNames.find(({ name }) => name === "Rate")?.formula),
    rules: [...conditionalRules, ...dataValidations].map(({ ranges }) => under(...ranges)),
  };
}

function randomOps(seed: number): WorkbookStructuralOp[] {
  let state = seed;
  const below = (limit: number) => {
    state = (state * 48_271) % 2_147_483_647;
    return state % limit;
  };
  // If a row was moved out of a range, the range's total would change. So rows are only moved between the first and the
  // last row of the table.
  let [first, last] = [1, 3];
  return Array.from({ length: 24 }, (_, at) => {
    const [index, count] = [below(last + 3), 1 + below(2)];
    if (at % 3 === 1) return { kind: "insert-cols", sheetId, index: below(8), count: 1 };
    if (at % 3 === 2) {
      const moved = first + below(last - first);
      return { kind: "move-rows", sheetId, index: moved, count: 1, before: moved + 2 + below(last - moved) };
    }
    if (index <= first) first += count;
    if (index <= last) last += count;
    return { kind: "insert-rows", sheetId, index, count };
  });
}

test.skipIf(!hasLibreOffice)(
  "LibreOffice computes the same results after random inserts, moves and renames",
  async () => {
    const sums = "SUM(Sheet1!C:C,Sheet1!B2:C4,Sales[Tax])+Rate";
    const before = await savedAndReopened(await savedAndReopened(smallWorkbook([{}, {}]), EVERYTHING), {
      edits: [2, 3, 4].map((row) => editOf(`K1${row}`, `=Sheet1!B${row}*Sheet1!$C$${row}+${sums}`, "sheet-2")),
      structuralOps: [{ kind: "unmerge-cells", sheetId, range: area("A8") }],
    });
    const after = await Promise.all(
      SEEDS.map((seed) =>
        savedAndReopened(before, {
          structuralOps: randomOps(seed),
          sheetOps: [{ kind: "rename-sheet", sheetId, newName: "一 月" }],
          sheetOrder: [sheetId, "sheet-2"],
        }),
      ),
    );
    const files = await throughLibreOffice(before.bytes, ...after.map(({ bytes }) => bytes));
    const [expected, ...found] = await Promise.all(files.map(findings));
    expect(expected).toMatchObject({
      results: [60, 116, 166, 386],
      charts: CHART_TYPES.map(() => [10, 20, 40]),
      name: [3],
      notes: [[expect.any(String), [10]]],
    });
    expect(found).toEqual(SEEDS.map(() => expected));
  },
  600_000,
);

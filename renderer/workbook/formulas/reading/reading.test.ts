import { expect, test } from "vitest";
import { openWorkbookBytes } from "../../../../xlsx-runtime/file/index.ts";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { CellEdits, cellKey } from "../../journal/index.ts";
import { createFormulaIndex } from "../../view/formula-index.ts";
import { createLazyWorkbook } from "../../view/lazy-workbook.ts";
import { createFormulaProver, fileFormulaAt, formulaIdentity, resolveCellFormula } from "./cell-formula.ts";
import { collectFormulaDependencies, formulaUsesName } from "./dependencies.ts";

const SHEET = "sheet-1";
const rows = `
  <row r="1"><c r="A1"><v>4</v></c><c r="B1"><f t="shared" si="0" ref="B1:B3">A1*$A$1</f><v>16</v></c></row>
  <row r="2"><c r="B2"><f t="shared" si="0"/><v>0</v></c><c r="C2"><f>SUM(A:A)</f><v>4</v></c></row>
  <row r="3"><c r="B3"><f t="shared" si="0"/><v>0</v></c></row>`;

async function streamedWorkbook() {
  const opened = await openWorkbookBytes(smallWorkbook([{ rows }]), "t.xlsx");
  const workbook = createLazyWorkbook(opened.file, false);
  const read = opened.readFormulas({ sheetId: SHEET, compactSharedFormulas: true });
  const index = createFormulaIndex(read, formulaIdentity(workbook, SHEET));
  if (index) workbook.formulaIndexes.set(SHEET, index);
  return { workbook, index, read };
}

test("a cell of a shared formula has the formula for its own place", async () => {
  const { index, workbook, read } = await streamedWorkbook();
  expect(index?.formulaAt(0, 1)).toBe("=A1*$A$1");
  expect(index?.formulaAt(2, 1)).toBe("=A3*$A$1");
  expect(index?.formulaAt(1, 2)).toBe("=SUM(A:A)");
  expect(index?.formulaAt(0, 0)).toBeUndefined();
  expect(index?.sdkIdAt(2, 1)).toBe(index?.sdkIdAt(0, 1));
  expect(index?.sdkIdAt(1, 2)).toBeUndefined();
  workbook.generation++;
  expect(index?.matches(formulaIdentity(workbook, SHEET))).toBe(false);
  expect(createFormulaIndex({ ...read, truncated: true }, formulaIdentity(workbook, SHEET))).toBeUndefined();
});

test("an edited cell has priority over the file, and for a moved sheet nothing is known", async () => {
  const { workbook } = await streamedWorkbook();
  const { editJournal: journal } = workbook;
  const prover = createFormulaProver(workbook, SHEET);
  const context = { journal, sheetId: SHEET, prover };
  expect(resolveCellFormula(undefined, { si: "file-0" }, 1, 1, context)).toBe("=A2*$A$1");
  expect(() => resolveCellFormula(undefined, { si: "typed" }, 1, 1, context)).toThrow("Unresolved source shared");
  journal.cells.set(SHEET, new CellEdits([[cellKey(1, 1), { row: 1, column: 1, hasValue: true, value: 7 }]]));
  expect(resolveCellFormula("=1", null, 1, 1, context)).toBeUndefined();
  expect(fileFormulaAt(workbook, SHEET, 1, 1)).toBeUndefined();
  expect(fileFormulaAt(workbook, SHEET, 2, 1)).toBe("=A3*$A$1");
  journal.structuralOps.set(SHEET, [{ kind: "insert-rows", index: 9, count: 1 }]);
  expect(() => prover(0, 1)).toThrow("Unproven formula coordinates");
  expect(fileFormulaAt(workbook, SHEET, 2, 1)).toBeUndefined();
  workbook.disposed = true;
  expect(() => prover(0, 1)).toThrow("Workbook formula source changed");
});

test("references to other sheets are also found in names", () => {
  const sheets = [
    { id: "a", name: "One" },
    { id: "b", name: "Q's" },
  ];
  const definedNames = [
    { name: "Rates", formula: "'Q''s'!$B$2:$A$1" },
    { name: "Rates", formula: "One!$C$3", sheetIndex: 0 },
  ];
  const book = { sheets, definedNames };
  const found = (formula: string, sheetId = "b") =>
    collectFormulaDependencies([formula], book, sheetId).map(({ sheetId: id, range }) => [id, range.endRow]);
  expect(found("=rates")).toEqual([["b", 1]]);
  expect(found("=Rates", "a")).toEqual([["a", 2]]);
  expect(found(`=one!A9+None!A1+A1&"One!A1"`)).toEqual([["a", 8]]);
  expect(found('=INDIRECT("Rates")')).toEqual([["b", 1]]);
});

test.each([
  ["=Rate*2", true],
  ["=SUM(A1:B2)+TRUE+1E5", false],
  ['="Rate"&Sheet1!A1', false],
  ["=Rate(2)", false],
  ["='Data'!Rate", true],
  ["=Data!A1+'Data'!B:B", false],
])("%s uses a name: %s", (formula, uses) => expect(formulaUsesName(formula)).toBe(uses));

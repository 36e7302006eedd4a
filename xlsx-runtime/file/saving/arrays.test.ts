import { expect, test } from "vitest";
import type { WorkbookSavePayload } from "../../../shared/workbook/index.ts";
import {
  cellsOf,
  editOf,
  hasValidator,
  savedAndReopened,
  schemaFaults,
  sheetXml,
  windowOf,
} from "../../testing/saves.ts";
import { smallWorkbook } from "../../testing/small-workbook.ts";
import type { OpenedWorkbook } from "../index.ts";

const sheetId = "sheet-1";
const results = (...values: number[]) =>
  values.map((value, row) => ({ sheetId, row, column: 0, value, ...(row === 0 && { spill: spillOf(values) }) }));
const spillOf = ({ length }: readonly number[]) => ({ startRow: 0, endRow: length - 1, startColumn: 0, endColumn: 0 });
const rangeOf = (book: OpenedWorkbook) => windowOf(book).cells.find(({ arrayRef }) => arrayRef)?.arrayRef;
const fixed = smallWorkbook([
  { rows: '<row><c><f t="array" ref="A1:A2">C1:C2*2</f><v>2</v></c></row><row><c><v>4</v></c></row>' },
]);
const spilled = await savedAndReopened(smallWorkbook([{ rows: '<row r="4"><c><f>1+8</f></c></row>' }]), {
  edits: [editOf("A1", "=SEQUENCE(3)")],
  formulaValues: results(1, 2, 3),
});

test("a new formula that spills is saved as a dynamic array with the range of its results", async () => {
  expect(rangeOf(spilled)).toBe("A1:A3");
  expect(cellsOf(spilled)).toEqual({ A1: "=SEQUENCE(3)", A2: 2, A3: 3, A4: "=1+8" });
  const again = await savedAndReopened(spilled, { edits: [editOf("C1", "=SORT(A1#)")] });
  expect(sheetXml(again).match(/cm="\d"/g)).toEqual(['cm="1"', 'cm="1"']);
  expect(again.touchedEntries).not.toContain("xl/metadata.xml");
  if (hasValidator) expect(await schemaFaults(again.bytes)).toEqual([]);
}, 120_000);

test.each<[string, Partial<WorkbookSavePayload>, string | undefined, object]>([
  ["shrinks", { edits: [editOf("A1", "=Few")], formulaValues: results(5, 6) }, "A1:A2", { A1: "=Few", A2: 6 }],
  ["goes with its formula", { edits: [editOf("A1", 7)] }, undefined, { A1: 7 }],
  ["gives way to what is typed into it", { edits: [editOf("A3", 7)] }, "A1", { A1: "=SEQUENCE(3)", A3: 7 }],
])("a spill %s", async (_, records, range, cells) => {
  const saved = await savedAndReopened(spilled, records);
  expect(rangeOf(saved)).toBe(range);
  expect(cellsOf(saved)).toEqual({ ...cells, A4: "=1+8" });
});

test("a formula that was saved before its calculation spills in the next save", async () => {
  const early = await savedAndReopened(smallWorkbook([{ rows: "" }]), { edits: [editOf("A1", "=ROUND(B1:B2,0)")] });
  expect(rangeOf(early)).toBe("A1");
  const saved = await savedAndReopened(early, { formulaValues: results(5, 6) });
  expect(rangeOf(saved)).toBe("A1:A2");
  expect(cellsOf(saved)).toEqual({ A1: "=ROUND(B1:B2,0)", A2: 6 });
});

test.each([
  ["=SUMIF(D:D,@C:C,E:E)/@$C$1:$C$9", "<f>SUMIF(D:D,C:C,E:E)/$C$1:$C$9</f>"],
  ["=SUM(IF(D1:D9>1,E1:E9))/@C:C", '<f t="array" ref="A1">SUM(IF(D1:D9&gt;1,E1:E9))/_xlfn.SINGLE(C:C)</f>'],
  ["=VLOOKUP(C1:C2,D:E,2,0)", '<f t="array" ref="A1">VLOOKUP(C1:C2,D:E,2,0)</f>'],
  ["='a@b'!A1*SUM(C:C)", "<f>'a@b'!A1*SUM(C:C)</f>"],
  ["=SUMPRODUCT((D1:D9>1)*E1:E9)", "<f>SUMPRODUCT((D1:D9&gt;1)*E1:E9)</f>"],
])("%s refers to the same cells in other programs and after reopening", async (formula, stored) => {
  const saved = await savedAndReopened(smallWorkbook([{ rows: "" }]), { edits: [editOf("A1", formula)] });
  expect(sheetXml(saved)).toContain(stored);
  expect(cellsOf(saved)).toEqual({ A1: formula });
});

test("an edited array formula over a fixed range keeps that range", async () => {
  const saved = await savedAndReopened(fixed, {
    structuralOps: [{ kind: "insert-cols", sheetId, index: 0, count: 1 }],
    edits: [editOf("B1", "=D1:D2*3")],
  });
  expect(rangeOf(saved)).toBe("B1:B2");
  expect(sheetXml(saved)).not.toContain("cm=");
});

test.each<[Partial<WorkbookSavePayload>, object]>([
  [{ edits: [editOf("A2", 7)] }, { A2: 7 }],
  [{ structuralOps: [{ kind: "move-rows", sheetId, index: 0, count: 1, before: 2 }] }, {}],
])(
  "an array formula over a fixed range becomes a dynamic array when a part of it is changed: %j",
  async (records, cells) => {
    const saved = await savedAndReopened(fixed, records);
    expect(sheetXml(saved)).toMatch(/<c [^>]*cm="1"[^>]*><f t="array"/);
    expect(cellsOf(saved)).toMatchObject(cells);
  },
);

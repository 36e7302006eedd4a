import { InsertRangeMoveDownCommand, MoveRangeCommand } from "@univerjs/sheets";
import { afterEach, expect, test, vi } from "vitest";
import { area } from "../../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { openForAgents } from "../agents/testing/agent-on-file.ts";
import { installFormulaEngine } from "../formulas/engine/install.ts";
import { effectiveSparklineGroups, ownNamesOfSheets } from "../journal/index.ts";
import { followMovedFeatures } from "./moved-features.ts";
import { effectivePageSetup } from "./page-setup.ts";

afterEach(() => vi.unstubAllGlobals());

const sheetId = "sheet-1";
const rows = [1, 2, 3, 4].map((row) => `<row r="${row}"><c r="A${row}"><v>${row}</v></c></row>`).join("");

test.each([
  {
    what: "shifted",
    act: [InsertRangeMoveDownCommand.id, { range: area("A1:A1") }],
    after: ["D2 Data!A3:A5", "A2:B4", "Data!$A$3:$A$5"],
  },
  {
    what: "shifted together with those beside them",
    act: [InsertRangeMoveDownCommand.id, { range: area("A1:D1") }],
    after: ["D3 Data!A3:A5", "A3:B5", "Data!$A$3:$A$5"],
  },
  {
    what: "cut and pasted",
    act: [MoveRangeCommand.id, { fromRange: area("A1:D4"), toRange: area("F1:I4") }],
    after: ["I2 Data!F2:F4", "F2:G4", "Data!$F$2:$F$4"],
  },
] as const)("sparklines, the print area and names are adjusted to cells that are $what", async ({ act, after }) => {
  const names = '<definedNames><definedName name="List" localSheetId="0">Data!$A$2:$A$4</definedName></definedNames>';
  const first = await openForAgents(smallWorkbook([{ name: "Data", rows }], { after: names }));
  await first.change(
    { op: "add_sparkline", sheetId, type: "line", dataRange: "A2:A4", targetCell: "D2" },
    { op: "set_page_setup", sheetId, printArea: "A2:B4" },
  );
  const { bytes } = await first.save();
  const book = await openForAgents(bytes, undefined, installFormulaEngine);
  followMovedFeatures(book.runtime, { current: book.state });
  const namesIn = (state: typeof book.state) => ownNamesOfSheets(state).map(({ formula }) => formula);
  const shownIn = (state: typeof book.state) => [
    ...effectiveSparklineGroups(state, sheetId).flatMap(({ cells }) =>
      cells.map(({ cell, sourceRef }) => `${cell} ${sourceRef.replace(/[$']/g, "")}`),
    ),
    effectivePageSetup(state, sheetId).printArea,
    ...namesIn(state),
  ];
  const before = ["D2 Data!A2:A4", "A2:B4", "Data!$A$2:$A$4"];
  expect(shownIn(book.state)).toEqual(before);
  await book.runtime.api.executeCommand(act[0], act[1]);
  expect(shownIn(book.state)).toEqual(after);
  const saved = await openForAgents((await book.save()).bytes);
  expect(shownIn(saved.state)).toEqual(after);
  book.sheet.insertRows(0, 1);
  book.sheet.setName("New");
  const [, , name = ""] = after;
  const nextRow = (_: string, row: string) => `$${Number(row) + 1}`;
  expect(namesIn(book.state)).toEqual([name.replace("Data", "New").replace(/\$(\d)/g, nextRow)]);
  for (let step = 0; step < 3; step++) await book.workbook.undo();
  expect(shownIn(book.state)).toEqual(before);
  book.runtime.univer.dispose();
});

test("names with relative references keep their distance when rows are inserted", async () => {
  const names = ['name="Left" localSheetId="0">Data!XFD1', 'name="Above">Data!A1048576'];
  const after = `<definedNames>${names.map((one) => `<definedName ${one}</definedName>`).join("")}</definedNames>`;
  const book = await openForAgents(smallWorkbook([{ name: "Data", rows }], { after }), undefined, installFormulaEngine);
  followMovedFeatures(book.runtime, { current: book.state });
  await book.runtime.api.executeCommand(InsertRangeMoveDownCommand.id, { range: area("A1:A1") });
  book.sheet.insertRows(0, 2);
  expect(ownNamesOfSheets(book.state)).toMatchObject([{ formula: "Data!XFD1" }]);
  const { file } = await book.save();
  expect(file.definedNames.map(({ formula }) => formula)).toEqual(["Data!XFD1", "Data!A1048576"]);
  book.runtime.univer.dispose();
});

test.each([
  { what: "are inserted above them", act: "insertRows", at: 0, count: 2, titles: "$3:$4,$A:$B", printed: "A4:B6" },
  { what: "of them are deleted", act: "deleteRows", at: 1, count: 1, titles: "$1:$1,$A:$B", printed: "A2:B3" },
  { what: "are deleted with all these cells", act: "deleteRows", at: 0, count: 4, titles: "$A:$B", printed: null },
] as const)(
  "the print area and print titles are adjusted, on the page and in the file, when rows $what",
  async ({ act, at, count, titles, printed }) => {
    const first = await openForAgents(smallWorkbook([{ name: "Data", rows }]));
    await first.change({ op: "set_page_setup", sheetId, printArea: "A2:B4", printTitles: "$1:$2,$A:$B" });
    const book = await openForAgents((await first.save()).bytes, undefined, installFormulaEngine);
    book.sheet[act](at, count);
    const setupIn = ({ printArea = null, printTitles }: ReturnType<typeof effectivePageSetup>) =>
      [printArea, printTitles?.split(",").sort().join()] as const;
    const expected = [printed, titles.split(",").sort().join()];
    expect(setupIn(effectivePageSetup(book.state, sheetId))).toEqual(expected);
    const saved = await openForAgents((await book.save()).bytes);
    expect(setupIn(effectivePageSetup(saved.state, sheetId))).toEqual(expected);
    for (const { runtime } of [first, book, saved]) runtime.univer.dispose();
  },
);

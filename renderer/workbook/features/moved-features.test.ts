import { InsertRangeMoveDownCommand, MoveRangeCommand } from "@univerjs/sheets";
import { afterEach, expect, test, vi } from "vitest";
import { area } from "../../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { openForAgents } from "../agents/testing/agent-on-file.ts";
import { installFormulaEngine } from "../formulas/engine/install.ts";
import { effectiveSparklineGroups } from "../journal/index.ts";
import { followMovedFeatures } from "./moved-features.ts";
import { effectivePageSetup } from "./page-setup.ts";

afterEach(() => vi.unstubAllGlobals());

const sheetId = "sheet-1";
const rows = [1, 2, 3, 4].map((row) => `<row r="${row}"><c r="A${row}"><v>${row}</v></c></row>`).join("");

test.each([
  {
    what: "shifted",
    act: [InsertRangeMoveDownCommand.id, { range: area("A1:A1") }],
    after: ["D2 Data!A3:A5", "A2:B4"],
  },
  {
    what: "shifted together with those beside them",
    act: [InsertRangeMoveDownCommand.id, { range: area("A1:D1") }],
    after: ["D3 Data!A3:A5", "A3:B5"],
  },
  {
    what: "cut and pasted",
    act: [MoveRangeCommand.id, { fromRange: area("A1:D4"), toRange: area("F1:I4") }],
    after: ["I2 Data!F2:F4", "F2:G4"],
  },
] as const)("sparklines and the print area go with cells that are $what", async ({ act, after }) => {
  const first = await openForAgents(smallWorkbook([{ name: "Data", rows }]));
  await first.change(
    { op: "add_sparkline", sheetId, type: "line", dataRange: "A2:A4", targetCell: "D2" },
    { op: "set_page_setup", sheetId, printArea: "A2:B4" },
  );
  const { bytes } = await first.save();
  const book = await openForAgents(bytes, undefined, installFormulaEngine);
  followMovedFeatures(book.runtime, { current: book.state });
  const shownIn = (state: Pick<typeof book, "state">["state"]) => [
    ...effectiveSparklineGroups(state, sheetId).flatMap(({ cells }) =>
      cells.map(({ cell, sourceRef }) => `${cell} ${sourceRef.replace(/[$']/g, "")}`),
    ),
    effectivePageSetup(state, sheetId).printArea,
  ];
  const before = ["D2 Data!A2:A4", "A2:B4"];
  expect(shownIn(book.state)).toEqual(before);
  await book.runtime.api.executeCommand(act[0], act[1]);
  expect(shownIn(book.state)).toEqual(after);
  const saved = await openForAgents((await book.save()).bytes);
  expect(shownIn(saved.state)).toEqual(after);
  await book.workbook.undo();
  expect(shownIn(book.state)).toEqual(before);
  book.runtime.univer.dispose();
});

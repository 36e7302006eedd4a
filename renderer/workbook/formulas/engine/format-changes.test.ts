import { expect, test } from "vitest";
import { blankWorkbook } from "../../../../xlsx-runtime/file/index.ts";
import { openForAgents } from "../../agents/testing/agent-on-file.ts";
import { installFormulaEngine } from "./install.ts";

test("formulas are kept when a format is changed, and when that is undone", async () => {
  const book = await openForAgents(await blankWorkbook());
  installFormulaEngine(book.runtime, { current: book.state });
  const sheetId = "sheet-1";
  const formulas = async () =>
    Array.from((await book.tools.readCells(["B1", "B2"], sheetId)).values(), ({ formula }) => formula);
  await book.change(
    {
      op: "set_range",
      sheetId,
      start: "A1",
      values: [
        [1, "=A1*2"],
        [2, null],
      ],
    },
    { op: "fill_range", sheetId, source: "B1", target: "B1:B2" },
    { op: "format_range", sheetId, range: "A1:B2", format: { numberFormat: "0.0%" } },
  );
  expect(await formulas()).toEqual(["=A1*2", "=A2*2"]);
  await book.change({ op: "format_range", sheetId, range: "B1:B2", format: { bold: true } });
  await book.runtime.api.undo();
  expect(await formulas()).toEqual(["=A1*2", "=A2*2"]);
});

import { Direction, ICommandService } from "@univerjs/core";
import { ExpandSelectionCommand, JumpOver } from "@univerjs/sheets-ui";
import { expect, test } from "vitest";
import { createHeadlessGrid } from "../../agents/testing/headless-grid.ts";
import { jumpOverFormulas } from "./filled-jumps.ts";

test("Ctrl+Shift+Down stops at the end of the active cell's column, also at formulas without results", async () => {
  const runtime = createHeadlessGrid();
  const dispose = jumpOverFormulas();
  const cellData = {
    0: { 0: { v: 1 }, 1: { v: 1 } },
    1: { 0: { f: "=A1" }, 1: { v: 1 } },
    2: { 0: { f: "=A2" }, 1: { v: 1 } },
    3: { 0: { v: "" }, 1: { v: 3 } },
    7: { 0: { v: 2 } },
  };
  const sheets = { a: { id: "a", cellData, rowCount: 20, columnCount: 5 } };
  const workbook = runtime.api.createWorkbook({ id: "book", sheetOrder: ["a"], sheets });
  runtime.univer.__getInjector().get(ICommandService).registerCommand(ExpandSelectionCommand);
  workbook.getActiveSheet().getRange("A1:B1").activate();
  const stops: (number | undefined)[] = [];
  for (let jumps = 0; jumps < 3; jumps++) {
    const params = { direction: Direction.DOWN, jumpOver: JumpOver.moveGap };
    await runtime.api.executeCommand(ExpandSelectionCommand.id, params);
    stops.push(workbook.getActiveRange()?.getLastRow());
  }
  expect(stops).toEqual([2, 7, 19]);
  dispose();
  runtime.univer.dispose();
});

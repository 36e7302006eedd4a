import { expect, test } from "vitest";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openForAgents } from "../../agents/testing/agent-on-file.ts";
import { seekGoal } from "./seek-goal.ts";

const BOOK = smallWorkbook([
  {
    rows: `<row r="1"><c r="A1"><v>2</v></c><c r="B1"><f>SUM(D1:D2)+3</f><v>7</v></c><c r="C1" t="str"><v>x</v></c>
      <c r="D1"><f>A1*A1</f><v>4</v></c></row>`,
  },
]);

test("goal seek changes the cell in a single edit, and a failed search changes nothing", async () => {
  const { runtime, workbook, sheet, surface, pending } = await openForAgents(BOOK);
  const context = { ...surface.view, setMessage() {}, setPendingEdits() {} };
  const range = sheet.getRange("A1");
  const target = { runtime, api: runtime.api, workbook, sheet, range, ranges: [range.getRange()] };
  const seek = (formulaCell: string, goal: number, changingCell: string) =>
    seekGoal(context, target, { formulaCell, goal, changingCell });
  await expect(seek("B1", -9, "A1")).rejects.toThrow("-9");
  await expect(seek("A1", 1, "B1")).rejects.toThrow("A1");
  await expect(seek("B1", 1, "C1")).rejects.toThrow("C1");
  expect([range.getRawValue(), pending()]).toEqual([2, 0]);
  await seek("B1", 103, "A1");
  expect(range.getRawValue()).toBeCloseTo(10, 6);
  expect(pending()).toBe(1);
  await runtime.api.undo();
  expect([range.getRawValue(), pending()]).toEqual([2, 0]);
});

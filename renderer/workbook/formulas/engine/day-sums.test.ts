import { expect, test } from "vitest";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openInGrid } from "../../saving/testing/file-in-grid.ts";
import { installFormulaEngine } from "./install.ts";

test("a day and a number make a day, and two days a number", async () => {
  const rows = '<row r="1"><c r="A1"><v>45000</v></c></row><row r="2"><c r="A2"><v>44990</v></c></row>';
  const { runtime, sheet } = await openInGrid(smallWorkbook([{ rows }]), undefined, installFormulaEngine);
  sheet.getRange("A1:A2").setNumberFormat("yyyy/m/d");
  const expected = {
    "=A1+30": "2023/4/14",
    "=30+A1": "2023/4/14",
    "=A1-30": "2023/2/13",
    "=A1-A2": 10,
    "=A1+A2": 89_990,
    "=(A1+30)*2": 90_060,
  };
  sheet.getRange("C1:C6").setValues(Object.keys(expected).map((f) => [{ f }]));
  await expect.poll(() => sheet.getRange("C1:C6").getValues().flat()).toEqual(Object.values(expected));
  runtime.univer.dispose();
});

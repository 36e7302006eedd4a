import { expect, test } from "vitest";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openInGrid } from "../../saving/testing/file-in-grid.ts";
import { installFormulaEngine } from "./install.ts";

test("a date plus a number is shown as a date, and the difference of two dates as a number", async () => {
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
    "=EDATE(A1,1)": "2023/4/15",
    "=EOMONTH(A1,0)": "2023/3/31",
    "=WORKDAY(A1,3)": "2023/3/20",
    "=WORKDAY.INTL(A1,3)": "2023/3/20",
    "=COUPNCD(A1,A1+365,1)": "2024/3/14",
    "=EOMONTH(A1,0)-A1": 16,
  };
  const results = sheet.getRange(0, 2, Object.keys(expected).length, 1);
  results.setValues(Object.keys(expected).map((f) => [{ f }]));
  await expect.poll(() => results.getValues().flat()).toEqual(Object.values(expected));
  runtime.univer.dispose();
});

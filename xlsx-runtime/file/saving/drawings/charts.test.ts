import { expect, test } from "vitest";
import { ANCHOR } from "../../../testing/full-workbook.ts";
import { editOf, savedAndReopened } from "../../../testing/saves.ts";
import { smallWorkbook } from "../../../testing/small-workbook.ts";

const sheetId = "sheet-1";
const series = ["B", "C"].map((column, at) => ({
  name: column,
  values: [100 ** at, 2],
  valuesRef: `Sheet1!$${column}$1:$${column}$2`,
  categories: [],
}));
const chart = { chartType: "combo", title: "", series, secondaryAxis: true } as const;

test("the line of a combination chart can have a secondary axis, and a series whose cells are removed is empty", async () => {
  const saved = await savedAndReopened(smallWorkbook([{}]), {
    edits: [editOf("B1", 1), editOf("C1", 100)],
    visualAdditions: [{ sheetId, anchor: ANCHOR, chart }],
  });
  expect(saved.file.visuals[0]?.chart).toMatchObject({
    chartTypes: ["barChart", "lineChart"],
    yAxis: { majorGridlines: true, hidden: false },
    secondaryYAxis: { majorGridlines: false, hidden: false },
  });
  const { file } = await savedAndReopened(saved, {
    structuralOps: [{ kind: "remove-cols", sheetId, index: 1, count: 1 }],
  });
  expect(file.visuals[0]?.chart?.series.map(({ values }) => values)).toEqual([[], [100, 2]]);
});

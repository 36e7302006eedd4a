import { expect, test } from "vitest";
import { readZipSync, writeZip } from "../../../ooxml/index.ts";
import type { ChartSeries } from "../../../shared/workbook/index.ts";
import { openWorkbookBytes, saveWorkbookFile } from "../../../xlsx-runtime/file/index.ts";
import { payloadOf } from "../../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { appendStructuralOps, type ChartEdit, mergeChartEdit, mergeVisualEdit } from "../journal/index.ts";
import { visualAddition } from "../saving/added-visuals.ts";
import { createLazyWorkbook } from "../view/lazy-workbook.ts";
import { buildChartVisual } from "./chart-visual.ts";
import { editOneChart } from "./charts.ts";
import { shownVisuals } from "./file-visuals.ts";
import { setSeriesData } from "./live-series.ts";

const corner = { fromRowOffset: 0, fromColumnOffset: 0, toRowOffset: 0, toColumnOffset: 0 };

test("a chart of the file moves with its cells, and is shown with its unsaved changes", async () => {
  const series = [{ name: "a", values: [1, 2], valuesRef: "Sheet1!$B$5:$B$6", categories: [] }];
  const added = {
    sheetId: "sheet-1",
    anchor: { ...corner, fromRow: 4, fromColumn: 1, toRow: 9, toColumn: 4 },
    chart: { chartType: "column", title: "Old", series },
  } as const;
  const opened = await openWorkbookBytes(smallWorkbook([{}]), "a.xlsx");
  const { bytes } = await saveWorkbookFile(opened, payloadOf({ visualAdditions: [added] }));
  const lazy = createLazyWorkbook((await openWorkbookBytes(bytes, "a.xlsx")).file, true);
  appendStructuralOps(lazy, "sheet-1", [{ kind: "insert-rows", index: 2, count: 3 }]);
  lazy.editJournal.sheets.renamed.set("sheet-1", "New name");
  mergeChartEdit(lazy.editJournal, "xl/charts/chart1.xml", { title: "New", valueAxis: { max: 9 } });
  const [shown] = shownVisuals(lazy, "sheet-1");
  expect(shown).toMatchObject({
    anchor: { fromRow: 7, toRow: 12 },
    chart: { title: "New", valueAxis: { max: 9 }, series: [{ valuesRef: "'New name'!$B$8:$B$9", values: [1, 2] }] },
  });
  if (shown) mergeVisualEdit(lazy.editJournal, shown, { remove: true });
  expect(shownVisuals(lazy, "sheet-1")).toEqual([]);
});

test("the title of a new chart follows the name of its only series, until people enter a title", async () => {
  const values = [
    ["", "Units"],
    ["Jan", 1],
    ["Feb", 2],
  ];
  const area = { startRow: 0, startColumn: 0, endRow: 2, endColumn: 1 };
  const visual = buildChartVisual({
    id: "new",
    sheetId: "sheet-1",
    sheetName: "Sheet1",
    chartType: "column",
    area,
    values,
    others: [],
    formatAt: () => undefined,
  });
  const opened = await openWorkbookBytes(smallWorkbook([{}]), "a.xlsx");
  const saveAndOpen = async (payload: Parameters<typeof payloadOf>[0], from = opened) =>
    openWorkbookBytes((await saveWorkbookFile(from, payloadOf(payload))).bytes, "a.xlsx");
  const blank = createLazyWorkbook(opened.file, true);
  const saved = await saveAndOpen({ visualAdditions: visual ? [visualAddition(blank, visual, [])] : [] });
  const chartPath = "xl/charts/chart1.xml";
  const lazy = createLazyWorkbook(saved.file, true);
  const charts = () => shownVisuals(lazy, "sheet-1");
  const title = () => charts()[0]?.chart?.title;
  expect(title()).toBe("Units");
  for (const chart of charts()) setSeriesData(lazy, chart, new Map([[0, { name: "Sold" }]]));
  expect(title()).toBe("Sold");

  const series = { name: "More", values: [3, 4] };
  const seriesSet = [{ name: "Units", values: [1, 2] }, series];
  const two = await saveAndOpen({ chartEdits: [{ chartPath, seriesSet }] }, saved);
  expect(two.file.visuals[0]?.chart).toMatchObject({ title: "", series: seriesSet });
  expect(two.file.visuals[0]?.chart?.autoTitle).toBeUndefined();

  mergeChartEdit(lazy.editJournal, chartPath, { title: "Mine" });
  expect(title()).toBe("Mine");
});

test("when a chart gets other series, the remaining ones keep their formats", async () => {
  const seriesOf = (column: string, last = 3) => ({
    name: column,
    values: [1, 2, 3].slice(0, last),
    valuesRef: `Sheet1!$${column}$1:$${column}$${last}`,
    categories: ["x", "y", "z"].slice(0, last),
  });
  const chart = { chartType: "combo", title: "T", series: ["B", "C", "D"].map((column) => seriesOf(column)) } as const;
  const anchor = { ...corner, fromRow: 4, fromColumn: 1, toRow: 9, toColumn: 4 };
  const opened = await openWorkbookBytes(smallWorkbook([{}]), "a.xlsx");
  const added = await saveWorkbookFile(opened, payloadOf({ visualAdditions: [{ sheetId: "sheet-1", anchor, chart }] }));
  const chartPath = "xl/charts/chart1.xml";
  const trend = '<c:trendline><c:trendlineType val="linear"/></c:trendline>';
  const bytes = await writeZip(
    [...readZipSync(added.bytes)].map(([path, content]) => {
      const text = Buffer.from(content).toString();
      return { path, bytes: path === chartPath ? Buffer.from(text.replaceAll("<c:cat>", `${trend}<c:cat>`)) : content };
    }),
  );
  const given = await openWorkbookBytes(bytes, "a.xlsx");
  const lazy = createLazyWorkbook(given.file, true);
  const shown = () => shownVisuals(lazy, "sheet-1")[0];
  const edit = (change: ChartEdit) => {
    const visual = shown();
    if (visual) editOneChart({ state: lazy }, visual, change);
  };
  edit({ pointColors: { 1: { 2: "#AA0000" } } });
  edit({ seriesSet: [seriesOf("C", 2), seriesOf("E"), seriesOf("D"), seriesOf("F")] });
  const [edited] = lazy.editJournal.chartEdits.values();
  const saved = await saveWorkbookFile(given, payloadOf({ chartEdits: [{ ...edited, chartPath }] }));
  const { file } = await openWorkbookBytes(saved.bytes, "a.xlsx");
  const looks = (series: readonly ChartSeries[] | undefined) =>
    series?.map(({ name, plot, values, trendline, pointColors }) => [
      ...[name, plot, values.length],
      ...[trendline, pointColors?.[0]],
    ]);
  expect(looks(shown()?.chart?.series)).toEqual([
    ["C", "barChart", 2, "linear", { index: 2, color: "#AA0000" }],
    ["E", "barChart", 3, undefined, undefined],
    ["D", "lineChart", 3, "linear", undefined],
    // A new series has the format of the one before it.
    ["F", "lineChart", 3, undefined, undefined],
  ]);
  expect(looks(file.visuals[0]?.chart?.series)).toEqual(looks(shown()?.chart?.series));
});

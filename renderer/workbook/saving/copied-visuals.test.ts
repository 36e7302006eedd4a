import { CopySheetCommand } from "@univerjs/sheets";
import { expect, test } from "vitest";
import { openWorkbookBytes, saveWorkbookFile } from "../../../xlsx-runtime/file/index.ts";
import { payloadOf } from "../../../xlsx-runtime/testing/saves.ts";
import { mainXml, smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { asCopied, keepVisualIds, shownVisuals } from "../drawings/index.ts";
import { effectivePageSetup } from "../features/index.ts";
import { captureJournal, mergeChartEdit, mergeVisualEdit } from "../journal/index.ts";
import { fileForGrid } from "../view/index.ts";
import { openInGrid } from "./testing/file-in-grid.ts";

const offsets = { fromRowOffset: 0, fromColumnOffset: 0, toRowOffset: 0, toColumnOffset: 0 };
const anchor = { ...offsets, fromRow: 4, fromColumn: 1, toRow: 9, toColumn: 4 };

test("a copied sheet has its own charts and page set-up, which are saved as they were shown", async () => {
  const series = [{ name: "a", values: [1, 2], valuesRef: "March!$B$1:$B$2", categories: [] }];
  const chart = { chartType: "column", title: "Costs", series } as const;
  const blank = await openWorkbookBytes(smallWorkbook([{ name: "March" }]), "a.xlsx");
  const pageSetupStates = [{ sheetId: "sheet-1", orientation: "landscape" as const, printArea: "A1:F20" }];
  const visualAdditions = [{ sheetId: "sheet-1", anchor, chart }];
  const { bytes } = await saveWorkbookFile(blank, payloadOf({ visualAdditions, pageSetupStates }));

  const { runtime, workbook, sheet, state, opened, payload } = await openInGrid(bytes);
  const copyOf = async (source: typeof sheet, name: string) => {
    const known = new Set(workbook.getSheets().map((one) => one.getSheetId()));
    const place = { unitId: workbook.getId(), subUnitId: source.getSheetId() };
    await runtime.api.executeCommand(CopySheetCommand.id, place);
    return workbook
      .getSheets()
      .find((one) => !known.has(one.getSheetId()))!
      .setName(name);
  };
  const own = (one: typeof sheet) => shownVisuals(state, one.getSheetId());
  const april = await copyOf(sheet, "April");
  april.insertRows(0, 2);
  const may = await copyOf(april, "May");
  const gone = await copyOf(sheet, "Gone");
  for (const [at, one] of [april, may, gone].entries()) {
    const [visual] = own(one);
    mergeVisualEdit(state.editJournal, visual!, { anchor: { ...anchor, fromRow: at } });
    mergeChartEdit(state.editJournal, visual!.chartPath!, { title: `Costs ${at}` });
  }
  workbook.deleteSheet(gone);
  expect(effectivePageSetup(state, may.getSheetId())).toMatchObject({ orientation: "landscape", printArea: "A3:F22" });

  const looks = () =>
    [sheet, april, may].map((one) =>
      own(one).map(({ anchor: { fromRow }, chart }) => [fromRow, chart?.title, chart?.series[0]?.valuesRef]),
    );
  const expected = [
    [[4, "Costs", "March!$B$1:$B$2"]],
    [[0, "Costs 0", "April!$B$3:$B$4"]],
    [[1, "Costs 1", "May!$B$3:$B$4"]],
  ];
  expect(looks()).toEqual(expected);

  const written = captureJournal(state.editJournal);
  const paths = [april, may].map((one) => own(one)[0]?.chartPath);
  const saved = await saveWorkbookFile(opened, payload());
  const { file } = await openWorkbookBytes(saved.bytes, "a.xlsx");
  const read = fileForGrid(state, { ...saved, file } as unknown as Parameters<typeof fileForGrid>[1]);
  const adopted = keepVisualIds(state, written, read);
  expect(adopted?.visuals.map(({ id, chartPath }) => [id, chartPath])).toEqual(
    expect.arrayContaining([april, may].map((one, at) => [own(one)[0]?.id, paths[at]])),
  );
  const inFile = adopted?.visuals.map(({ anchor: { fromRow }, chart }) => [
    ...[fromRow, chart?.title, chart?.series[0]?.valuesRef],
  ]);
  expect(inFile).toEqual(expect.arrayContaining(expected.flat()));
  runtime.univer.dispose();
});

test("a copy of a file's chart keeps its unsupported properties and its changes", async () => {
  const values = "<val><numRef><f>Sheet1!$A$1:$A$2</f></numRef></val>";
  const line = `<ser><idx val="0"/><order val="0"/><trendline><trendlineType val="log"/></trendline>${values}</ser>`;
  const scaling = '<scaling><logBase val="10"/><orientation val="minMax"/></scaling>';
  const content = mainXml(
    "chartSpace",
    `<chart><plotArea><barChart><barDir val="col"/>${line}<axId val="1"/><axId val="2"/></barChart>
    <catAx><axId val="1"/></catAx><valAx><axId val="2"/>${scaling}</valAx></plotArea></chart>`,
  );
  const frame = '<graphicFrame><graphic><graphicData><chart r:id="rId1"/></graphicData></graphic></graphicFrame>';
  const drawing = {
    kind: "drawing",
    path: "xl/drawings/drawing1.xml",
    content: mainXml("wsDr", `<absoluteAnchor><pos x="0" y="0"/><ext cx="9" cy="9"/>${frame}</absoluteAnchor>`),
    parts: [{ kind: "chart", path: "xl/charts/chart1.xml", content }],
  };
  const rows = '<row r="1"><c r="A1"><v>1</v></c></row><row r="2"><c r="A2"><v>2</v></c></row>';
  const bytes = smallWorkbook([{ rows, after: '<drawing r:id="rId1"/>', parts: [drawing] }]);
  const { runtime, sheet, state, save } = await openInGrid(bytes);
  const [original] = shownVisuals(state, "sheet-1");
  const copy = original && asCopied(state, original);
  if (!copy?.chart) throw new Error("The chart can't be copied.");
  // The page has read these values from the cells, since the file has no copy of them.
  const series = copy.chart.series.map((one) => ({ ...one, values: [1, 2] }));
  state.editJournal.visualAdds.push({ ...copy, id: "copy", anchor, chart: { ...copy.chart, title: "Mine", series } });
  sheet.insertRows(0, 1);
  const { file } = await save();
  expect(file.visuals[1]?.chart?.series[0]?.values).toEqual([1, 2]);
  const chart = {
    series: [{ trendline: "log", valuesRef: "Sheet1!$A$2:$A$3" }],
    yAxis: { logBase: 10 },
  };
  expect(file.visuals.map((visual) => visual.chart)).toMatchObject([
    { ...chart, title: "" },
    { ...chart, title: "Mine" },
  ]);
  runtime.univer.dispose();
});

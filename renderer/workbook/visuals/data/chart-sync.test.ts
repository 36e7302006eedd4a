import { afterEach, expect, test, vi } from "vitest";
import { openWorkbookBytes } from "../../../../xlsx-runtime/file/index.ts";
import { area, savedAndReopened } from "../../../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openForAgents } from "../../agents/testing/agent-on-file.ts";
import { editOneChart, findVisual } from "../../drawings/index.ts";
import { captureJournal } from "../../journal/index.ts";
import { openLoaded } from "../../loader/testing/open-loaded.ts";
import { adoptSaved } from "../../saving/adopt-saved.ts";
import { buildSavePayload } from "../../saving/payload.ts";
import { savesOf } from "../../saving/testing/save-as-people-do.ts";
import { createTestHost } from "../../testing/host.ts";
import { scheduleChartSync } from "./chart-sync.ts";
import { followCells } from "./follow-cells.ts";

afterEach(() => vi.unstubAllGlobals());

const corner = { fromRowOffset: 0, fromColumnOffset: 0, toRowOffset: 0, toColumnOffset: 0 };

test("a file's chart is updated with newly chosen cells, also after a save", async () => {
  const series = [{ name: "a", nameRef: "Sheet1!$A$1", values: [1, 2], valuesRef: "Sheet1!$A$2:$A$3", categories: [] }];
  const chart = {
    sheetId: "sheet-1",
    anchor: { ...corner, fromRow: 4, fromColumn: 1, toRow: 9, toColumn: 4 },
    chart: { chartType: "column", title: "", series },
  } as const;
  const rows = [1, 2, 3].map((row) => `<row r="${row}"><c r="A${row}"><v>${row}</v></c></row>`).join("");
  const { bytes } = await savedAndReopened(smallWorkbook([{ rows }]), { visualAdditions: [chart] });
  const { runtime, state, sheet, save } = await openLoaded(bytes);
  const view = { gridRef: { current: runtime }, lazyWorkbookRef: { current: state } };
  const shown = () => {
    const [one] = findVisual(state, state.file.visuals[0]?.id ?? "")?.chart?.series ?? [];
    return [one?.name, ...(one?.values ?? [])];
  };
  const write = (address: string, value: string | number) => {
    sheet.getRange(address).setValue(value);
    scheduleChartSync(view, "sheet-1", area(address));
  };
  write("A1", "b");
  write("A2", 5);
  await expect.poll(shown).toEqual(["b", 5, 3]);

  const visual = findVisual(state, state.file.visuals[0]?.id ?? "");
  const chosen = { index: 0, name: "Mine", values: [0, 0], valuesRef: "'Sheet1'!$B$2:$B$3" };
  if (visual) editOneChart({ state }, visual, { series: [chosen] });
  write("A1", "c");
  write("A2", 6);
  write("B2", 7);
  await expect.poll(shown).toEqual(["Mine", 7, null]);

  const payload = buildSavePayload(runtime, state, { withResults: false });
  const journal = captureJournal(state.editJournal);
  const { file } = await save();
  const sheetIdMap = [{ sourceSheetId: "sheet-1", candidateSheetId: "sheet-1" }];
  adoptSaved(runtime, state, { payload, journal }, { state: "available", file, sheetIdMap });
  expect(shown()).toEqual(["Mine", 7, null]);
  write("B3", 8);
  await expect.poll(shown).toEqual(["Mine", 7, 8]);
  runtime.univer.dispose();
});

test("a chart loses the points of a deleted column, with their categories", async () => {
  const series = [
    { name: "a", values: [], valuesRef: "Sheet1!$B$2:$D$2", categories: [], categoriesRef: "Sheet1!$B$1:$D$1" },
  ];
  const chart = {
    sheetId: "sheet-1",
    anchor: { ...corner, fromRow: 4, fromColumn: 1, toRow: 9, toColumn: 4 },
    chart: { chartType: "line", title: "", series },
  } as const;
  const row = (at: number, values: readonly number[]) =>
    `<row r="${at}">${values.map((value, column) => `<c r="${"BCD"[column]}${at}"><v>${value}</v></c>`).join("")}</row>`;
  const book = smallWorkbook([{ rows: row(1, [6, 7, 8]) + row(2, [60, 70, 80]) }]);
  const { bytes } = await savedAndReopened(book, { visualAdditions: [chart] });
  const { runtime, state, sheet } = await openLoaded(bytes);
  vi.stubGlobal("requestAnimationFrame", () => 1);
  followCells(runtime, { gridRef: { current: runtime }, lazyWorkbookRef: { current: state } });
  const shown = () => {
    const [one] = findVisual(state, state.file.visuals[0]?.id ?? "")?.chart?.series ?? [];
    return [one?.categories, one?.values];
  };
  sheet.deleteColumn(1);
  await expect.poll(shown).toEqual([
    ["7", "8"],
    [70, 80],
  ]);
  await runtime.api.undo();
  await expect.poll(shown).toEqual([
    ["6", "7", "8"],
    [60, 70, 80],
  ]);
  runtime.univer.dispose();
});

test("a save updates the stored values of charts whose cells have changed", async () => {
  const chartOf = (sheetName: string, values: number[]) => {
    const series = [{ name: "a", values, valuesRef: `${sheetName}!$A$1:$A$3`, categories: [] }];
    const anchor = { ...corner, fromRow: 9, fromColumn: 1, toRow: 19, toColumn: 4 };
    return { sheetId: "sheet-1", anchor, chart: { chartType: "column", title: "", series } } as const;
  };
  const rows = [1, 2, 3].map((row) => `<row r="${row}"><c r="A${row}"><v>${row}</v></c></row>`).join("");
  const given = await savedAndReopened(smallWorkbook([{ rows }, { name: "Other", rows }]), {
    visualAdditions: [chartOf("Sheet1", [1, 2, 3]), chartOf("Other", [7, 7, 7])],
  });
  const host = await createTestHost({ bytes: given.bytes, name: "a.xlsx" });
  const book = await openForAgents(given.bytes, host.opened);
  vi.stubGlobal("requestAnimationFrame", () => 1);
  followCells(book.runtime, book.surface.view);
  book.sheet.insertRows(1, 1);
  book.sheet.getRange("A2").setValue(9);
  await savesOf(host, book)();
  const { file, package: saved } = await openWorkbookBytes(host.saved.at(-1) ?? given.bytes, "a.xlsx");
  expect(file.visuals[0]?.chart?.series[0]).toMatchObject({ valuesRef: "Sheet1!$A$1:$A$4", values: [1, 9, 2, 3] });
  const part = "xl/charts/chart2.xml";
  expect(saved.parts.text(part)).toBe(given.package.parts.text(part));
  book.runtime.univer.dispose();
});

test("a chart shows categories in two levels and its cells' number format, also after changes and in the file", async () => {
  const text = (address: string, value: string) => `<c r="${address}" t="str"><v>${value}</v></c>`;
  const lines = [
    ["Sales", "Travel", 5],
    ["Sales", "Rent", 6],
    ["IT", "Travel", 7],
  ] as const;
  const rows = lines.map(
    ([team, item, cost], at) =>
      `<row r="${at + 2}">${text(`A${at + 2}`, team)}${text(`B${at + 2}`, item)}<c r="C${at + 2}"><v>${cost}</v></c></row>`,
  );
  const header = `<row r="1">${text("A1", "Team")}${text("B1", "Item")}${text("C1", "Cost")}</row>`;
  const bytes = smallWorkbook([{ rows: header + rows.join("") }]);
  const host = await createTestHost({ bytes, name: "a.xlsx" });
  const book = await openForAgents(bytes, host.opened);
  vi.stubGlobal("requestAnimationFrame", () => 1);
  followCells(book.runtime, book.surface.view);
  await book.change({ op: "add_chart", sheetId: "sheet-1", chartType: "column", dataRange: "A1:C4" });
  const save = savesOf(host, book);
  const saved = async () => {
    await save();
    const { file } = await openWorkbookBytes(host.saved.at(-1) ?? bytes, "a.xlsx");
    return file.visuals[0]?.chart?.series;
  };
  const chart = { categories: ["Travel", "Rent", "Travel"], outerCategories: [["Sales", "Sales", "IT"]] };
  expect(await saved()).toMatchObject([{ ...chart, categoriesRef: "'Sheet1'!$A$2:$B$4", values: [5, 6, 7] }]);
  book.sheet.getRange("A4").setValue("HR");
  expect(await saved()).toMatchObject([{ ...chart, outerCategories: [["Sales", "Sales", "HR"]] }]);
  book.sheet.getRange("C2:C4").setNumberFormat("0%");
  expect(await saved()).toMatchObject([{ values: [5, 6, 7], numberFormat: "0%" }]);
  book.runtime.univer.dispose();
});

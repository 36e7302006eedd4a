import {
  FOCUSING_SHEET,
  IContextService,
  IUndoRedoService,
  IUniverInstanceService,
  LogLevel,
  Univer,
} from "@univerjs/core";
import { FUniver } from "@univerjs/core/facade";
import { UniverFormulaEnginePlugin } from "@univerjs/engine-formula";
import { UniverRenderEnginePlugin } from "@univerjs/engine-render";
import { UniverSheetsPlugin } from "@univerjs/sheets";
import { expect, test } from "vitest";
import { GridHistory, historyOverride } from "./history.ts";
import "@univerjs/engine-formula/facade";
import "@univerjs/sheets/facade";

function open() {
  const univer = new Univer({ override: historyOverride, locales: { zhCN: {} }, logLevel: LogLevel.ERROR });
  univer.registerPlugin(UniverRenderEnginePlugin);
  univer.registerPlugin(UniverFormulaEnginePlugin);
  univer.registerPlugin(UniverSheetsPlugin);
  const api = FUniver.newAPI(univer);
  const cellData = { 0: { 0: { v: "first" } }, 1: { 0: { v: "second" } } };
  const workbook = api.createWorkbook({
    id: "book",
    sheetOrder: ["s"],
    sheets: { s: { id: "s", name: "S", rowCount: 6000, cellData } },
  });
  const injector = univer.__getInjector();
  injector.get(IContextService).setContextValue(FOCUSING_SHEET, true);
  injector.get(IUniverInstanceService).focusUnit("book");
  const history = injector.get(IUndoRedoService);
  if (!(history instanceof GridHistory)) throw new Error("The grid has another history.");
  const sheet = workbook.getActiveSheet();
  const column = () => sheet.getRange("A1:A5").getValues().flat();
  return { api, sheet, history, column };
}

test.each([0, 150])("successive changes are one undo step, and are undone in reverse order (%i more)", async (more) => {
  const { api, sheet, history, column } = open();
  sheet.getRange("B9").setValue("earlier");
  const before = history.topOf("book");
  const join = history.joinSteps("book");
  sheet.getRange("A1").setValue("changed");
  sheet.insertRowsBefore(0, 1);
  const inner = history.__tempBatchingUndoRedo("book");
  sheet.getRange("A1").setValue("header");
  for (let value = 0; value < more; value++) sheet.getRange("B1").setValue(value);
  inner.dispose();
  sheet.deleteRows(2, 1);
  const step = join();
  expect(column().slice(0, 3)).toEqual(["header", "changed", null]);
  const joinAnother = history.joinSteps("book", step);
  sheet.getRange("A3").setValue("another");
  joinAnother();
  await api.undo();
  expect(column().slice(0, 3)).toEqual(["first", "second", null]);
  expect(history.topOf("book")).toBe(before);
  await api.redo();
  expect(column().slice(0, 3)).toEqual(["header", "changed", "another"]);
});

test("a text that is repeatedly changed is one undo step, until something else is done", async () => {
  const { api, sheet, history, column } = open();
  let step = history.topOf("book");
  const write = (text: string) => {
    step = history.renew("book", step, () => sheet.getRange("A1").setValue(text));
  };
  for (const text of ["a", "ab", "abc"]) write(text);
  sheet.getRange("A2").setValue("other");
  write("abcd");
  for (const before of [
    ["abc", "other"],
    ["abc", "second"],
    ["first", "second"],
  ]) {
    await api.undo();
    expect(column().slice(0, 2)).toEqual(before);
  }
  for (let at = 0; at < 3; at++) await api.redo();
  expect(column().slice(0, 2)).toEqual(["abcd", "other"]);
});

test("a hundred steps can be undone, but only the last twenty large ones", async () => {
  const { api, sheet, column } = open();
  for (let value = 1; value <= 120; value++) sheet.getRange("A1").setValue(value);
  for (let step = 0; step < 150; step++) await api.undo();
  expect(column()[0]).toBe(20);
  for (let value = 1; value <= 25; value++)
    sheet.getRange("B1:B5001").setValues(Array.from({ length: 5001 }, () => [value]));
  for (let step = 0; step < 150; step++) await api.undo();
  expect(sheet.getRange("B1").getValue()).toBe(5);
});

test("after another workbook was opened, there are no steps to undo", async () => {
  const { api, sheet, history } = open();
  sheet.getRange("A1").setValue("changed");
  api.disposeUnit("book");
  api.createWorkbook({
    id: "book",
    sheetOrder: ["s"],
    sheets: { s: { id: "s", cellData: { 0: { 0: { v: "fresh" } } } } },
  });
  expect(history.topOf("book")).toBeUndefined();
});

test.each([
  ["shown", "show", [3, 4, 7]],
  ["hidden", "hide", [0, 3, 4, 7, 8]],
] as const)("undo brings back which rows and columns were hidden when all were %s", async (_, act, lines) => {
  const { api, sheet } = open();
  const model = sheet.getSheet();
  const hidden = () => {
    const all = Array.from({ length: 10 }, (_, at) => at);
    return [all.filter((row) => !model.getRowVisible(row)), all.filter((column) => !model.getColVisible(column))];
  };
  for (const line of lines) sheet.hideRows(line, 1).hideColumns(line, 1);
  // The selection begins and ends within a group of hidden rows or columns.
  if (act === "show") sheet.showRows(0, 10).showColumns(0, 10);
  else sheet.hideRows(4, 4).hideColumns(4, 4);
  expect(hidden()).toEqual(
    act === "show"
      ? [[], []]
      : [
          [0, 3, 4, 5, 6, 7, 8],
          [0, 3, 4, 5, 6, 7, 8],
        ],
  );
  await api.undo();
  await api.undo();
  expect(hidden()).toEqual([lines, lines]);
});

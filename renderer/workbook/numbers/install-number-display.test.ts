import { CellValueType, InterceptorEffectEnum } from "@univerjs/core";
import { INTERCEPTOR_POINT, SheetInterceptorService } from "@univerjs/sheets";
import { expect, test } from "vitest";
import { createHeadlessGrid } from "../agents/testing/headless-grid.ts";
import { createLeaseRecord } from "../grid/index.ts";
import type { LazyWorkbook } from "../view/index.ts";
import { asDrawn } from "./as-drawn.ts";
import { installNumberDisplay } from "./install-number-display.ts";

test("cells show numbers and texts as their number formats say, with the format's colour", () => {
  const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  installNumberDisplay(runtime, { current: { file: { date1904: false } } as LazyWorkbook });
  const cells: readonly (readonly [format: string, value: number | string, text: string, color?: string])[] = [
    ["0.00;[红色]-0.00", -3, "-3.00", "#FF0000"],
    ["[Blue]0.0", 5, "5.0", "#0000FF"],
    ["[DBNum2][$-804]General", 1050, "壹仟零伍拾"],
    ['0!.0,"万"', 12345, "1.2万"],
    [";;;", 5, ""],
    ['@"部"', "市场", "市场部"],
    ['0;0;0;"甲"@', "乙", "甲乙"],
    [";;;", "甲", ""],
    ["_(* #,##0_);_(* (#,##0);_(@_)", "甲", "甲"],
    ["0.00", "甲", "甲"],
  ];
  const cellData = cells.map(([pattern, v]) => ({ 0: { v, t: typeof v === "string" ? 1 : 2, s: { n: { pattern } } } }));
  const workbook = runtime.api.createWorkbook({ id: "w", sheetOrder: ["s"], sheets: { s: { id: "s", cellData } } });
  const sheet = workbook.getActiveSheet().getSheet();
  for (const [row, [pattern, , text, color]] of cells.entries()) {
    expect(sheet.getCell(row, 0)?.v, pattern).toBe(text);
    expect(sheet.getComposedCellStyle(row, 0).cl?.rgb, pattern).toBe(color);
  }
  runtime.univer.dispose();
});

test("cells without a number format have that of their column", () => {
  const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  installNumberDisplay(runtime, { current: { file: { date1904: false } } as LazyWorkbook });
  const looks = [undefined, { bl: 1 }, { n: { pattern: "General" } }];
  const cellData = looks.map((s) => ({ 0: { v: 42855, t: CellValueType.NUMBER, ...(s && { s }) } }));
  const columnData = { 0: { s: { n: { pattern: "yyyy/m/d" } } } };
  const sheets = { s: { id: "s", cellData, columnData } };
  const sheet = runtime.api
    .createWorkbook({ id: "w", sheetOrder: ["s"], sheets })
    .getActiveSheet()
    .getSheet();
  expect(looks.map((_, row) => String(sheet.getCell(row, 0)?.v))).toEqual(["2017/4/30", "2017/4/30", "42855"]);
  runtime.univer.dispose();
});

test("a spilled result is shortened to the column's width like any other number", () => {
  const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  installNumberDisplay(runtime, { current: { file: { date1904: false } } as LazyWorkbook });
  const third = { v: 1 / 3, t: CellValueType.NUMBER };
  const workbook = runtime.api.createWorkbook({
    id: "w",
    sheetOrder: ["s"],
    sheets: { s: { id: "s", cellData: { 0: { 0: third } } } },
  });
  runtime.univer
    .__getInjector()
    .get(SheetInterceptorService)
    .intercept(INTERCEPTOR_POINT.CELL_CONTENT, {
      priority: 100,
      effect: InterceptorEffectEnum.Value,
      handler: (cell, { col }, next) => next(col === 1 ? { ...cell, ...third } : cell),
    });
  const sheet = workbook.getActiveSheet().getSheet();
  const [own, spilled] = [0, 1].map((column) => asDrawn(() => sheet.getCell(0, column)?.v));
  expect(own).toMatch(/^0\.3+$/);
  expect(spilled).toBe(own);
  runtime.univer.dispose();
});

test("the width of a column only changes how its numbers are drawn", () => {
  const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  installNumberDisplay(runtime, { current: { file: { date1904: false } } as LazyWorkbook });
  const accounting = { n: { pattern: '"¥"* #,##0.00' } };
  const cells = [{ v: 10020101 }, { v: 10020102 }, { v: 622202000012345 }, { v: 0.1 + 0.2 }, { v: 7, s: accounting }];
  const cellData = cells.map((cell) => ({ 0: { t: CellValueType.NUMBER, ...cell } }));
  const sheets = { s: { id: "s", cellData, columnData: { 0: { w: 60 } } } };
  const sheet = runtime.api.createWorkbook({ id: "w", sheetOrder: ["s"], sheets }).getActiveSheet();
  const shown = cells.map((_, row) => sheet.getRange(row, 0).getDisplayValue());
  expect(shown).toEqual(["10020101", "10020102", "622202000012345", "0.3", "¥7.00"]);
  const [first, second] = [0, 1].map((row) => asDrawn(() => sheet.getSheet().getCell(row, 0)?.v));
  expect(first).toBe("1E+07");
  expect(second).toBe(first);
  runtime.univer.dispose();
});

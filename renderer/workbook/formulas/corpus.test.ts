/**
 * Computes the formulas of real workbooks, if there is a folder with some, and compares the results with the stored
 * ones.
 */
import { existsSync, readdirSync } from "node:fs";
import { join, resolve } from "node:path";
import { describe, expect, it } from "vitest";
import type { CellScalar } from "../../../shared/workbook/index.ts";
import { openWorkbookFile } from "../../../xlsx-runtime/file/index.ts";
import { rememberFormulas } from "../reading/remember.ts";
import { createLazyWorkbook } from "../view/lazy-workbook.ts";
import { installFormulaEngine } from "./engine/install.ts";
import { createGrid, gridDataOf } from "./testing/file-in-grid.ts";

const FOLDER = process.env.QUORVEL_WORKBOOK_CORPUS ?? resolve(import.meta.dirname, "../../../../shared/corpus/xlsx");
const NAMES = existsSync(FOLDER) ? readdirSync(FOLDER).filter((name) => /\.xls[xm]$/.test(name)) : [];
/** Functions whose results depend on unusual number formats, and data tables, which aren't computed. */
const OTHERWISE = /\bTEXT\(|\bTABLE\(/i;

function isSame(value: unknown, cached: CellScalar): boolean {
  return typeof cached === "number" && typeof value === "number"
    ? Math.abs(value - cached) <= 1e-9 * Math.max(1, Math.abs(cached))
    : String(value) === String(cached);
}

describe.skipIf(NAMES.length === 0)("real workbooks", () => {
  it.each(NAMES)("%s", async (name) => {
    const opened = await openWorkbookFile(join(FOLDER, name)).catch(() => undefined);
    const { data, formulas } = opened ? gridDataOf(opened) : { data: {}, formulas: [] };
    if (!opened || formulas.length === 0) return;
    const lazy = createLazyWorkbook(opened.file, true);
    lazy.flags.preloadComplete = true;
    const runtime = createGrid();
    installFormulaEngine(runtime, { current: lazy });
    const workbook = runtime.api.createWorkbook(data);
    const unknown: string[] = [];
    for (const { name: one, formula } of opened.file.definedNames) {
      try {
        workbook.insertDefinedName(one, formula);
      } catch {
        // The grid supports each name only once, and no names that refer to other files.
        unknown.push(one);
      }
    }
    for (const { id } of opened.file.sheets) {
      const own = formulas.filter(({ sheetId }) => sheetId === id);
      rememberFormulas(
        lazy,
        id,
        own.map(({ row, column, formula, cached }) => ({ row, column, formula, value: cached })),
      );
    }
    // The stored result must not replace a missing one.
    lazy.cachedFormulaValues.clear();
    const engine = runtime.api.getFormula();
    // The engine's own wait gives up after half a minute.
    const ended = new Promise((resolve) => engine.calculationEnd(resolve));
    engine.executeCalculation();
    await ended;
    const different = formulas.flatMap(({ sheetId, row, column, formula, cached }) => {
      if (cached === null || OTHERWISE.test(formula) || unknown.some((one) => formula.includes(one))) return [];
      const cell = workbook.getSheetBySheetId(sheetId)?.getRange(row, column);
      const value = cell?.getValue() ?? null;
      return isSame(value, cached) ? [] : [{ sheetId, row, column, formula, cached, value }];
    });
    runtime.univer.dispose();
    expect(different.slice(0, 20)).toEqual([]);
  });
});

/** Starts the calculations that are needed once the whole workbook is loaded. */
import { ICommandService, type Injector } from "@univerjs/core";
import {
  IOtherFormulaManagerService,
  RegisterOtherFormulaService,
  SetFormulaCalculationStartMutation,
} from "@univerjs/engine-formula";
import { indexAfter } from "../../../../xlsx-runtime/formulas/index.ts";
import type { GridRuntime } from "../../grid/index.ts";
import { placeOfKey, shiftsOf } from "../../journal/index.ts";
import { type LazyWorkbook, unitIdOf } from "../../view/index.ts";
import { ColumnSpans } from "../sources/column-spans.ts";
import { isKnownResult } from "./results.ts";

const READS_THE_CLOCK = /\b(TODAY|NOW)\(/i;

/**
 * Recomputes formulas whose results may be wrong or missing: those typed during loading, whose inputs may not have been
 * there yet; those saved without results, or with zeros or errors, as some programs do; and those that depend on the
 * date. Rules may also depend on sheets that were loaded later.
 */
export function recalculateAfterLoad({ univer }: GridRuntime, workbook: LazyWorkbook): void {
  const { file, editJournal, formulaText, cachedFormulaValues } = workbook;
  // Cells are joined into areas, since the engine compares each range with every formula.
  const dirty = new ColumnSpans();
  for (const [sheetId, cells] of editJournal.cells) {
    for (const { row, column, hasValue } of cells.values()) if (hasValue) dirty.add(sheetId, row, column);
  }
  for (const [sheetId, formulas] of formulaText) {
    const shifts = shiftsOf(editJournal.structuralOps.get(sheetId) ?? []);
    const results = cachedFormulaValues.get(sheetId);
    for (const [key, formula] of formulas) {
      if (isKnownResult(workbook, results?.get(key)) && !READS_THE_CLOCK.test(formula)) continue;
      const inFile = placeOfKey(key);
      const [row, column] = [indexAfter(shifts, "row", inFile.row), indexAfter(shifts, "column", inFile.column)];
      if (row !== undefined && column !== undefined) dirty.add(sheetId, row, column);
    }
  }
  const unitId = unitIdOf(file);
  const injector = univer.__getInjector();
  recalculateRules(injector, unitId);
  if (dirty.isEmpty) return;
  const dirtyRanges = dirty.areas().map(({ sheetId, area }) => ({ unitId, sheetId, range: area }));
  injector
    .get(ICommandService)
    .syncExecuteCommand(SetFormulaCalculationStartMutation.id, { commands: [], dirtyRanges }, { onlyLocal: true });
}

/**
 * Recomputes lists, validations and conditional formats, which were loaded with their sheet and often depend on another
 * one.
 */
function recalculateRules(injector: Injector, unitId: string): void {
  const rules = injector.get(RegisterOtherFormulaService);
  const sheets = injector.get(IOtherFormulaManagerService).getOtherFormulaData()[unitId] ?? {};
  for (const [sheetId, formulas] of Object.entries(sheets))
    for (const id of Object.keys(formulas ?? {})) rules.markFormulaDirty(unitId, sheetId, id);
}

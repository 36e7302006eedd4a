/** What the engine has to compute once the whole workbook is in the grid. */
import { ICommandService } from "@univerjs/core";
import { SetFormulaCalculationStartMutation } from "@univerjs/engine-formula";
import { indexAfter } from "../../../../xlsx-runtime/formulas/index.ts";
import type { GridRuntime } from "../../grid/index.ts";
import { shiftsOf } from "../../journal/index.ts";
import { type LazyWorkbook, unitIdOf } from "../../view/index.ts";
import { ColumnSpans } from "../sources/column-spans.ts";

const READS_THE_CLOCK = /\b(TODAY|NOW)\(/i;

/**
 * What was typed while the workbook was loading may have been computed without its sources, some programs write formulas
 * without their results or with zeros for them, and the date has changed.
 */
export function recalculateAfterLoad({ univer }: GridRuntime, workbook: LazyWorkbook): void {
  const { file, editJournal, formulaText, cachedFormulaValues } = workbook;
  // A range for each cell would make the engine compare every one of them with every formula.
  const dirty = new ColumnSpans();
  for (const [sheetId, cells] of editJournal.cells) {
    for (const { row, column, hasValue } of cells.values()) if (hasValue) dirty.add(sheetId, row, column);
  }
  for (const [sheetId, formulas] of formulaText) {
    const shifts = shiftsOf(editJournal.structuralOps.get(sheetId) ?? []);
    const results = cachedFormulaValues.get(sheetId);
    for (const [key, formula] of formulas) {
      const isKnown = !file.calculateOnLoad && (results?.get(key) ?? null) !== null;
      if (isKnown && !READS_THE_CLOCK.test(formula)) continue;
      const [fileRow = 0, fileColumn = 0] = key.split(":").map(Number);
      const [row, column] = [indexAfter(shifts, "row", fileRow), indexAfter(shifts, "column", fileColumn)];
      if (row !== undefined && column !== undefined) dirty.add(sheetId, row, column);
    }
  }
  if (dirty.isEmpty) return;
  const unitId = unitIdOf(file);
  const dirtyRanges = dirty.areas().map(({ sheetId, area }) => ({ unitId, sheetId, range: area }));
  univer
    .__getInjector()
    .get(ICommandService)
    .syncExecuteCommand(SetFormulaCalculationStartMutation.id, { commands: [], dirtyRanges }, { onlyLocal: true });
}

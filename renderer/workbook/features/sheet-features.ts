/**
 * Loads rules, filters and other features of a whole sheet into the grid. This happens with the first complete read of
 * the sheet.
 */
import { SetSheetsFilterRangeMutation } from "@univerjs/sheets-filter";
import { getOrCreate } from "../../../shared/index.ts";
import { areaAddress, type CellArea, parseAreas } from "../../../shared/workbook/index.ts";
import { applyMutation, type GridRuntime, whileWritingFile } from "../grid/index.ts";
import { cellKey, mapAreaToCurrent, mapRangeToCurrent } from "../journal/index.ts";
import type { ScreenRead } from "../reading/index.ts";
import { type LazyWorkbook, unitIdOf } from "../view/index.ts";
import { installFileConditionalFormats } from "./conditional-formats/install-rules.ts";
import { filteredTable } from "./filters/filtered-table.ts";
import { installValidations } from "./validations/file-validations.ts";

/**
 * Remembers the features of a sheet from the first answer. Later answers are ignored, since the view may have changed
 * them by then.
 */
function remember(lazy: LazyWorkbook, sheetId: string, { raw }: ScreenRead): void {
  const ops = lazy.editJournal.structuralOps.get(sheetId) ?? [];
  getOrCreate(lazy.sheetProtections, sheetId, () => raw.sheetProtection ?? { protected: false, hasPassword: false });
  getOrCreate(lazy.sheetPageBreaks, sheetId, () => ({ rowBreaks: [...raw.rowBreaks], colBreaks: [...raw.colBreaks] }));
  getOrCreate(lazy.sheetProtectedRanges, sheetId, () =>
    raw.protectedRanges.map((range) => ({
      ...range,
      sqref: parseAreas(range.sqref)
        .flatMap((area) => mapRangeToCurrent(area, ops))
        .map(areaAddress)
        .join(" "),
    })),
  );
}

/**
 * Installs the filter of a sheet, or that of its first table with headings. It must be called within
 * `whileWritingFile`.
 */
function installFilter(runtime: GridRuntime, lazy: LazyWorkbook, sheetId: string, ofSheet: CellArea | null): void {
  if (lazy.appliedFilterSheets.has(sheetId)) return;
  const table = filteredTable(lazy, sheetId);
  // Totals don't belong to the filter, which would hide and sort them with the records.
  const inFile = ofSheet ?? (table && { ...table.range, endRow: table.range.endRow - (table.totalsRowCount ?? 0) });
  const range = inFile && mapAreaToCurrent(lazy.editJournal.structuralOps.get(sheetId) ?? [], inFile);
  if (!range) return;
  lazy.appliedFilterSheets.add(sheetId);
  lazy.filterOrigins.set(sheetId, { origin: ofSheet ? "worksheet" : "table", range: inFile });
  applyMutation(runtime, SetSheetsFilterRangeMutation.id, { unitId: unitIdOf(lazy.file), subUnitId: sheetId, range });
}

export function installSheetFeatures(
  runtime: GridRuntime,
  lazy: LazyWorkbook,
  sheetId: string,
  read: ScreenRead,
): void {
  const edited = lazy.editJournal.hyperlinks.get(sheetId);
  const links = getOrCreate(lazy.hyperlinkTargets, sheetId, () => new Map());
  for (const { row, column, target } of read.screen.hyperlinks) {
    const key = cellKey(row, column);
    if (!edited?.has(key)) links.set(key, target);
  }
  const { raw } = read;
  if (!raw.indexingComplete) return;
  remember(lazy, sheetId, read);
  whileWritingFile(() => {
    const steps = [
      () => installFilter(runtime, lazy, sheetId, raw.autoFilter),
      () => installValidations(runtime, lazy, sheetId, raw.dataValidations),
      () => void installFileConditionalFormats(runtime, lazy, sheetId, raw.conditionalRules),
    ];
    for (const step of steps)
      try {
        step();
      } catch (error) {
        console.warn("[xlsx] a feature of the file is not shown", error);
      }
  });
}

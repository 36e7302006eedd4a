import { writeZip } from "../../../ooxml/index.ts";
import type { WorkbookCellEdit, WorkbookSavePayload } from "../../../shared/workbook/index.ts";
import type { OpenedWorkbook } from "../open.ts";
import { applyNames } from "./book/names.ts";
import { addSheet } from "./book/new-sheets.ts";
import { formerAfter } from "./book/removed-sheets.ts";
import { activateTab, arrangeTabs, renameAndRemove } from "./book/tabs.ts";
import { applyTheme } from "./book/theme.ts";
import { settleArrays } from "./cells/arrays.ts";
import { gatherCellChanges } from "./cells/changes.ts";
import { writeSheet } from "./cells/rows.ts";
import { BOOK_ORDER, beginDraft, type Draft, sheetOf } from "./draft/draft.ts";
import { refuse } from "./draft/errors.ts";
import type { FormerParts } from "./draft/removed-paths.ts";
import { applyChartEdit } from "./drawings/charts.ts";
import { applyVisuals } from "./drawings/visuals.ts";
import { applyPivots } from "./pivots/pivots.ts";
import { applyConditionalFormats } from "./rules/conditional-formats.ts";
import { applyValidations } from "./rules/validations.ts";
import { applyFilter } from "./sheets/filter.ts";
import { applyLinkEdits } from "./sheets/links.ts";
import { applyNotes } from "./sheets/notes.ts";
import { applyPageSetup } from "./sheets/page-setup.ts";
import { applyProtection } from "./sheets/protection.ts";
import { applySparklines } from "./sheets/sparklines.ts";
import { applyStructuralOps } from "./sheets/structure.ts";
import { qualifyTableFormulas, settleCalculatedColumns } from "./sheets/table-formulas.ts";
import { detachMovingTables, growTables, replaceTables } from "./sheets/tables.ts";
import { renewThreadIds } from "./sheets/threads.ts";
import { settleSlicers, slicerTies } from "./slicers/settling.ts";

export interface SavedWorkbook {
  readonly bytes: Uint8Array;
  /** The entries that were changed. All others are copied in their compressed form. */
  readonly touchedEntries: string[];
  /** Maps the sheet ids in the records to those in the saved file. */
  readonly sheetIdMap: { sourceSheetId: string; candidateSheetId: string }[];
  /** The removed parts to pass on when the saved file is opened. */
  readonly former: FormerParts;
}

function applyRecords(draft: Draft, records: WorkbookSavePayload, moreEdits: Iterable<WorkbookCellEdit>): void {
  for (const op of records.sheetOps) if ("name" in op) addSheet(draft, op);
  growTables(draft, records);
  const ties = slicerTies(draft);
  const movingTables = detachMovingTables(draft, records);
  applyStructuralOps(draft, records.structuralOps);
  renameAndRemove(draft, records);
  gatherCellChanges(draft, records, moreEdits);
  applyLinkEdits(draft, records.hyperlinkEdits);
  for (const state of records.noteStates) applyNotes(draft, state);
  for (const op of records.sheetOps)
    if (op.kind === "duplicate-sheet") renewThreadIds(draft, sheetOf(draft, op.sheetId));
  for (const state of records.cfStates) applyConditionalFormats(draft, state);
  for (const state of records.dvStates) applyValidations(draft, state);
  for (const state of records.pageSetupStates) applyPageSetup(draft, state);
  applyProtection(draft, records);
  replaceTables(draft, records, movingTables);
  for (const state of records.filterStates) applyFilter(draft, state);
  for (const edit of records.chartEdits) applyChartEdit(draft, edit);
  applyVisuals(draft, records);
  for (const group of records.sparklineAdditions) applySparklines(draft, group);
  applyPivots(draft, records);
  if (records.sheetOps.length > 0) arrangeTabs(draft, records.sheetOrder);
  if (records.activeSheetId) activateTab(draft, records.activeSheetId);
  if (records.definedNamesState) applyNames(draft, records.definedNamesState);
  if (records.themeState) applyTheme(draft, records.themeState);
  settleSlicers(draft, ties);
}

function settleCalculation({ parts, book, bookPath, sheets, chainIsStale, resultsAreStale }: Draft): void {
  if (chainIsStale) parts.unlink(bookPath, ({ kind }) => kind === "calcChain");
  const hasFormulas = chainIsStale || sheets.some(({ xml }) => xml.rows.some(({ hasFormula }) => hasFormula));
  if (resultsAreStale && hasFormulas) book.ensure("calcPr", BOOK_ORDER).set({ fullCalcOnLoad: 1 });
}

/**
 * Applies the checked records of a save to an opened file, and returns the new file. The opened file isn't changed, and
 * nothing is written to disk. `moreEdits` has further edits, if there are too many for the list in the records.
 */
export async function saveWorkbookFile(
  opened: OpenedWorkbook,
  records: WorkbookSavePayload,
  moreEdits: Iterable<WorkbookCellEdit> = [],
): Promise<SavedWorkbook> {
  if (records.editsTransferId) refuse("The edits of a transfer must be spliced into the save first.");
  const draft = beginDraft(opened);
  applyRecords(draft, records, moreEdits);
  const sheets = draft.sheets.filter(({ removed }) => !removed);
  for (const sheet of sheets) {
    qualifyTableFormulas(draft, sheet);
    settleCalculatedColumns(draft, sheet);
    settleArrays(draft, sheet);
    writeSheet(draft, sheet);
  }
  draft.strings.write();
  settleCalculation(draft);
  const { entries, touched } = draft.parts.finish();
  const sheetIdMap = sheets.map(({ id, entry }, at) => ({
    sourceSheetId: id,
    candidateSheetId: `sheet-${entry.attr("sheetId") ?? at + 1}`,
  }));
  return { bytes: await writeZip(entries), touchedEntries: touched, sheetIdMap, former: formerAfter(draft, records) };
}

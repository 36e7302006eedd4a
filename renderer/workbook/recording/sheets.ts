/** Records added, removed, renamed, hidden and moved sheets. */
import { BooleanNumber, type IWorksheetData } from "@univerjs/core";
import {
  type IInsertSheetMutationParams,
  InsertSheetMutation,
  type IRemoveSheetMutationParams,
  type ISetFrozenMutationParams,
  type ISetTabColorMutationParams,
  type ISetWorksheetHideMutationParams,
  type ISetWorksheetNameMutationParams,
  type ISetWorksheetOrderMutationParams,
  type IToggleGridlinesMutationParams,
  RemoveSheetMutation,
  SetFrozenMutation,
  SetTabColorMutation,
  SetWorksheetHideMutation,
  SetWorksheetNameMutation,
  SetWorksheetOrderMutation,
  SetWorksheetRightToLeftMutation,
  ToggleGridlinesMutation,
} from "@univerjs/sheets";
import { maxOf } from "../../../shared/index.ts";
import {
  addTo,
  changeOf,
  hexColor,
  type JournalChange,
  joined,
  type PageSetup,
  recordSheetAdded,
  removedSheet,
  restoreEntries,
  type SheetId,
  setEntry,
  sheetInFile,
  sheetNames,
} from "../journal/index.ts";
import { type LazyWorkbook, storedTables, storedVisuals } from "../view/index.ts";
import { recordArea, recordShorterSpans } from "./cells.ts";
import { renameInJournal } from "./named-sheets.ts";
import { type CopiedSheet, type NamedRecorder, type Recording, recorderOf } from "./recorder.ts";
import { recordLayout } from "./structure.ts";

function copiedContent(state: LazyWorkbook, { sheetId, tableNames }: CopiedSheet) {
  return {
    sourceName: sheetNames(state).get(sheetId) ?? "",
    tables: { stored: storedTables(state, sheetId), names: tableNames },
    visuals: storedVisuals(state).filter((visual) => visual.sheetId === sheetId),
    pivotPaths: sheetInFile(state, sheetId)?.pivotTables.map(({ path }) => path) ?? [],
  };
}

/** Copies what the page knows about a sheet of the file to the sheet's copy. */
function copyStoredFeatures(state: LazyWorkbook, source: SheetId, copy: SheetId): void {
  const { sheetPageBreaks, sheetProtections, hyperlinkTargets, filterOrigins, editJournal } = state;
  const filter = filterOrigins.get(source);
  if (filter) filterOrigins.set(copy, filter);
  const [breaks, protection] = [sheetPageBreaks.get(source), sheetProtections.get(source)];
  const [links, wanted] = [hyperlinkTargets.get(source), editJournal.sheetProtection.get(source)];
  if (breaks) sheetPageBreaks.set(copy, breaks);
  if (protection) sheetProtections.set(copy, protection);
  if (links) hyperlinkTargets.set(copy, new Map(links));
  if (wanted) editJournal.sheetProtection.set(copy, wanted);
  // Changed features of the source are marked on the copy, too. Otherwise, a save would copy them from the file.
  const { filterDirty, cfDirty, dvDirty, noteDirty } = editJournal;
  for (const dirty of [filterDirty, cfDirty, dvDirty, noteDirty]) if (dirty.has(source)) dirty.add(copy);
}

function recordInserted({ sheet }: IInsertSheetMutationParams, recording: Recording): JournalChange | undefined {
  const journal = recording.state.editJournal;
  const { id, name } = sheet;
  if (!id) return undefined;
  const { copied } = recording;
  const source = copied?.sheetId;
  const isBack = journal.sheets.removed.has(id);
  const place = journal.sheets.removed.get(id);
  const former = recording.takesOver && !isBack ? removedSheet(journal, id) : undefined;
  const added = changeOf(
    () => {
      if (former) journal.sheets.added.set(id, { name: name ?? id, formerId: former.hostId });
      else {
        const content = copied && copiedContent(recording.state, copied);
        recordSheetAdded(journal, id, name ?? id, source, content);
        if (source !== undefined) copyStoredFeatures(recording.state, source, id);
      }
    },
    () => journal.sheets.removed.set(id, place),
  );
  if (isBack || source !== undefined) return added;
  // A chart sheet has neither cells nor rules. Records of these would prevent all further saves.
  if (former?.metadata?.hasNoCells) return joined([added, restoreEntries(recording.state, id, former)]);
  const { cellData = {} } = sheet;
  const rows = Object.keys(cellData).map(Number);
  const columns = Object.values(cellData).flatMap((cells) => Object.keys(cells ?? {}).map(Number));
  const area = { startRow: 0, endRow: maxOf(rows, 0), startColumn: 0, endColumn: maxOf(columns, 0) };
  const cells = rows.length > 0 ? recordArea(recording, id, area) : undefined;
  return joined([
    added,
    ...(cells ? [cells] : []),
    // A sheet that a save has removed from the file is restored with everything that it had.
    ...(former ? [restoreEntries(recording.state, id, former)] : []),
    ...(recording.takesOver ? [recordLayout(recording, id, sheet), ...recordFeatures(recording, id, sheet)] : []),
  ]);
}

/** Marks rules, filters and notes of a sheet as changed. A save reads them from the grid. */
function recordFeatures(recording: Recording, sheetId: SheetId, sheet: Partial<IWorksheetData>): JournalChange[] {
  const { filterDirty, cfDirty, dvDirty, noteDirty } = recording.state.editJournal;
  const { freeze, showGridlines, rightToLeft } = sheet;
  const [frozenRows, frozenColumns] = [Math.max(0, freeze?.startRow ?? 0), Math.max(0, freeze?.startColumn ?? 0)];
  return [
    ...[filterDirty, cfDirty, dvDirty, noteDirty].map((dirty) => addTo(dirty, sheetId)),
    setPageSetup(recording, sheetId, {
      ...(frozenRows + frozenColumns > 0 && { frozenRows, frozenColumns }),
      showGridlines: showGridlines !== BooleanNumber.FALSE,
      rightToLeft: rightToLeft === BooleanNumber.TRUE,
    }),
  ];
}

function setPageSetup({ state }: Recording, sheetId: SheetId, setup: PageSetup): JournalChange {
  const { pageSetup } = state.editJournal;
  return setEntry(pageSetup, sheetId, { ...pageSetup.get(sheetId), ...setup });
}

export const SHEET_RECORDERS: readonly NamedRecorder[] = [
  recorderOf<IInsertSheetMutationParams>(InsertSheetMutation, recordInserted),
  recorderOf<IRemoveSheetMutationParams>(RemoveSheetMutation, ({ subUnitId }, recording) => {
    const { removed } = recording.state.editJournal.sheets;
    const before = recording.formerSheets;
    const place = before[before.findIndex(({ id }) => id === subUnitId) - 1]?.id;
    const gone = changeOf(
      () => removed.set(subUnitId, place),
      () => removed.delete(subUnitId),
    );
    return joined([
      renameInJournal(recording, subUnitId, undefined),
      gone,
      ...recordShorterSpans(recording, subUnitId),
    ]);
  }),
  recorderOf<ISetWorksheetNameMutationParams>(SetWorksheetNameMutation, ({ subUnitId, name }, recording) => {
    const references = renameInJournal(recording, subUnitId, name);
    return joined([references, setEntry(recording.state.editJournal.sheets.renamed, subUnitId, name)]);
  }),
  recorderOf<ISetWorksheetHideMutationParams>(SetWorksheetHideMutation, ({ subUnitId, hidden }, { state }) =>
    setEntry(state.editJournal.sheets.hidden, subUnitId, hidden === BooleanNumber.TRUE),
  ),
  recorderOf<ISetTabColorMutationParams>(SetTabColorMutation, ({ subUnitId, color }, { state }) =>
    setEntry(state.editJournal.sheets.tabColors, subUnitId, hexColor(color ? { rgb: color } : null)),
  ),
  recorderOf<ISetWorksheetOrderMutationParams>(SetWorksheetOrderMutation, (_, { state }) => {
    const { sheets } = state.editJournal;
    const before = sheets.orderDirty;
    return changeOf(
      () => {
        sheets.orderDirty = true;
      },
      () => {
        sheets.orderDirty = before;
      },
    );
  }),
  // Frozen panes are stored as a number of rows and columns, so a save doesn't adjust them when rows are inserted or
  // removed among them.
  recorderOf<ISetFrozenMutationParams>(SetFrozenMutation, (params, recording) => {
    const { subUnitId, startRow, startColumn, xSplit, ySplit } = params;
    const frozenRows = ySplit > 0 ? Math.max(0, startRow) : 0;
    const frozenColumns = xSplit > 0 ? Math.max(0, startColumn) : 0;
    return setPageSetup(recording, subUnitId, { frozenRows, frozenColumns });
  }),
  recorderOf<IToggleGridlinesMutationParams>(ToggleGridlinesMutation, ({ subUnitId, showGridlines }, recording) =>
    setPageSetup(recording, subUnitId, { showGridlines: showGridlines === BooleanNumber.TRUE }),
  ),
  recorderOf<{ readonly subUnitId: SheetId; readonly rightToLeft: BooleanNumber }>(
    SetWorksheetRightToLeftMutation,
    ({ subUnitId, rightToLeft }, recording) =>
      setPageSetup(recording, subUnitId, { rightToLeft: rightToLeft === BooleanNumber.TRUE }),
  ),
];

/** Records in the journal what a pivot table of the file shows, so that a save writes it. */
import {
  areaAddress,
  type CellArea,
  type PivotShown,
  type WorkbookPivotAdd,
  type WorkbookPivotDefinition,
} from "../../../shared/workbook/index.ts";
import type { PivotRefreshUpdate } from "../journal/index.ts";
import { type FilePivot, filePivots, type LazyWorkbook, type PivotSource, sourceOf } from "../view/index.ts";
import type { OpenedPivot } from "./open-pivot.ts";
import { dimensionFields } from "./recompute/lines.ts";
import { recordShowing, relayoutUpdate } from "./records.ts";

const hiddenOf = ({ fieldItems }: WorkbookPivotDefinition, field: number) =>
  (fieldItems[field] ?? []).flatMap(({ hidden }, at) => (hidden ? at : []));

const LAYOUT = ["rowFields", "colFields", "pageFields", "dataFields", "filters"] as const;

/** Whether the change chose other fields, or other ways to summarise them. */
export const hasNewLayout = (before: WorkbookPivotDefinition, next: WorkbookPivotDefinition) =>
  LAYOUT.some((part) => before[part] !== next[part]);

export function shownBy(definition: WorkbookPivotDefinition, withLayout: boolean): PivotShown {
  const { fields, fieldItems, rowLines, colLines } = definition;
  const { rowFields, colFields, pageFields, dataFields, filters, forms, firstDataRow, firstDataCol } = definition;
  const layout = {
    rowFields,
    colFields,
    pageFields,
    dataFields,
    filters,
    ...(forms && { forms }),
    fieldNames: fields.map(({ name }) => name),
  };
  const members = dimensionFields(definition).map((field) => ({
    field,
    sharedItems: fields[field]?.sharedItems ?? [],
    items: (fieldItems[field] ?? []).flatMap(({ x }) => x ?? []),
  }));
  const tabular = rowFields.filter((field) => forms?.[field]?.outline === false);
  return { tabular, fields: members, rowLines, colLines, firstDataRow, firstDataCol, ...(withLayout && { layout }) };
}

/**
 * The members hidden by hand, for each field where a save has to write them. Members that a filter hides are not
 * listed.
 */
export function hiddenItemsOf(
  before: WorkbookPivotDefinition,
  next: WorkbookPivotDefinition,
  known: PivotRefreshUpdate["hiddenItems"] = [],
): PivotRefreshUpdate["hiddenItems"] {
  const fields = next.fields.flatMap((_, field) => {
    if (next.filters.some((filter) => filter.field === field)) return [];
    const items = hiddenOf(next, field);
    const isChanged = items.join() !== hiddenOf(before, field).join();
    return isChanged || known.some((one) => one.field === field) ? { field, items } : [];
  });
  return fields.length > 0 ? fields : undefined;
}

/**
 * Undo and redo of a pivot table's change once a save has written it into the file. Putting back the old journal entry
 * would no longer be enough, so these write the complete state into the journal. Undoing and redoing other steps may
 * also have left the table in the journal as one to add or to lay out again; then that record is changed.
 */
export function changeAfterSave(
  state: LazyWorkbook,
  { pivot: { path: itsPath, sheetId, location, source }, definition }: OpenedPivot,
  next: WorkbookPivotDefinition,
  area: CellArea,
): { redo(): void; undo(): void } {
  const before = filePivots(state).find(({ path }) => path === itsPath);
  const sourceBefore = source && before && sourceOf(state, before, definition);
  let former: WorkbookPivotAdd | undefined;
  const { pivotAdds, pivotRefreshUpdates, pivotCacheRefresh } = state.editJournal;
  function writeJournal(
    [from, to]: readonly [CellArea, CellArea],
    shown: WorkbookPivotDefinition,
    newSource: PivotSource | undefined,
    recorded: typeof changedRecord,
  ): void {
    const isHere = (one: Pick<FilePivot, "sheetId" | "location">) =>
      one.sheetId === sheetId && areaAddress(one.location) === areaAddress(from);
    const added = pivotAdds.findIndex(isHere);
    const record = pivotAdds[added];
    if (record) pivotAdds[added] = recorded(record);
    const stored = filePivots(state).find(isHere);
    if (record || !stored) return;
    const { path, cachePath, relayout } = stored;
    state.pivotDefinitions.set(path, shown);
    if (cachePath === null) return;
    pivotCacheRefresh.add(cachePath);
    const { asOpened, shown: shownInJournal } = pivotRefreshUpdates.get(path) ?? {};
    const withLayout = shownInJournal?.layout !== undefined || hasNewLayout(definition, next);
    const hiddenItems = dimensionFields(shown)
      .filter((field) => !shown.filters.some((filter) => filter.field === field))
      .map((field) => ({ field, items: hiddenOf(shown, field) }));
    pivotRefreshUpdates.set(
      path,
      relayout
        ? relayoutUpdate({ path, cachePath }, recorded(relayout))
        : {
            cachePath,
            sheetId,
            newOutputRef: areaAddress(to),
            hiddenItems,
            shown: shownBy(shown, withLayout),
            ...(asOpened && { asOpened, removePivotPath: path }),
            ...(newSource && { source: newSource }),
          },
    );
  }
  function changedRecord(record: WorkbookPivotAdd): WorkbookPivotAdd {
    former = record;
    const shown = recordShowing(record, next, area);
    return source ? { ...shown, sourceSheetId: source.sheetId, sourceArea: source.area } : shown;
  }
  const restoredRecord = (record: WorkbookPivotAdd) => former ?? { ...record, location };
  return {
    redo: () => writeJournal([location, area], next, source, changedRecord),
    undo: () => writeJournal([area, location], definition, sourceBefore, restoredRecord),
  };
}

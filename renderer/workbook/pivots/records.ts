/** The pivot tables that the journal describes as a whole: new ones, and those of the file that got another layout. */
import type { FWorksheet } from "@univerjs/sheets/facade";
import { areaAddress, type WorkbookPivotAdd } from "../../../shared/workbook/index.ts";
import { type PlanTarget, replaceInJournal, setJournalEntry } from "../agents/applying/target.ts";
import type { LazyWorkbook } from "../loader/lazy-workbook.ts";
import { type HiddenMembers, type PivotPlan, SHARE_FORMAT } from "./compute.ts";

/** Where a pivot table lies in the file. */
export interface PivotPart {
  readonly path: string;
  readonly cachePath: string;
}

export interface RecordedPivot {
  readonly record: WorkbookPivotAdd;
  readonly part?: PivotPart;
}

export function recordedPivots({ editJournal }: Pick<LazyWorkbook, "editJournal">): RecordedPivot[] {
  const relaid = [...editJournal.pivotRefreshUpdates].flatMap(([path, { cachePath, relayout }]) =>
    relayout ? [{ record: relayout, part: { path, cachePath } }] : [],
  );
  return [...editJournal.pivotAdds.map((record) => ({ record })), ...relaid];
}

export function recordPivot(target: PlanTarget, record: WorkbookPivotAdd, before?: Partial<RecordedPivot>): void {
  const { pivotAdds, pivotRefreshUpdates } = target.state.editJournal;
  const { part } = before ?? {};
  if (!part) {
    replaceInJournal(target, pivotAdds, before?.record, record);
    return;
  }
  const { path, cachePath } = part;
  setJournalEntry(target, pivotRefreshUpdates, path, {
    cachePath,
    sheetId: record.sheetId,
    newOutputRef: areaAddress(record.location),
    relayout: record,
    // Names the table among those that share its cache.
    removePivotPath: path,
  });
}

/** Shares are shown as such without anybody's asking, and only for as long as they are shares. */
export function isOwnFormat(numFmt: string | undefined, showDataAs: string | undefined): numFmt is string {
  return Boolean(numFmt) && numFmt !== "General" && !(showDataAs && numFmt === SHARE_FORMAT);
}

/** Whoever formats the first value of a column means all of them, and those to come. */
export function withFormatsOfCells(sheet: FWorksheet, record: WorkbookPivotAdd): WorkbookPivotAdd {
  const { location, rowFieldIndices, rowLines = [] } = record;
  const row = location.endRow - rowLines.length;
  const column = location.startColumn + rowFieldIndices.length;
  const values = record.values.map((value, at) => {
    const numFmt = sheet.getRange(row, column + at).getCellStyleData("cell")?.n?.pattern;
    return isOwnFormat(numFmt, value.showDataAs) ? { ...value, numFmt } : value;
  });
  return { ...record, values };
}

export function planOf(record: WorkbookPivotAdd): PivotPlan {
  const { rowFieldIndices, columnFieldIndices, pageFieldIndices, values, groupings, filters } = record;
  return {
    rowFieldIndices,
    values,
    ...(columnFieldIndices && { columnFieldIndices }),
    ...(pageFieldIndices && { pageFieldIndices }),
    ...(groupings && { groupings }),
    ...(filters && { filters }),
  };
}

/** What no filter hides was hidden by hand. */
export function leftOutOf(record: WorkbookPivotAdd): HiddenMembers {
  const { filters = [], rowFieldIndices, columnFieldIndices = [] } = record;
  const axes = [
    { fields: rowFieldIndices, items: record.rowLevelItems ?? [record.rowItems], hidden: record.rowHiddenItems },
    { fields: columnFieldIndices, items: record.colLevelItems ?? [], hidden: record.colHiddenItems },
  ];
  return new Map(
    axes.flatMap(({ fields, items, hidden = [] }) =>
      fields.flatMap((field, level) => {
        const labels = (hidden[level] ?? []).flatMap((member) => items[level]?.[member] ?? []);
        const isFiltered = filters.some((filter) => filter.field === field);
        return labels.length > 0 && !isFiltered ? [[field, new Set(labels)] as const] : [];
      }),
    ),
  );
}

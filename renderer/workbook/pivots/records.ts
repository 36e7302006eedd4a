/** The pivot tables that the journal describes completely: new ones, and those of the file that got a new layout. */
import type { FWorksheet } from "@univerjs/sheets/facade";
import {
  areaAddress,
  type CellArea,
  isSameArea,
  type WorkbookPivotAdd,
  type WorkbookPivotDefinition,
} from "../../../shared/workbook/index.ts";
import { acrossSaves, type EditJournal, type PivotRefreshUpdate } from "../journal/index.ts";
import { changeJournal, type PlanTarget } from "../plans/index.ts";
import { filePivots, type LazyWorkbook } from "../view/index.ts";
import { type HiddenMembers, isOwnFormat, type PivotPlan } from "./compute.ts";
import { AGGREGATIONS } from "./dialog/specification.ts";
import { memberText, VALUES_FIELD } from "./recompute/members.ts";
import { PivotRefusal } from "./refusal.ts";
import { t } from "./texts.ts";

/** The parts of the file that hold a pivot table and its cache. */
interface PivotPart {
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

export const relayoutUpdate = ({ path, cachePath }: PivotPart, record: WorkbookPivotAdd): PivotRefreshUpdate => ({
  cachePath,
  sheetId: record.sheetId,
  newOutputRef: areaAddress(record.location),
  relayout: record,
  // Several pivot tables may share the cache, so the path says which one is replaced.
  removePivotPath: path,
});

/** Makes the next save give a pivot table of the file the layout of record `to`, or remove it if there is none. */
export function replaceStored(
  { pivotRefreshUpdates }: EditJournal,
  { path, cachePath }: PivotPart,
  { sheetId, location }: Pick<WorkbookPivotAdd, "sheetId" | "location">,
  to: WorkbookPivotAdd | undefined,
): void {
  const removal = { cachePath, sheetId, newOutputRef: areaAddress(location), removePivotPath: path };
  pivotRefreshUpdates.set(path, to ? relayoutUpdate({ path, cachePath }, to) : removal);
}

/**
 * The pending removal of this table, left by an undo after a save. The file still has the table until the next save.
 */
function removalOf({ editJournal }: LazyWorkbook, { sheetId, location }: WorkbookPivotAdd): PivotPart | undefined {
  for (const [path, update] of editJournal.pivotRefreshUpdates) {
    const isRemoval = update.removePivotPath !== undefined && !update.relayout && !update.asOpened;
    if (isRemoval && update.sheetId === sheetId && update.newOutputRef === areaAddress(location))
      return { path, cachePath: update.cachePath };
  }
  return undefined;
}

type PivotPlace = Pick<WorkbookPivotAdd, "sheetId" | "location">;

const isSamePlace = (one: PivotPlace, other: PivotPlace) =>
  one.sheetId === other.sheetId && isSameArea(one.location, other.location);

/**
 * Replaces record `from` by `to` after a save may have written `from` into the file. Without `to`, the table is
 * removed.
 */
function swapAfterSave(
  state: LazyWorkbook,
  from: WorkbookPivotAdd | undefined,
  to: WorkbookPivotAdd | undefined,
): void {
  const { pivotAdds, pivotRefreshUpdates } = state.editJournal;
  const isFrom = (one: PivotPlace) => from !== undefined && isSamePlace(one, from);
  const added = pivotAdds.findIndex(isFrom);
  const stored = filePivots(state).find(isFrom);
  const removed = !from && to && removalOf(state, to);
  if (added >= 0) pivotAdds.splice(added, 1, ...(to ? [to] : []));
  else if (removed) pivotRefreshUpdates.set(removed.path, relayoutUpdate(removed, to));
  else if (stored && stored.cachePath !== null) {
    const { path, cachePath } = stored;
    replaceStored(state.editJournal, { path, cachePath }, stored, to);
  } else if (to) pivotAdds.push(to);
}

/** The pivot table that a new one replaces. */
export interface ReplacedPivot extends Partial<RecordedPivot> {
  readonly sheetId: string;
  readonly location: CellArea;
  /** The fields that it has so far. */
  readonly fieldNames?: readonly string[];
  /** The members hidden by hand, by field name, since another source may have its fields in another order. */
  readonly leftOut?: ReadonlyMap<string, ReadonlySet<string>>;
}

export function recordPivot(target: PlanTarget, record: WorkbookPivotAdd, before?: ReplacedPivot): void {
  const { state } = target;
  const { editJournal, pivotDefinitions } = state;
  const { pivotAdds, pivotRefreshUpdates } = editJournal;
  const { part, record: former } = before ?? {};
  const swap = (from: WorkbookPivotAdd | undefined, to: WorkbookPivotAdd | undefined) => () => {
    // The record is found by its place: it may have been replaced by an equal one since.
    const at = from ? pivotAdds.findIndex((one) => isSamePlace(one, from)) : pivotAdds.length;
    if (at >= 0) pivotAdds.splice(at, from ? 1 : 0, ...(to ? [to] : []));
  };
  const known = part && pivotRefreshUpdates.get(part.path);
  const put = (update: PivotRefreshUpdate | undefined) => () => {
    if (part && update) pivotRefreshUpdates.set(part.path, update);
    else if (part) pivotRefreshUpdates.delete(part.path);
  };
  const exact = part
    ? { redo: put(relayoutUpdate(part, record)), undo: put(known) }
    : { redo: swap(former, record), undo: swap(record, former) };
  const definition = part && pivotDefinitions.get(part.path);
  const afterSave =
    part && before && !former
      ? {
          redo: put(relayoutUpdate(part, record)),
          // A record can't express the layout that the file came with, so the host takes it from the opened file.
          undo() {
            put(asOpened(part, before))();
            if (definition) pivotDefinitions.set(part.path, definition);
          },
        }
      : { redo: () => swapAfterSave(state, former, record), undo: () => swapAfterSave(state, record, former) };
  changeJournal(target, acrossSaves(editJournal, exact, afterSave));
}

const asOpened = ({ path, cachePath }: PivotPart, { sheetId, location }: ReplacedPivot): PivotRefreshUpdate => ({
  cachePath,
  sheetId,
  newOutputRef: areaAddress(location),
  removePivotPath: path,
  asOpened: true,
});

/** The record with the number formats that people gave to its cells. The first value of a column counts for all. */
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

/** The members and lines of one axis, in the order in which the definition shows them. */
function axisShown({ fields, fieldItems, ...definition }: WorkbookPivotDefinition, axis: "row" | "col") {
  const levels = definition[`${axis}Fields`].flatMap((field, level) => {
    if (field === VALUES_FIELD) return [];
    const items = (fieldItems[field] ?? []).flatMap(({ x, hidden }, at) => (x === null ? [] : { x, hidden, at }));
    return { level, items, labels: items.map(({ x }) => memberText(fields[field]?.sharedItems[x])) };
  });
  const lines = definition[`${axis}Lines`].flatMap(({ t, members, depth, dataField }) => {
    if ((t !== "data" && t !== "default") || dataField > 0) return [];
    const own = levels.filter(({ level }) => level < depth);
    return { t, members: own.map(({ level, items }) => items.findIndex(({ at }) => at === members[level])) } as const;
  });
  const hidden = levels.map(({ items }) => items.flatMap((item, at) => (item.hidden ? at : [])));
  return { labels: levels.map(({ labels }) => labels), lines, hidden };
}

/** The record with the fields and summaries of the definition. */
function withChoiceOf(
  { columnFieldIndices: _, pageFieldIndices: __, filters: ___, ...record }: WorkbookPivotAdd,
  { rowFields, colFields, pageFields, dataFields, filters }: WorkbookPivotDefinition,
): WorkbookPivotAdd {
  const [rows, columns] = [rowFields, colFields].map((fields) => fields.filter((field) => field !== VALUES_FIELD));
  const values = dataFields.flatMap(({ field, subtotal, showDataAs, formula, numFmt }) => {
    const agg = AGGREGATIONS.find((one) => one === subtotal) ?? "sum";
    const known = record.values.find((value) =>
      formula === undefined
        ? value.fieldIndex === field && value.agg === agg && value.showDataAs === showDataAs
        : value.formula?.replace(/^=/, "") === formula,
    );
    return known ?? { fieldIndex: field, agg, ...(showDataAs && { showDataAs }), ...(numFmt && { numFmt }) };
  });
  return {
    ...record,
    values,
    rowFieldIndices: rows ?? [],
    ...(columns && columns.length > 0 && { columnFieldIndices: columns }),
    ...(pageFields.length > 0 && { pageFieldIndices: pageFields.map(({ field }) => field) }),
    ...(filters.length > 0 && { filters }),
  };
}

/** The record after its pivot table was changed to this definition and location. */
export function recordShowing(
  { rowHiddenItems: _, colHiddenItems: __, pageItems: ___, ...record }: WorkbookPivotAdd,
  definition: WorkbookPivotDefinition,
  location: CellArea,
): WorkbookPivotAdd {
  const [rows, columns] = [axisShown(definition, "row"), axisShown(definition, "col")];
  const isAnyHidden = ({ hidden }: typeof rows) => hidden.some(({ length }) => length > 0);
  const pageItems = definition.pageFields.flatMap(({ field }) => {
    const members = (definition.fieldItems[field] ?? []).filter(({ x }) => x !== null);
    const hidden = members.flatMap((member, at) => (member.hidden ? at : []));
    const items = members.map(({ x }) => memberText(definition.fields[field]?.sharedItems[x ?? -1]));
    return hidden.length > 0 ? [{ field, items, hidden }] : [];
  });
  return {
    ...withChoiceOf(record, definition),
    location,
    rowItems: rows.labels[0] ?? [],
    rowLevelItems: rows.labels,
    rowLines: rows.lines,
    ...(columns.labels.length > 0 && {
      columnItems: columns.labels[0] ?? [],
      colLevelItems: columns.labels,
      colLines: columns.lines,
    }),
    ...(isAnyHidden(rows) && { rowHiddenItems: rows.hidden }),
    ...(isAnyHidden(columns) && { colHiddenItems: columns.hidden }),
    ...(pageItems.length > 0 && { pageItems }),
  };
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

/**
 * The record with its field indices counted in the current columns of the source. Fields are found by name. One that
 * isn't found counts as renamed if the source has as many columns as before.
 */
export function withFieldsOf(fieldNames: readonly string[], record: WorkbookPivotAdd): WorkbookPivotAdd {
  const { rowFieldIndices, columnFieldIndices, pageFieldIndices, pageItems, values, groupings, filters } = record;
  const names = fieldNames.map((name) => name.toLowerCase());
  function place(field: number): number {
    const name = record.fieldNames[field] ?? "";
    const found = names.indexOf(name.toLowerCase());
    if (found >= 0) return found;
    if (names.length === record.fieldNames.length) return field;
    throw new PivotRefusal(`The source of the pivot table has no column "${name}" any more.`, () =>
      t.headingGone({ name }),
    );
  }
  return {
    ...record,
    rowFieldIndices: rowFieldIndices.map(place),
    values: values.map((value) => (value.fieldIndex < 0 ? value : { ...value, fieldIndex: place(value.fieldIndex) })),
    ...(columnFieldIndices && { columnFieldIndices: columnFieldIndices.map(place) }),
    ...(pageFieldIndices && { pageFieldIndices: pageFieldIndices.map(place) }),
    ...(pageItems && { pageItems: pageItems.map((one) => ({ ...one, field: place(one.field) })) }),
    ...(groupings && { groupings: groupings.map((one) => ({ ...one, fieldIndex: place(one.fieldIndex) })) }),
    ...(filters && { filters: filters.map((one) => ({ ...one, field: place(one.field) })) }),
  };
}

/** The members that the record knows of a field, and which of them it leaves out. */
interface RecordedMembers {
  readonly field: number;
  readonly labels: readonly string[];
  readonly hidden: readonly number[];
}

export function recordedMembers(record: WorkbookPivotAdd): RecordedMembers[] {
  const { rowFieldIndices, columnFieldIndices = [], pageItems = [] } = record;
  const rowLabels = record.rowLevelItems ?? [record.rowItems];
  const level = (labels: typeof rowLabels, hidden: typeof record.rowHiddenItems) => (field: number, at: number) => ({
    field,
    labels: labels[at] ?? [],
    hidden: hidden?.[at] ?? [],
  });
  return [
    ...rowFieldIndices.map(level(rowLabels, record.rowHiddenItems)),
    ...columnFieldIndices.map(level(record.colLevelItems ?? [], record.colHiddenItems)),
    ...pageItems.map(({ field, items, hidden }) => ({ field, labels: items, hidden })),
  ];
}

/** The members that were hidden by hand: all hidden ones of fields without a filter. */
export function membersHiddenByHand(record: WorkbookPivotAdd): HiddenMembers {
  return new Map(
    recordedMembers(record).flatMap(({ field, labels, hidden }) => {
      const names = hidden.flatMap((member) => labels[member] ?? []);
      const isFiltered = record.filters?.some((filter) => filter.field === field);
      return names.length > 0 && !isFiltered ? [[field, new Set(names)] as const] : [];
    }),
  );
}

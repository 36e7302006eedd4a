/** Filters a file's pivot table by slicers and timelines. */
import type { WorkbookPivotDefinition } from "../../../../shared/workbook/index.ts";
import { UserError } from "../../../ui-kit/index.ts";
import { changeFile, type FileChangeContext } from "../../plans/index.ts";
import { type FilePivot, filePivotAt, filePivots, type LazyWorkbook, sessionPivotAt } from "../../view/index.ts";
import { openPivot } from "../open-pivot.ts";
import { dimensionFields } from "../recompute/lines.ts";
import { applySlicerSelection, recomputePivot } from "../recompute/recompute.ts";
import { showPivot } from "../show-pivot.ts";
import { t } from "../texts.ts";
import { datesOf, rangeShown, slicerMembers } from "./members.ts";
import {
  filtersOf,
  type MonthRange,
  type PivotSlicer,
  type PivotTimeline,
  putSlicer,
  putTimeline,
  removeFilter,
} from "./store.ts";

export interface PickableField {
  readonly field: number;
  readonly name: string;
}

interface FilteredPivot {
  readonly workbook: LazyWorkbook;
  readonly pivot: FilePivot;
}

interface FilterPicker extends FilteredPivot {
  readonly fields: readonly PickableField[];
}

type FilterKind = "slicer" | "timeline";

function nameOf({ fields }: WorkbookPivotDefinition, field: number): string {
  return fields[field]?.name || t.appFieldN({ n: field + 1 });
}

/** The fields of the selected pivot table for which a slicer or timeline can be added. Throws if there are none. */
export async function openFilterPicker(context: FileChangeContext, kind: FilterKind): Promise<FilterPicker> {
  const workbook = context.lazyWorkbookRef.current;
  const sheet = context.gridRef.current?.api.getActiveWorkbook()?.getActiveSheet();
  const area = sheet?.getActiveRange()?.getRange();
  if (!workbook || !sheet) throw new UserError(t.appSlicerNeedsFile());
  const pivot = area && filePivotAt(workbook, sheet.getSheetId(), area);
  if (pivot?.relayout || (!pivot && area && sessionPivotAt(workbook, sheet.getSheetId(), area)))
    throw new UserError(t.saveFirst());
  if (!pivot) throw new UserError(t.appCursorNotInPivot());
  const definition = await definitionOf(context, pivot);
  const dimensions = dimensionFields(definition);
  if (dimensions.length === 0) throw new UserError(t.appPivotNoSlicerFields());
  const { slicers, timelines } = filtersOf(workbook);
  const taken = [...slicers, ...timelines].flatMap((one) => (one.pivotPath === pivot.path ? one.field : []));
  const free = dimensions.filter((field) => !taken.includes(field));
  if (free.length === 0) throw new UserError(t.appFieldFilterTaken());
  const suited = kind === "slicer" ? free : free.filter((field) => datesOf(definition, field));
  if (suited.length === 0) throw new UserError(t.appTimelineNoDateFields());
  return { workbook, pivot, fields: suited.map((field) => ({ field, name: nameOf(definition, field) })) };
}

/** Shows or hides the slicer for a field of a file's pivot table. */
export async function toggleSlicer(context: FileChangeContext, pivotPath: string, field: number): Promise<void> {
  const workbook = context.lazyWorkbookRef.current;
  const pivot = workbook && filePivots(workbook).find(({ path }) => path === pivotPath);
  if (!pivot) throw new UserError(t.appSlicerPivotStale());
  const { slicers, timelines } = filtersOf(workbook);
  const shown = [...slicers, ...timelines].find((one) => one.pivotPath === pivotPath && one.field === field);
  if (shown) removeFilter(shown.id);
  else await createFilter(context, { workbook, pivot }, field, "slicer");
}

/** The definition with the members that the source has now. The file may not list any for a report filter. */
function definitionOf(context: FileChangeContext, pivot: FilePivot): Promise<WorkbookPivotDefinition> {
  return changeFile(context, async (target) => {
    const { definition, source } = await openPivot(target, pivot);
    return recomputePivot(definition, source).definition;
  });
}

/** Adds a slicer or timeline for the chosen field. */
export async function createFilter(
  context: FileChangeContext,
  { workbook, pivot }: FilteredPivot,
  field: number,
  kind: FilterKind,
): Promise<void> {
  if (context.lazyWorkbookRef.current !== workbook) throw new UserError(t.appSlicerPivotStale());
  const definition = await definitionOf(context, pivot);
  const { slicers, timelines } = filtersOf(workbook);
  const count = kind === "slicer" ? slicers.length : timelines.length;
  const fieldName = nameOf(definition, field);
  const id = `${kind}-${Date.now().toString(36)}-${count + 1}`;
  const common = { id, sheetId: pivot.sheetId, pivotPath: pivot.path, field, fieldName };
  if (kind === "slicer") {
    const { members, selected } = slicerMembers(definition, field);
    if (members.length === 0) throw new UserError(t.appFieldNoMembers());
    putSlicer(workbook, { ...common, members, selected });
    context.setMessage(t.appSlicerCreated({ name: fieldName }));
  } else {
    const dates = datesOf(definition, field);
    if (!dates) throw new UserError(t.appTimelineNoDateFields());
    putTimeline(workbook, { ...common, ...dates, range: rangeShown(definition, field, dates) });
    context.setMessage(t.appTimelineCreated({ name: fieldName }));
  }
}

/**
 * Filters the pivot table. `choose` returns the members to show, or null for all, given the definition with all present
 * members.
 */
async function filterPivot(
  context: FileChangeContext,
  { pivotPath, field }: Pick<PivotSlicer, "pivotPath" | "field">,
  choose: (definition: WorkbookPivotDefinition) => readonly number[] | null,
  onShown?: () => void,
): Promise<void> {
  await changeFile(context, async (target) => {
    const pivot = filePivots(target.state).find(({ path }) => path === pivotPath);
    if (!pivot || pivot.relayout) throw new UserError(t.appSlicerPivotStale());
    const opened = await openPivot(target, pivot);
    const { definition } = recomputePivot(opened.definition, opened.source);
    const next = applySlicerSelection(definition, opened.source, field, choose(definition));
    await showPivot(target, opened, next, onShown);
  });
}

export async function toggleSlicerMember(context: FileChangeContext, slicer: PivotSlicer, member: number) {
  await selectMembers(context, slicer, (selected) =>
    selected.includes(member)
      ? selected.filter((one) => one !== member)
      : [...selected, member].toSorted((a, b) => a - b),
  );
}

/** Sets the members that a slicer shows. Null selects all. */
export async function selectMembers(
  context: FileChangeContext,
  slicer: PivotSlicer,
  choose: (selected: readonly number[]) => readonly number[] | null,
): Promise<void> {
  let isCleared = false;
  await filterPivot(context, slicer, (definition) => {
    const chosen = choose(slicerMembers(definition, slicer.field).selected);
    if (chosen?.length === 0) throw new UserError(t.appSlicerKeepOne());
    isCleared = chosen === null;
    return chosen;
  });
  const { fieldName: name } = slicer;
  context.setMessage(isCleared ? t.slicerCleared({ name }) : t.appSlicerApplied({ name }));
}

export async function setTimelineRange(
  context: FileChangeContext,
  timeline: PivotTimeline,
  range: MonthRange | null,
): Promise<void> {
  const workbook = context.lazyWorkbookRef.current;
  if (!workbook) return;
  // The chosen range is kept as it is, since it may include months without any data.
  const setRange = () => {
    const shown = filtersOf(workbook).timelines.find(({ id }) => id === timeline.id);
    if (shown) putTimeline(workbook, { ...shown, range });
  };
  await filterPivot(
    context,
    timeline,
    (definition) => {
      if (!range) return null;
      const members = datesOf(definition, timeline.field)?.members ?? [];
      const within = members.flatMap(({ member, monthKey }) =>
        monthKey >= range.from && monthKey <= range.to ? member : [],
      );
      if (within.length === 0) throw new UserError(t.appTimelineEmptyRange());
      return within;
    },
    setRange,
  );
  const { fieldName: name } = timeline;
  context.setMessage(range ? t.appTimelineApplied({ name }) : t.appTimelineCleared({ name }));
}

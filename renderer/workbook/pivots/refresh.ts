/**
 * Refreshes pivot tables: the source is read again, and the table is computed from it. Also applies what a person has
 * chosen in the dialog of a pivot table.
 */
import { getOrCreate, isSameJson } from "../../../shared/index.ts";
import { isSameArea } from "../../../shared/workbook/index.ts";
import type { PlanTarget } from "../plans/index.ts";
import {
  type FilePivot,
  filePivots,
  hasNoFields,
  type LazyWorkbook,
  type PivotSource,
  sourceOf,
} from "../view/index.ts";
import { refreshRecordedPivot } from "./build-pivot.ts";
import type { PivotLayout } from "./dialog/specification.ts";
import { columnsOfFields, openPivot, readSource, withLinesOfCells, withNewFields } from "./open-pivot.ts";
import { readDefinition } from "./read-definition.ts";
import { editedPivot } from "./recompute/edited.ts";
import { recomputePivot } from "./recompute/recompute.ts";
import { recordedPivots } from "./records.ts";
import { PivotRefusal } from "./refusal.ts";
import { showPivot } from "./show-pivot.ts";

/** The settings that a person has chosen in the dialog of a file's pivot table, and those that it showed before. */
interface PivotChange {
  readonly source: PivotSource;
  readonly before: PivotLayout;
  readonly after: PivotLayout;
}

/**
 * Changes a file's pivot table as chosen in the dialog, and leaves the rest of its definition alone. Returns false if
 * the definition can't express the choice, as with new groupings: then the pivot table has to be built from scratch.
 */
export async function changePivot(
  target: PlanTarget,
  pivot: FilePivot,
  { source, before, after }: PivotChange,
): Promise<boolean> {
  const received = await readDefinition(target.state, pivot);
  target.assertCurrent();
  const place = sourceOf(target.state, pivot, received);
  const isSame = place?.sheetId === source.sheetId && isSameArea(place.area, source.area);
  const chosen = isSame ? pivot : { ...pivot, source };
  const cells = await readSource(target, chosen, received);
  const definition = await withLinesOfCells(target, pivot, received, cells);
  const { rows, columns, pages, values } = after;
  const used = {
    names: [...rows, ...columns, ...pages, ...values.filter(({ formula }) => !formula)].map(({ field }) => field),
    hasFormulas: values.some(({ formula }) => formula),
  };
  const known = withNewFields(definition, cells, used);
  const opened = { pivot: chosen, definition, source: columnsOfFields(known, cells, used) };
  const next = isSameJson(before, after)
    ? recomputePivot(known, opened.source).definition
    : editedPivot(known, opened.source, before, after);
  if (next) await showPivot(target, opened, next);
  return next !== undefined;
}

/** Returns false for a pivot table without fields, which has nothing to refresh. */
async function refreshFilePivot(target: PlanTarget, pivot: FilePivot): Promise<boolean> {
  if (hasNoFields(await readDefinition(target.state, pivot))) return false;
  const opened = await openPivot(target, pivot);
  await showPivot(target, opened, recomputePivot(opened.definition, opened.source).definition);
  return true;
}

/** Whether the pivot table was refreshed. A refusal goes to `onRefused`, or is thrown if there is none. */
async function refreshUnlessRefused(
  refreshing: Promise<unknown>,
  onRefused?: (refusal: PivotRefusal) => void,
): Promise<boolean> {
  try {
    return (await refreshing) !== false;
  } catch (error) {
    if (!onRefused || !(error instanceof PivotRefusal)) throw error;
    onRefused(error);
    return false;
  }
}

/** Refreshes the pivot tables of a sheet, new ones and the file's own, and returns how many were refreshed. */
export async function refreshSheetPivots(
  target: PlanTarget,
  sheetId: string,
  onRefused?: (refusal: PivotRefusal) => void,
): Promise<number> {
  let refreshed = 0;
  for (const pivot of recordedPivots(target.state))
    if (
      pivot.record.sheetId === sheetId &&
      (await refreshUnlessRefused(refreshRecordedPivot(target, pivot), onRefused))
    )
      refreshed++;
  for (const pivot of filePivots(target.state))
    if (
      pivot.sheetId === sheetId &&
      !pivot.relayout &&
      (await refreshUnlessRefused(refreshFilePivot(target, pivot), onRefused))
    )
      refreshed++;
  return refreshed;
}

const refusals = new WeakMap<LazyWorkbook, Map<string, PivotRefusal>>();

/** Why pivot tables that came without cells could not be filled, by the paths of their parts. */
export const refusalsOf = (state: LazyWorkbook) => getOrCreate(refusals, state, () => new Map());

/** A pivot table that was drawn has something in its first rows, so only these are checked. */
const CHECKED_ROWS = 3;

/** Fills the pivot tables that another program saved without their cells, and returns how many were filled. */
export async function fillEmptyPivots(
  target: PlanTarget,
  sheetId: string,
  onRefused: (refusal: PivotRefusal) => void,
): Promise<number> {
  let filled = 0;
  for (const pivot of filePivots(target.state)) {
    if (pivot.sheetId !== sheetId) continue;
    const { startRow, endRow, startColumn, endColumn } = pivot.location;
    const lastRow = Math.min(endRow, startRow + CHECKED_ROWS - 1);
    const cells = await target.readCells(pivot.sheetId, { ...pivot.location, endRow: lastRow });
    target.assertCurrent();
    let isEmpty = true;
    for (let row = startRow; row <= lastRow; row++)
      for (let column = startColumn; column <= endColumn; column++)
        if (cells.at(row, column).value !== null) isEmpty = false;
    const onEmpty = (refusal: PivotRefusal) => {
      refusalsOf(target.state).set(pivot.path, refusal);
      onRefused(refusal);
    };
    if (isEmpty && (await refreshUnlessRefused(refreshFilePivot(target, pivot), onEmpty))) filled++;
  }
  return filled;
}

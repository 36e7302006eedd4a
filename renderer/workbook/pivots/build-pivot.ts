import {
  areaAddress,
  areaContains,
  areasTouch,
  type CellArea,
  type WorkbookOperationOf,
  type WorkbookPivotAdd,
} from "../../../shared/workbook/index.ts";
import {
  areaFrom,
  areaOf,
  assertNoTable,
  cellAt,
  gridContent,
  type PlanTarget,
  sheetOf,
  sizeOf,
  writeGridCells,
} from "../plans/index.ts";
import type { PivotSource } from "../view/index.ts";
import { type ComputedPivot, computePivot, type PivotPlan, type PivotValue } from "./compute.ts";
import { chartsFollowing } from "./following-charts.ts";
import { movePageLabels, pageLabelsInFile, pageLabelsOfNew } from "./page-labels.ts";
import { assertHeaders, fieldName, planPivot } from "./plan-pivot.ts";
import {
  membersHiddenByHand,
  planOf,
  type RecordedPivot,
  type ReplacedPivot,
  recordPivot,
  withFieldsOf,
  withFormatsOfCells,
} from "./records.ts";
import { PivotRefusal } from "./refusal.ts";
import { readPivotSource } from "./source.ts";
import { t } from "./texts.ts";

interface Place {
  readonly sheetId: string;
  readonly row: number;
  readonly column: number;
}

/** Finds the cells for a pivot table of the given size, and refuses if they hold other contents. */
export async function claimPlace(
  target: PlanTarget,
  { rows, columns }: { readonly rows: number; readonly columns: number },
  { sheetId, row, column }: Place,
  source: PivotSource,
  own?: CellArea,
): Promise<CellArea> {
  const location = areaFrom(row, column, rows, columns);
  const address = areaAddress(location);
  if (source.sheetId === sheetId && areasTouch(source.area, location))
    throw new PivotRefusal(
      `The pivot table at ${address} would overlap its source ${areaAddress(source.area)}.`,
      t.overlapsSource,
    );
  assertNoTable(target, sheetId, location, own);
  const held = await target.readCells(sheetId, location);
  target.assertCurrent();
  if (held.entries().some((cell) => !own || !areaContains(own, cell.row, cell.column)))
    throw new PivotRefusal(
      `The pivot table needs ${address}, where other cells are filled — choose another targetCell.`,
      () => t.cellsFilled({ area: address }),
    );
  return location;
}

/** A value of a pivot table as a cell of the grid. It only has those formats that the value sets. */
export function pivotCellData({ value, numFmt, isBold, indent, borders }: PivotValue) {
  const look = {
    ...(numFmt && { n: { pattern: numFmt } }),
    ...(isBold !== undefined && { bl: isBold ? 1 : 0 }),
    ...(indent !== undefined && { pd: indent ? { l: indent } : null }),
    ...(borders && { bd: borders }),
  };
  return { ...gridContent({ value }), ...(Object.keys(look).length > 0 && { s: look }) };
}

export function writePivotCells(
  target: PlanTarget,
  sheetId: string,
  { startRow, startColumn }: CellArea,
  cells: readonly (readonly PivotValue[])[],
): void {
  const placed = cells.flatMap((line, down) =>
    line.map((cell, right) => ({ row: startRow + down, column: startColumn + right, data: pivotCellData(cell) })),
  );
  writeGridCells(target, sheetOf(target, sheetId), placed);
}

function freeName({ state: { editJournal } }: PlanTarget): string {
  const taken = new Set(editJournal.pivotAdds.map(({ name }) => name.toLowerCase()));
  for (let number = 1; ; number++) if (!taken.has(`pivot${number}`)) return `Pivot${number}`;
}

interface Layout {
  readonly source: PivotSource;
  readonly fieldNames: string[];
  readonly plan: PivotPlan;
  readonly computed: ComputedPivot;
  readonly name: string;
}

/** Writes the cells and the record of a pivot table. Nothing is changed if there is no room. */
async function putPivot(
  target: PlanTarget,
  { source, fieldNames, plan, computed, name }: Layout,
  place: Place,
  replaced?: ReplacedPivot,
): Promise<WorkbookPivotAdd> {
  const { cells, layout } = computed;
  // Report filters stand above the table, with a free row between, as in other programs.
  const rowsAbove = plan.pageFieldIndices ? plan.pageFieldIndices.length + 1 : 0;
  if (place.row < rowsAbove)
    throw new PivotRefusal(
      `Report filters stand above the pivot table — choose a targetCell in row ${rowsAbove + 1} or below.`,
      () => t.noRoomForPages({ row: rowsAbove + 1 }),
    );
  const own = replaced?.sheetId === place.sheetId ? replaced.location : undefined;
  const size = { rows: cells.length, columns: cells[0]?.length ?? 1 };
  const location = await claimPlace(target, size, place, source, own);
  const updateCharts = replaced && (await chartsFollowing(target, replaced.sheetId, replaced.location));
  const record = {
    sheetId: place.sheetId,
    sourceSheetId: source.sheetId,
    sourceArea: source.area,
    location,
    name,
    fieldNames,
    ...plan,
    ...layout,
  };
  const received = replaced?.part && target.state.pivotDefinitions.get(replaced.part.path);
  const former = replaced?.record ? pageLabelsOfNew(replaced.record) : received ? pageLabelsInFile(received) : [];
  await movePageLabels(target, { sheetId: place.sheetId, location }, former, pageLabelsOfNew(record));
  if (replaced) sheetOf(target, replaced.sheetId).getRange(replaced.location).clear();
  writePivotCells(target, place.sheetId, location, cells);
  recordPivot(target, record, replaced);
  await updateCharts?.(location);
  return record;
}

async function readFields(target: PlanTarget, { sheetId, area }: PivotSource, known?: readonly string[]) {
  if (sizeOf(area).rows < 2)
    throw new PivotRefusal("A pivot source needs a row of headers and rows below it.", t.sourceTooShort);
  const rows = await readPivotSource(target, sheetId, area, known);
  const fieldNames = (rows[0] ?? []).map(({ text }) => fieldName(text));
  assertHeaders(fieldNames);
  return { rows, fieldNames };
}

/**
 * Builds a pivot table. `sheetFor` returns the sheet for it, and is called only when everything else has been checked,
 * so that no sheet is created in vain. Without it, the operation names the sheet.
 */
export async function buildPivot(
  target: PlanTarget,
  op: WorkbookOperationOf<"add_pivot">,
  { replaced, sheetFor }: { readonly replaced?: ReplacedPivot; readonly sheetFor?: () => string } = {},
): Promise<WorkbookPivotAdd> {
  const source = { sheetId: op.sheetId, area: areaOf(op.sourceRange) };
  const { rows, fieldNames } = await readFields(target, source, replaced?.fieldNames);
  const plan = planPivot(fieldNames, op);
  const leftOut = fieldNames.flatMap((field, at) => {
    const labels = replaced?.leftOut?.get(field.toLowerCase());
    return labels ? [[at, labels] as const] : [];
  });
  const computed = computePivot(rows, plan, new Map(leftOut));
  const name = op.name ?? replaced?.record?.name ?? freeName(target);
  const sheetId = sheetFor?.() ?? op.targetSheetId ?? op.sheetId;
  return putPivot(
    target,
    { source, fieldNames, plan, computed, name },
    { sheetId, ...cellAt(op.targetCell) },
    replaced,
  );
}

/** Computes a recorded pivot table again from the current contents of its source. */
export async function refreshRecordedPivot(target: PlanTarget, pivot: RecordedPivot): Promise<void> {
  const { sheetId, sourceSheetId, sourceArea, location, name } = pivot.record;
  const source = { sheetId: sourceSheetId, area: sourceArea };
  const { rows, fieldNames } = await readFields(target, source);
  const record = withFieldsOf(fieldNames, withFormatsOfCells(sheetOf(target, sheetId), pivot.record));
  const plan = planOf(record);
  const computed = computePivot(rows, plan, membersHiddenByHand(record));
  const place = { sheetId, row: location.startRow, column: location.startColumn };
  await putPivot(target, { source, fieldNames, plan, computed, name }, place, { ...pivot, sheetId, location });
}

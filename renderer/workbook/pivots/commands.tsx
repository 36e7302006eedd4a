/** The commands for pivot tables. */
import type { IRange } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import {
  areaAddress,
  areaContains,
  type CellArea,
  cellAddress,
  type WorkbookPivotDefinition,
} from "../../../shared/workbook/index.ts";
import { showDialog, UserError, wordsFor } from "../../ui-kit/index.ts";
import { keepTyping } from "../grid/index.ts";
import { widenColumns } from "../numbers/index.ts";
import { changeFile, type FileChangeContext, type PlanTarget, sheetOf } from "../plans/index.ts";
import { dataAreaOf } from "../tables/index.ts";
import {
  type FilePivot,
  filePivotAt,
  filePivots,
  onSelection,
  pivotAreas,
  readyToOpen,
  sessionPivotAt,
  sourceOf,
  type ViewCommandContext,
} from "../view/index.ts";
import { buildPivot } from "./build-pivot.ts";
import { type HiddenMembers, isOwnFormat } from "./compute.ts";
import { type PivotChoice, PivotDialog } from "./dialog/pivot-dialog.tsx";
import { pivotSourceColumns, sourcePlaceOf } from "./dialog/source-columns.ts";
import {
  firstLayout,
  layoutOfDefinition,
  layoutOfRecord,
  type PivotLayout,
  pivotSpecCheck,
  type ValueChoice,
} from "./dialog/specification.ts";
import { t as dialogTexts } from "./dialog/texts.ts";
import { filteredFieldsOn } from "./left-out.ts";
import { readDefinition } from "./read-definition.ts";
import { memberText, VALUES_FIELD } from "./recompute/members.ts";
import { membersHiddenByHand, type ReplacedPivot, withFormatsOfCells } from "./records.ts";
import { changePivot, fillEmptyPivots, refreshSheetPivots } from "./refresh.ts";
import type { PivotRefusal } from "./refusal.ts";
import { SlicerPicker, TimelinePicker } from "./slicers/pickers.tsx";
import { createFilter, openFilterPicker } from "./slicers/slicing.ts";
import { t } from "./texts.ts";

function operationOf({ source, columns, layout }: PivotChoice) {
  const fields = pivotSpecCheck(layout, columns);
  if (typeof fields === "string") throw new UserError(fields);
  return { op: "add_pivot", sheetId: source.sheetId, sourceRange: areaAddress(source.area), ...fields } as const;
}

function freeSheetName(names: readonly string[]): string {
  for (let n = 1; ; n++) {
    const name = dialogTexts.newSheetName({ n });
    if (!names.some((taken) => taken.toLowerCase() === name.toLowerCase())) return name;
  }
}

/** Inserts a pivot table as chosen in the dialog. If it throws, nothing was changed. */
export async function insertPivotFromDialog(context: ViewCommandContext, choice: PivotChoice): Promise<void> {
  const op = operationOf(choice);
  const place = choice.target === null ? undefined : sourcePlaceOf(context, choice.target);
  if (choice.target && !place) throw new UserError(dialogTexts.appCannotReadDataRange());
  // On a new sheet, there has to be room above the table for its report filters.
  const { startRow, startColumn } = place?.area ?? {
    startRow: choice.target === null ? choice.layout.pages.length + 2 : 0,
    startColumn: 0,
  };
  const targetCell = cellAddress(startRow, startColumn);
  await changeFile(context, async (target) => {
    const { sheetId, location } = await buildPivot(
      target,
      { ...op, targetCell, ...(place && { targetSheetId: place.sheetId }) },
      choice.target === null
        ? {
            sheetFor: () =>
              target.workbook
                .insertSheet(freeSheetName(target.workbook.getSheets().map((sheet) => sheet.getSheetName())))
                .getSheetId(),
          }
        : {},
    );
    const sheet = sheetOf(target, sheetId);
    widenColumns({ sheet, ranges: [location] }, { forTexts: true, overSet: false });
    target.workbook.setActiveSheet(sheet);
    sheet.getRange(startRow, startColumn).activate();
  });
  context.setMessage(t.appPivotCreated({ cell: targetCell }));
}

/** A pivot table with its definition from the file, and the layout that the dialog shows for it. */
interface ReceivedPivot {
  readonly pivot: FilePivot;
  readonly layout: PivotLayout;
}

export async function updatePivotLayout(
  context: ViewCommandContext,
  choice: PivotChoice,
  replaced: ReplacedPivot,
  received?: ReceivedPivot,
): Promise<void> {
  const { sheetId, location } = replaced;
  const targetCell = cellAddress(location.startRow, location.startColumn);
  const refusal = pivotSpecCheck(choice.layout, choice.columns);
  const isChanged = received?.layout !== choice.layout;
  if (isChanged && typeof refusal === "string") throw new UserError(refusal);
  await changeFile(context, async (target) => {
    const change = received && { source: choice.source, before: received.layout, after: choice.layout };
    if (!change || !(await changePivot(target, received.pivot, change)))
      await buildPivot(target, { ...operationOf(choice), targetCell, targetSheetId: sheetId }, { replaced });
    const { startRow, startColumn } = location;
    const ranges = pivotAreas(target.state, sheetId).filter((area) => areaContains(area, startRow, startColumn));
    // The columns still have the widths for their former contents.
    widenColumns({ sheet: sheetOf(target, sheetId), ranges }, { forTexts: true, overSet: true });
  });
  context.setMessage(t.appPivotLayoutUpdated());
}

export const openPivotDialog = onSelection(async ({ workbook, sheet, range }, _, context) => {
  await keepTyping(workbook);
  if (!context.lazyWorkbookRef.current) return context.setMessage(t.appOpenXlsxFirst());
  const start = await readyToOpen(context, async (waiting) => {
    const source = { sheetId: sheet.getSheetId(), area: await dataAreaOf({ sheet, range }, waiting) };
    const columns = await pivotSourceColumns(waiting, source);
    return { source, columns, layout: firstLayout(columns), target: null };
  });
  if (!start) return;
  void showDialog((close) => (
    <PivotDialog
      context={context}
      start={start}
      onApply={(choice) => insertPivotFromDialog(context, choice)}
      onClose={() => close()}
    />
  ));
});

/** The members that were hidden by hand, by their displayed names. */
function leftOutOfDefinition({ fields, fieldItems, pageFields, filters }: WorkbookPivotDefinition) {
  return new Map(
    fieldItems.flatMap((items, field) => {
      const only = pageFields.find((page) => page.field === field)?.item ?? null;
      const labels = items.flatMap(({ x, hidden }, at) =>
        x !== null && (hidden || (only !== null && at !== only)) ? memberText(fields[field]?.sharedItems[x]) : [],
      );
      const isFiltered = filters.some((filter) => filter.field === field);
      return labels.length > 0 && !isFiltered ? [[field, new Set(labels)] as const] : [];
    }),
  );
}

const byName = (names: readonly string[], leftOut: HiddenMembers) =>
  new Map([...leftOut].map(([field, labels]) => [(names[field] ?? "").trim().toLowerCase(), labels]));

/** The definition with the number formats that the cells of its values have now, which people may have changed. */
function formattedLike(sheet: FWorksheet, { startRow, startColumn }: CellArea, definition: WorkbookPivotDefinition) {
  const { firstDataRow, firstDataCol, rowFields, rowLines, colLines } = definition;
  const standsInRows = rowFields.includes(VALUES_FIELD);
  return (value: ValueChoice, at: number): ValueChoice => {
    const line = (standsInRows ? rowLines : colLines).findIndex(({ dataField }) => dataField === at);
    const [row, column] = standsInRows ? [line, 0] : [0, line];
    if (line < 0) return value;
    const cell = sheet.getRange(startRow + firstDataRow + row, startColumn + firstDataCol + column);
    const numFmt = cell.getCellStyleData("cell")?.n?.pattern;
    return isOwnFormat(numFmt, value.showDataAs) ? { ...value, numFmt } : value;
  };
}

export async function pivotToEdit(context: ViewCommandContext, sheet: FWorksheet, area: IRange) {
  const sheetId = sheet.getSheetId();
  const state = context.lazyWorkbookRef.current;
  if (!state) throw new UserError(t.appOpenXlsxFirst());
  const pivot = filePivotAt(state, sheetId, area);
  const record = pivot?.relayout ?? sessionPivotAt(state, sheetId, area);
  const part = pivot?.cachePath ? { part: { path: pivot.path, cachePath: pivot.cachePath } } : {};
  if (record)
    return {
      replaced: {
        sheetId,
        location: record.location,
        record,
        fieldNames: record.fieldNames,
        leftOut: byName(record.fieldNames, membersHiddenByHand(record)),
        ...part,
      },
      source: { sheetId: record.sourceSheetId, area: record.sourceArea },
      layout: layoutOfRecord(withFormatsOfCells(sheet, record)),
    };
  if (!pivot) throw new UserError(t.appCursorNotInPivot());
  const definition = await readDefinition(state, pivot);
  const source = sourceOf(state, pivot, definition);
  if (!source) throw new UserError(dialogTexts.sourceGone());
  const { values, ...axes } = layoutOfDefinition(definition);
  const layout = { ...axes, values: values.map(formattedLike(sheet, pivot.location, definition)) };
  const fieldNames = definition.fields.map(({ name }) => name);
  return {
    replaced: {
      sheetId,
      location: pivot.location,
      ...part,
      fieldNames,
      leftOut: byName(fieldNames, leftOutOfDefinition(definition)),
    },
    source,
    layout,
    received: { pivot, layout },
  };
}

export const editPivot = onSelection(async ({ workbook, sheet, range }, _, context) => {
  await keepTyping(workbook);
  const { replaced, source, layout, received } = await pivotToEdit(context, sheet, range.getRange());
  const columns = await pivotSourceColumns(context, source, replaced.fieldNames);
  void showDialog((close) => (
    <PivotDialog
      context={context}
      fieldNames={replaced.fieldNames}
      start={{ source, columns, layout, target: "" }}
      onApply={(choice) => updatePivotLayout(context, choice, replaced, received)}
      onClose={() => close()}
    />
  ));
});

export const pickPivotFilter = (kind: "slicer" | "timeline") =>
  onSelection(async ({ workbook }, _, context) => {
    await keepTyping(workbook);
    const picker = await openFilterPicker(context, kind);
    const Picker = kind === "slicer" ? SlicerPicker : TimelinePicker;
    void showDialog((close) => (
      <Picker
        fields={picker.fields}
        onPick={(field) => createFilter(context, picker, field, kind)}
        onClose={() => close()}
      />
    ));
  });

/** The sheets with pivot tables, both new ones and those of the file. */
function sheetsWithPivots({ lazyWorkbookRef }: FileChangeContext): string[] {
  const state = lazyWorkbookRef.current;
  if (!state) throw new UserError(t.appOpenXlsxFirst());
  return [...new Set([...filePivots(state), ...state.editJournal.pivotAdds].map(({ sheetId }) => sheetId))];
}

type Refreshing = typeof fillEmptyPivots;

/** A note on active filters after a refresh, since new records may belong to hidden members and not appear. */
function noteOnFilters({ lazyWorkbookRef }: FileChangeContext, sheetIds: readonly string[]): string {
  const state = lazyWorkbookRef.current;
  const fields = state ? sheetIds.flatMap((sheetId) => filteredFieldsOn(state, sheetId)) : [];
  const names = [...new Set(fields.map(({ name }) => name))].join(t.comma());
  return names && t.appPivotsFiltered({ names });
}

function makeRoomForPivots(target: PlanTarget, sheetId: string): void {
  const cells = { sheet: sheetOf(target, sheetId), ranges: pivotAreas(target.state, sheetId) };
  widenColumns(cells, { forTexts: true, overSet: false });
  // Columns are only widened for numbers, as people may have made those with names narrow on purpose.
  widenColumns(cells, { forTexts: false, overSet: true });
}

async function refresh(
  context: FileChangeContext,
  sheetIds: readonly string[],
  refreshing: Refreshing = refreshSheetPivots,
): Promise<void> {
  try {
    const refusals: PivotRefusal[] = [];
    const count = await changeFile(context, async (target) => {
      let refreshed = 0;
      for (const sheetId of sheetIds) {
        const count = await refreshing(target, sheetId, (refusal) => refusals.push(refusal));
        refreshed += count;
        if (count > 0) makeRoomForPivots(target, sheetId);
      }
      return refreshed;
    });
    const [first] = refusals;
    if (first && count === 0) context.setMessage(wordsFor(first));
    else if (first)
      context.setMessage(t.appSomePivotsRefreshed({ count, left: refusals.length, reason: wordsFor(first) }));
    else if (count > 0) context.setMessage(t.appPivotsRefreshed({ count }) + noteOnFilters(context, sheetIds));
  } catch (error) {
    context.setMessage(wordsFor(error));
  }
}

/** Fills the pivot tables of a newly opened file that came without cells. */
export async function fillPivotsOfFile(context: FileChangeContext): Promise<void> {
  const state = context.lazyWorkbookRef.current;
  if (state && filePivots(state).length > 0) await refresh(context, sheetsWithPivots(context), fillEmptyPivots);
}

export async function refreshAllPivots(context: FileChangeContext): Promise<void> {
  const sheetIds = sheetsWithPivots(context);
  if (sheetIds.length === 0) return context.setMessage(t.appWorkbookNoPivot());
  await refresh(context, sheetIds);
}

export const refreshShownPivots = onSelection(async ({ workbook, sheet }, _, context) => {
  await keepTyping(workbook);
  const sheetId = sheet.getSheetId();
  if (!sheetsWithPivots(context).includes(sheetId)) return context.setMessage(t.appCurrentSheetNoPivot());
  await refresh(context, [sheetId]);
});

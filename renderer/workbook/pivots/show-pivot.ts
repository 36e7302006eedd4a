/** Writes a pivot table of the file into the grid, and the change into the journal and the history. */
import {
  areaAddress,
  type CellArea,
  type PivotLayoutLine,
  type WorkbookPivotDefinition,
} from "../../../shared/workbook/index.ts";
import { acrossSaves } from "../journal/index.ts";
import { changeJournal, type PlanTarget, sheetOf, writeGridCells } from "../plans/index.ts";
import { type FilePivot, lacksRowLines, sourceOf } from "../view/index.ts";
import { claimPlace, pivotCellData, writePivotCells } from "./build-pivot.ts";
import type { PivotValue } from "./compute.ts";
import { chartsFollowing } from "./following-charts.ts";
import { changeAfterSave, hasNewLayout, hiddenItemsOf, shownBy } from "./journal-changes.ts";
import { linesFromCells, type OpenedPivot, sizeWithin } from "./open-pivot.ts";
import { movePageLabels, pageLabelsInFile, pageLabelsOf } from "./page-labels.ts";
import { pivotBody } from "./recompute/body.ts";
import { withModelLines } from "./recompute/model-lines.ts";
import { pivotOutput } from "./recompute/output.ts";
import { filtersAsShown, updateFilters } from "./slicers/members.ts";

async function readOutput(target: PlanTarget, { sheetId, location }: FilePivot) {
  await target.load(sheetId, location);
  const cells = await target.readCells(sheetId, location);
  target.assertCurrent();
  const sheet = sheetOf(target, sheetId);
  return (down: number, right: number): PivotValue => {
    const [row, column] = [location.startRow + down, location.startColumn + right];
    if (down < 0 || right < 0 || row > location.endRow || column > location.endColumn) return { value: null };
    const style = sheet.getRange(row, column).getCellStyleData("cell");
    const numFmt = style?.n?.pattern;
    return {
      value: cells.at(row, column).value,
      ...(numFmt && { numFmt }),
      ...(style?.bl === 1 && { isBold: true }),
      ...(style?.pd?.l && { indent: style.pd.l }),
      ...(style?.bd && { borders: style.bd }),
    };
  };
}

const SIDES = ["t", "r", "b", "l"] as const;

/**
 * The value with only those parts of its look that differ from what the cell had before. All other formatting stays
 * with the cell and with the pivot table's style.
 */
function withChangedLook(
  before: PivotValue,
  { value, borders, isBold = false, indent = 0, numFmt = "General" }: PivotValue,
): PivotValue {
  const lineAt = (side: (typeof SIDES)[number], lines: PivotValue["borders"]) => lines?.[side] ?? null;
  const changed = SIDES.filter(
    (side) => JSON.stringify(lineAt(side, before.borders)) !== JSON.stringify(lineAt(side, borders)),
  );
  return {
    value,
    ...(changed.length > 0 && { borders: Object.fromEntries(changed.map((side) => [side, lineAt(side, borders)])) }),
    ...(isBold !== (before.isBold ?? false) && { isBold }),
    ...(indent !== (before.indent ?? 0) && { indent }),
    ...(numFmt !== (before.numFmt ?? "General") && { numFmt }),
  };
}

/** Empties the cells that a pivot table no longer covers, and takes the bold type and lines of its totals from them. */
function clearUncovered(
  target: PlanTarget,
  sheetId: string,
  before: CellArea,
  after: CellArea,
  readCell: (down: number, right: number) => PivotValue,
): void {
  const cells = [];
  for (let row = before.startRow; row <= before.endRow; row++)
    for (let column = before.startColumn; column <= before.endColumn; column++)
      if (row > after.endRow || column > after.endColumn) {
        const held = readCell(row - before.startRow, column - before.startColumn);
        cells.push({ row, column, data: pivotCellData(withChangedLook(held, { value: null })) });
      }
  writeGridCells(target, sheetOf(target, sheetId), cells);
}

/**
 * The definition with as many row and column lines as the cells have. The file may list another number, for example
 * after months were added that a save couldn't write. Which member each line shows is unknown then, but the grand
 * totals come last.
 */
function withAsManyLinesAsCells(definition: WorkbookPivotDefinition, location: CellArea): WorkbookPivotDefinition {
  const complete = lacksRowLines(definition) ? withModelLines(definition) : definition;
  const size = sizeWithin(location, definition);
  const known = (lines: readonly PivotLayoutLine[], count: number, levels: number) => {
    if (lines.length === count) return [...lines];
    const totals = lines.filter(({ t }) => t === "grand");
    const unknown = { t: "data", members: Array.from({ length: levels }, () => null), depth: levels, dataField: 0 };
    return [...Array.from({ length: Math.max(0, count - totals.length) }, () => unknown), ...totals];
  };
  const isEmpty = definition.firstDataRow === 0;
  return {
    ...definition,
    rowLines: isEmpty ? [] : known(complete.rowLines, size.rows, definition.rowFields.length),
    colLines: isEmpty ? [] : known(complete.colLines, size.columns, definition.colFields.length),
  };
}

/** Writes a file's pivot table with its new definition into the grid. `onShown` is called now and at each redo. */
export async function showPivot(
  target: PlanTarget,
  opened: OpenedPivot,
  next: WorkbookPivotDefinition,
  onShown?: () => void,
): Promise<void> {
  const { pivot, definition, source } = opened;
  const { path, cachePath, sheetId, location } = pivot;
  const updateCharts = await chartsFollowing(target, sheetId, location);
  const readCell = await readOutput(target, pivot);
  const shownBefore = withAsManyLinesAsCells(definition, location);
  const cells = pivotOutput(shownBefore, next, pivotBody(next, source), readCell).map((line, row) =>
    line.map((cell, column) => withChangedLook(readCell(row, column), cell)),
  );
  const place = sourceOf(target.state, pivot, definition);
  const size = { rows: cells.length, columns: cells[0]?.length ?? 1 };
  const area = await claimPlace(
    target,
    size,
    { sheetId, row: location.startRow, column: location.startColumn },
    place ?? { sheetId: "", area: location },
    location,
  );
  await movePageLabels(target, pivot, pageLabelsInFile(definition), pageLabelsOf(next));
  writePivotCells(target, sheetId, area, cells);
  clearUncovered(target, sheetId, location, area, readCell);
  const { editJournal, pivotDefinitions } = target.state;
  const { pivotRefreshUpdates, pivotCacheRefresh } = editJournal;
  const update = pivotRefreshUpdates.get(path);
  const isResized = areaAddress(area) !== areaAddress(location);
  const hiddenItems = hiddenItemsOf(definition, next, update?.hiddenItems);
  const shown = shownBy(next, update?.shown?.layout !== undefined || hasNewLayout(definition, next));
  const isMarked = cachePath === null || pivotCacheRefresh.has(cachePath);
  const showFiltersAsBefore = filtersAsShown(target.state, path);
  const filters = {
    redo() {
      updateFilters(target.state, path, next);
      onShown?.();
    },
    undo() {
      updateFilters(target.state, path, definition);
      showFiltersAsBefore();
    },
  };
  const exact = {
    redo() {
      pivotDefinitions.set(path, next);
      if (cachePath === null) return;
      pivotCacheRefresh.add(cachePath);
      if (isResized || update || hiddenItems || next !== definition || pivot.source || linesFromCells.has(definition))
        pivotRefreshUpdates.set(path, {
          cachePath,
          sheetId,
          newOutputRef: areaAddress(area),
          shown,
          ...(hiddenItems && { hiddenItems }),
          ...(update?.asOpened && { asOpened: true, removePivotPath: path }),
          ...(pivot.source && { source: pivot.source }),
        });
      filters.redo();
    },
    undo() {
      pivotDefinitions.set(path, definition);
      if (!isMarked && cachePath !== null) pivotCacheRefresh.delete(cachePath);
      if (update) pivotRefreshUpdates.set(path, update);
      else pivotRefreshUpdates.delete(path);
      filters.undo();
    },
  };
  const complete = changeAfterSave(target.state, opened, next, area);
  const afterSave = {
    redo() {
      complete.redo();
      filters.redo();
    },
    undo() {
      complete.undo();
      filters.undo();
    },
  };
  changeJournal(target, acrossSaves(editJournal, exact, afterSave));
  await updateCharts(area);
}

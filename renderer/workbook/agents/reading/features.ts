/** Reads the features of a sheet, such as filters, rules and objects. */
import { deserializeListOptions } from "@univerjs/sheets";
import type { FWorkbook, FWorksheet } from "@univerjs/sheets/facade";
import { compact } from "../../../../shared/index.ts";
import {
  areaAddress,
  type CellArea,
  cellAddress,
  columnLabel,
  type VisualObject,
  type WorkbookRangeResult,
} from "../../../../shared/workbook/index.ts";
import { placeOf, shownVisuals } from "../../drawings/index.ts";
import { effectivePageSetup, linksOn } from "../../features/index.ts";
import { tablesOf } from "../../formulas/index.ts";
import { effectiveSparklineGroups, mapRangeToCurrent, type StructuralOp } from "../../journal/index.ts";
import { isSheetInGrid, readScreen } from "../../reading/index.ts";
import { type LazyWorkbook, pivotsOn } from "../../view/index.ts";
import type { SheetFeatures } from "../tool-host.ts";
import { findSheet, gridSheet, openedFile, shownWorkbook, type WorkbookAccess } from "./access.ts";

const MAX_LISTED = 200;

/** Omits an empty list, and shortens a long one. */
function listed<Item>(items: readonly Item[]): readonly (Item | string)[] | undefined {
  if (items.length === 0) return undefined;
  return items.length <= MAX_LISTED ? items : [...items.slice(0, MAX_LISTED), `…${items.length - MAX_LISTED} more`];
}

const ranges = (areas: readonly CellArea[]) => areas.map(areaAddress).join(",");

const describeVisual = (sheet: FWorksheet | undefined) => (visual: VisualObject) => {
  const { id, kind, chart, chartPath, name, shapeType, text } = visual;
  const { fromRow, fromColumn, toRow, toColumn } = sheet ? placeOf(sheet, visual) : visual.anchor;
  return compact({
    id,
    kind,
    chartPath: chart && (chartPath ?? id),
    range: areaAddress({ startRow: fromRow, startColumn: fromColumn, endRow: toRow, endColumn: toColumn }),
    name,
    shapeType,
    text,
    title: chart?.title || undefined,
    chartTypes: chart?.chartTypes,
    series: chart?.series.map((one) =>
      compact({ name: one.name, values: one.valuesRef, categories: one.categoriesRef }),
    ),
  });
};

function tablesOn(state: LazyWorkbook, sheetName: string) {
  return tablesOf(state)
    .filter((table) => table.sheetName === sheetName)
    .map(({ name, area, columns }) => ({ name, range: areaAddress(area), columns }));
}

const pivotsOf = (state: LazyWorkbook, sheetId: string) =>
  pivotsOn(state, sheetId).map((pivot) => ({
    ...("name" in pivot && { name: pivot.name }),
    range: areaAddress(pivot.location),
  }));

function rulesInGrid(sheet: FWorksheet, workbook: FWorkbook) {
  return {
    conditionalFormats: listed(
      sheet.getConditionalFormattingRules().map(({ ranges: areas, rule }) => ({ range: ranges(areas), rule })),
    ),
    dataValidations: listed(
      workbook
        .getSheetBySheetId(sheet.getSheetId())
        ?.getDataValidations()
        .map((validation) => {
          const { ranges: areas, type, operator, formula1, formula2 } = validation.rule;
          return compact({
            range: ranges(areas),
            type,
            operator,
            formula1: formula1?.startsWith("[") ? deserializeListOptions(formula1).join() : formula1,
            formula2: formula2 || undefined,
          });
        }) ?? [],
    ),
  };
}

function rulesInFile({ conditionalRules, dataValidations }: WorkbookRangeResult, ops: readonly StructuralOp[]) {
  const current = (areas: readonly CellArea[]) => ranges(areas.flatMap((area) => mapRangeToCurrent(area, ops)));
  return {
    conditionalFormats: listed(
      conditionalRules.map(({ ranges: areas, ruleType, operator, formulas, text, deviations }) =>
        compact({ range: current(areas), rule: compact({ type: ruleType, operator, formulas, text, deviations }) }),
      ),
    ),
    dataValidations: listed(
      dataValidations.map(({ ranges: areas, ruleType, operator, formulas }) =>
        compact({ range: current(areas), type: ruleType, operator, formulas }),
      ),
    ),
  };
}

function filterOf(sheet: FWorksheet) {
  const filter = sheet.getFilter();
  if (!filter) return undefined;
  const area = filter.getRange().getRange();
  const columns: string[] = [];
  for (let column = area.startColumn; column <= area.endColumn; column++)
    if (filter.getColumnFilterCriteria(column)) columns.push(columnLabel(column));
  return compact({ range: areaAddress(area), filteredColumns: columns.length > 0 ? columns : undefined });
}

function freezeOf(sheet: FWorksheet) {
  const { xSplit, ySplit } = sheet.getFreeze();
  return xSplit > 0 || ySplit > 0 ? { rows: ySplit, columns: xSplit } : undefined;
}

/** Stretches of hidden rows or columns, as "3:5" or "B:C". */
function hiddenSpans(count: number, isHidden: (index: number) => boolean, label: (index: number) => string): string[] {
  const spans: string[] = [];
  for (let start = 0; start < count; start++) {
    if (!isHidden(start)) continue;
    let end = start;
    while (end + 1 < count && isHidden(end + 1)) end++;
    spans.push(`${label(start)}:${label(end)}`);
    start = end;
  }
  return spans;
}

function layoutOf(sheet: FWorksheet) {
  const worksheet = sheet.getSheet();
  // The items are sorted, since only the first ones of a long list are named.
  const merges = worksheet
    .getMergeData()
    .toSorted((one, other) => one.startRow - other.startRow || one.startColumn - other.startColumn);
  return {
    mergedCells: listed(merges.map(areaAddress)),
    frozen: freezeOf(sheet),
    filter: filterOf(sheet),
    hiddenRows: listed(
      hiddenSpans(
        sheet.getMaxRows(),
        // Rows hidden by a filter are left out. The file doesn't say which of them are also hidden manually.
        (row) => !worksheet.getRowRawVisible(row) && !worksheet.getRowFiltered(row),
        (row) => String(row + 1),
      ),
    ),
    hiddenColumns: listed(
      hiddenSpans(
        sheet.getMaxColumns(),
        (column) => !worksheet.getColVisible(column),
        (column) => columnLabel(column),
      ),
    ),
    notes: listed(sheet.getNotes().map(({ row, col, note }) => ({ cell: cellAddress(row, col), text: note }))),
  };
}

const FIRST_CELL: CellArea = { startRow: 0, startColumn: 0, endRow: 0, endColumn: 0 };

export async function readSheetFeatures(access: WorkbookAccess, sheetId?: string): Promise<SheetFeatures> {
  const { id, name } = findSheet(access, sheetId);
  const state = openedFile(access);
  const [workbook, sheet] = [shownWorkbook(access), gridSheet(access, id)];
  const layout = sheet && layoutOf(sheet);
  if (!state) {
    const visuals = access.engine.getSnapshot().sheets.find((one) => one.id === id)?.visuals ?? [];
    return { sheetId: id, name, ...compact({ ...layout, visuals: listed(visuals.map(describeVisual(sheet))) }) };
  }
  const { editJournal, appliedCfSheets, appliedDvSheets, sheetProtections } = state;
  const read = isSheetInGrid(state, id) ? undefined : await readScreen(state, id, FIRST_CELL);
  const inGrid = sheet && workbook ? rulesInGrid(sheet, workbook) : undefined;
  const inFile = read && rulesInFile(read.raw, editJournal.structuralOps.get(id) ?? []);
  const { frozenRows: _, frozenColumns: __, ...setup } = effectivePageSetup(state, id);
  // A print area that was removed is omitted, like one that never existed.
  const pageSetup = Object.entries(setup).filter(([, value]) => value !== null);
  const isProtected = (editJournal.sheetProtection.get(id) ?? sheetProtections.get(id))?.protected;
  return {
    sheetId: id,
    name,
    ...compact({
      ...layout,
      conditionalFormats:
        (appliedCfSheets.has(id) ? undefined : inFile?.conditionalFormats) ?? inGrid?.conditionalFormats,
      dataValidations: (appliedDvSheets.has(id) ? undefined : inFile?.dataValidations) ?? inGrid?.dataValidations,
      tables: listed(tablesOn(state, name)),
      pivotTables: listed(pivotsOf(state, id)),
      visuals: listed(shownVisuals(state, id).map(describeVisual(sheet))),
      sparklines: listed(
        effectiveSparklineGroups(state, id).map(({ type, cells }) => ({
          type,
          cells: cells.map(({ cell }) => cell).join(","),
        })),
      ),
      links: listed(linksOn(state, id).map(({ row, column, target }) => ({ cell: cellAddress(row, column), target }))),
      pageSetup: pageSetup.length > 0 ? Object.fromEntries(pageSetup) : undefined,
      protected: isProtected || undefined,
    }),
  };
}

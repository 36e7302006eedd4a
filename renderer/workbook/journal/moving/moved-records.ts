/** Adjusts the different kinds of journal records when rows or columns of a sheet are inserted, removed or moved. */
import { isRecord } from "../../../../shared/index.ts";
import {
  areaAddress,
  cellAddress,
  parseArea,
  parseCell,
  type SheetTable,
  tableStyleSchema,
  type WorkbookPivotAdd,
} from "../../../../shared/workbook/index.ts";
import {
  BROKEN_REFERENCE,
  type Shift,
  sheetNameMatches,
  shiftArea,
  shiftFormula,
  shiftIndex,
  shiftSource,
  shiftTable,
  type TableShape,
} from "../../../../xlsx-runtime/formulas/index.ts";
import {
  type AddedTable,
  type AddedVisual,
  type CellKey,
  cellKey,
  type JournalCell,
  type PageSetup,
  type PivotRefreshUpdate,
  placeOfKey,
  type SheetId,
  type SparklineChange,
  type VisualEdit,
} from "../edit-journal.ts";
import type { ChangedFilterColumn, TableFilter } from "../filter-changes.ts";
import { shiftAnchor } from "./anchors.ts";

export interface Moving {
  readonly sheetId: SheetId;
  readonly sheetName: string;
  readonly shift: Shift;
  /** The file's tables on that sheet before the shift. */
  readonly tables: readonly TableShape[];
}

type Position = readonly [row: number, column: number];

export function movedPosition([row, column]: Position, shift: Shift): Position | undefined {
  const to = shiftIndex(shift.axis === "row" ? row : column, shift);
  if (to === undefined) return undefined;
  return shift.axis === "row" ? [to, column] : [row, to];
}

/** The formula after the shift. `isOnSheet` tells whether it is on the sheet whose rows or columns move. */
export function movedFormula(formula: string, { sheetName, shift }: Moving, isOnSheet: boolean): string {
  return shiftFormula(formula, (qualifier) =>
    (qualifier === undefined ? isOnSheet : sheetNameMatches(qualifier, sheetName)) ? [shift] : [],
  );
}

/** The moved cell, or the same object if nothing changes. */
export function movedCell(cell: JournalCell, moving: Moving, isOnSheet: boolean): JournalCell | undefined {
  const from = [cell.row, cell.column] as const;
  const to = isOnSheet ? movedPosition(from, moving.shift) : from;
  if (!to) return undefined;
  const formula = cell.formula && movedFormula(cell.formula, moving, isOnSheet);
  if (to[0] === cell.row && to[1] === cell.column && formula === cell.formula) return cell;
  return { ...cell, row: to[0], column: to[1], ...(formula && { formula }) };
}

export function movedKey(key: CellKey, { shift }: Moving): CellKey | undefined {
  const { row, column } = placeOfKey(key);
  const to = movedPosition([row, column], shift);
  return to && cellKey(...to);
}

/** The target of a link, which may be a moved place in the workbook. */
export const movedTarget = (target: string | null, moving: Moving): string | null =>
  target?.startsWith("#") ? `#${movedFormula(target.slice(1), moving, false)}` : target;

/** The remaining print areas or titles. Null if there are none left. */
export const followedAreas = (areas: string, follow: (area: string) => string): string | null =>
  areas
    .split(",")
    .map(follow)
    .filter((area) => !area.includes(BROKEN_REFERENCE))
    .join() || null;

/**
 * The page setup with moved page breaks, print area and titles. Frozen panes are numbers of rows and columns, which
 * stay the same.
 */
export function movedPageSetup(setup: PageSetup, moving: Moving): PageSetup {
  const { shift } = moving;
  const moved = { ...setup };
  const breaks = shift.axis === "row" ? "rowBreaks" : "colBreaks";
  const lines = setup[breaks];
  // A break before the first row or column has no effect, and is removed.
  if (lines) moved[breaks] = lines.flatMap((line) => shiftIndex(line, shift) || []);
  for (const key of ["printArea", "printTitles"] as const) {
    const areas = setup[key];
    if (areas) moved[key] = followedAreas(areas, (area) => movedFormula(area, moving, true));
  }
  return moved;
}

/** The criteria of a table's filter, without those of removed columns. */
export function movedFilter([table, asked]: readonly [string, TableFilter], { shift }: Moving) {
  if (shift.axis === "row") return [[table, asked] as const];
  const moved = [...asked].flatMap(([column, one]) => {
    const to = shiftIndex(column, shift);
    return to === undefined ? [] : [[to, one] as const];
  });
  return [[table, new Map(moved)] as const];
}

/** The place of a changed filter column. Changes of a removed column are dropped. */
export function movedFilterColumn(column: ChangedFilterColumn, { shift }: Moving): readonly ChangedFilterColumn[] {
  if (column === "whole filter" || shift.axis === "row") return [column];
  const to = shiftIndex(column, shift);
  return to === undefined ? [] : [to];
}

/** The changed list, or the same object if nothing changes. */
function changedItems<Item>(items: readonly Item[], change: (item: Item) => Item): readonly Item[] {
  const after = items.map(change);
  return after.some((item, at) => item !== items[at]) ? after : items;
}

/**
 * A chart with all its references changed, which are found by the names of their properties. The same object if nothing
 * changes.
 */
export function followedChart<Chart extends object>(chart: Chart, change: (reference: string) => string): Chart {
  const follow = (reference: string) => reference && change(reference);
  const changes = Object.entries(chart).flatMap(([key, part]: [string, unknown]) => {
    let after = part;
    if (typeof part === "string") after = key.endsWith("Ref") ? follow(part) : part;
    else if (Array.isArray(part) && key.endsWith("Refs")) after = changedItems(part, follow);
    else if (Array.isArray(part) && isRecord(part[0])) after = changedItems(part, (one) => followedChart(one, change));
    return after === part ? [] : [[key, after] as const];
  });
  return changes.length === 0 ? chart : { ...chart, ...Object.fromEntries(changes) };
}

/** An object with all references changed if it is a chart. The same object if nothing changes. */
export function followedVisual<Visual extends { readonly chart?: object }>(
  visual: Visual,
  change: (reference: string) => string,
): Visual {
  const chart = visual.chart && followedChart(visual.chart, change);
  return chart === visual.chart ? visual : { ...visual, chart };
}

export const movedChart = <Chart extends object>(chart: Chart, moving: Moving): Chart =>
  followedChart(chart, (reference) => movedFormula(reference, moving, false));

/** An added object after the shift: it moves with its cells, and a chart refers to the new places of its data. */
export function movedAddedVisual(visual: AddedVisual, moving: Moving): AddedVisual {
  return followedVisual(movedVisual(visual, moving), (reference) => movedFormula(reference, moving, false));
}

export function movedVisual<Visual extends AddedVisual | VisualEdit>(
  visual: Visual,
  { sheetId, shift }: Moving,
): Visual {
  const editAs = "editAs" in visual ? visual.editAs : undefined;
  return visual.sheetId === sheetId && visual.anchor
    ? { ...visual, anchor: shiftAnchor(visual.anchor, shift, editAs) }
    : visual;
}

export const shapeOfAdded = ({ area, columnNames, hasTotals, lacksHeader }: AddedTable): TableShape => ({
  area,
  headerRows: lacksHeader ? 0 : 1,
  totalsRows: hasTotals ? 1 : 0,
  columns: columnNames,
});

/** The shape of a table in the form of added tables. */
export const addedShape = ({ area, headerRows, totalsRows, columns }: TableShape) => ({
  area,
  columnNames: [...columns],
  hasTotals: totalsRows > 0,
  lacksHeader: headerRows === 0,
});

/** The format of a stored table in the form of added tables, which have fewer settings. */
export function addedLook({ styleName, showRowStripes }: SheetTable): Pick<AddedTable, "bandedRows" | "style"> {
  const style = tableStyleSchema.safeParse(styleName).data;
  return { bandedRows: showRowStripes, ...(style && { style }) };
}

export function movedTable(table: AddedTable, { sheetId, shift }: Moving): AddedTable[] {
  if (table.sheetId !== sheetId) return [table];
  const moved = shiftTable(shapeOfAdded(table), shift);
  return moved ? [{ ...table, ...addedShape(moved) }] : [];
}

export function movedPivot(pivot: WorkbookPivotAdd, { sheetId, shift, tables }: Moving): WorkbookPivotAdd[] {
  const { location: from, sourceArea: source } = pivot;
  const location = pivot.sheetId === sheetId ? shiftArea(from, shift) : from;
  const sourceArea = pivot.sourceSheetId === sheetId ? shiftSource(source, shift, tables) : source;
  return location && sourceArea ? [{ ...pivot, location, sourceArea }] : [];
}

export function movedPivotUpdate(update: PivotRefreshUpdate, moving: Moving): PivotRefreshUpdate[] {
  const { sheetId, newOutputRef, relayout, source } = update;
  const output = parseArea(newOutputRef);
  const area = sheetId === moving.sheetId && output ? shiftArea(output, moving.shift) : output;
  const [layout] = relayout ? movedPivot(relayout, moving) : [];
  // If the source was removed, people are told at the next refresh.
  const summed = source?.sheetId === moving.sheetId && shiftSource(source.area, moving.shift, moving.tables);
  return area && !relayout === !layout
    ? [
        {
          ...update,
          newOutputRef: areaAddress(area),
          ...(layout && { relayout: layout }),
          ...(source && summed && { source: { ...source, area: summed } }),
        },
      ]
    : [];
}

export function movedSparklines(change: SparklineChange, moving: Moving): SparklineChange[] {
  const isOnSheet = change.sheetId === moving.sheetId;
  const cells = change.cells.flatMap(({ cell, sourceRef }) => {
    const at = parseCell(cell);
    const from = at && ([at.row, at.column] as const);
    const to = from && isOnSheet ? movedPosition(from, moving.shift) : from;
    return to ? [{ cell: cellAddress(...to), sourceRef: movedFormula(sourceRef, moving, isOnSheet) }] : [];
  });
  return cells.length > 0 ? [{ ...change, cells }] : [];
}

/** Collapses and expands groups of rows and columns by hiding them. Each is one undo step. */
import { ICommandService, type IMutationInfo, type IRange, IUndoRedoService, sequenceExecute } from "@univerjs/core";
import {
  SetColDataMutation,
  SetColHiddenMutation,
  SetColVisibleMutation,
  SetRowDataMutation,
  SetRowHiddenMutation,
  SetRowVisibleMutation,
} from "@univerjs/sheets";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { clamp, wholeNumbers } from "../../../shared/index.ts";
import {
  type GridRuntime,
  keepScreenFilled,
  keepTyping,
  type LineOutline,
  outlineOf,
  targetOf,
  withOutline,
} from "../grid/index.ts";
import { coversColumns, onSelection } from "../view/index.ts";
import { linesToShow, type OutlinedLines, type OutlineGroup, outlineGroups, signLine } from "./groups.ts";

export type Axis = "row" | "column";

const MUTATIONS = {
  row: { hide: SetRowHiddenMutation.id, show: SetRowVisibleMutation.id, set: SetRowDataMutation.id },
  column: { hide: SetColHiddenMutation.id, show: SetColVisibleMutation.id, set: SetColDataMutation.id },
} as const;

/** The grid's records of rows or columns, by their index. */
export function linesOf(sheet: FWorksheet, axis: Axis) {
  const model = sheet.getSheet();
  return axis === "row" ? model.getRowManager().getRowData() : model.getColumnManager().getColumnData();
}

export function outlinedLines(sheet: FWorksheet, axis: Axis): OutlinedLines {
  const levels = new Map<number, number>();
  const collapsed = new Set<number>();
  for (const [key, line] of Object.entries(linesOf(sheet, axis))) {
    if (!line?.custom) continue;
    const outline = outlineOf(line);
    if (outline.level > 0) levels.set(Number(key), outline.level);
    if (outline.collapsed) collapsed.add(Number(key));
  }
  const { summaryAbove, summaryLeft } = sheet.getSheet().getConfig().custom ?? {};
  return { levels, collapsed, totalsFirst: (axis === "row" ? summaryAbove : summaryLeft) === true };
}

export function isHidden(sheet: FWorksheet, axis: Axis, line: number): boolean {
  return linesOf(sheet, axis)[line]?.hd === 1;
}

/** Joins adjacent rows or columns to ranges. */
function rangesOf(sheet: FWorksheet, axis: Axis, lines: readonly number[]): IRange[] {
  const spans: [start: number, end: number][] = [];
  for (const line of lines) {
    const last = spans.at(-1);
    if (last && last[1] === line - 1) last[1] = line;
    else spans.push([line, line]);
  }
  return spans.map(([start, end]) =>
    axis === "row"
      ? { startRow: start, endRow: end, startColumn: 0, endColumn: sheet.getMaxColumns() - 1 }
      : { startRow: 0, endRow: sheet.getMaxRows() - 1, startColumn: start, endColumn: end },
  );
}

interface Step {
  readonly redo: IMutationInfo;
  readonly undo: IMutationInfo;
}

function hiding(sheet: FWorksheet, axis: Axis, lines: readonly number[], isHiding: boolean): Step[] {
  const changed = lines.filter((line) => isHidden(sheet, axis, line) !== isHiding);
  if (changed.length === 0) return [];
  const params = { ...targetOf(sheet), ranges: rangesOf(sheet, axis, changed) };
  const [hide, show] = [
    { id: MUTATIONS[axis].hide, params },
    { id: MUTATIONS[axis].show, params: { ...params } },
  ];
  return [isHiding ? { redo: hide, undo: show } : { redo: show, undo: hide }];
}

/** The mutation that changes outline properties of rows or columns. Only the given properties change. */
function outlining(sheet: FWorksheet, axis: Axis, changes: ReadonlyMap<number, Partial<LineOutline>>): Step[] {
  const lines = linesOf(sheet, axis);
  const changed = [...changes].flatMap(([line, change]) => {
    // A group at the edge of the sheet has no row or column beside it.
    if (line < 0) return [];
    const before = outlineOf(lines[line]);
    const after = { ...before, ...change };
    return before.level === after.level && before.collapsed === after.collapsed ? [] : [{ line, after }];
  });
  if (changed.length === 0) return [];
  const mutation = (entries: readonly (readonly [number, object])[]) => ({
    id: MUTATIONS[axis].set,
    params: { ...targetOf(sheet), [axis === "row" ? "rowData" : "columnData"]: Object.fromEntries(entries) },
  });
  return [
    {
      redo: mutation(changed.map(({ line, after }) => [line, withOutline(after)])),
      undo: mutation(changed.map(({ line }) => [line, { custom: lines[line]?.custom }])),
    },
  ];
}

/** Runs the steps. Nothing happens if the sheet is protected, of which people are told elsewhere. */
function carryOut({ univer }: GridRuntime, sheet: FWorksheet, steps: readonly Step[]): void {
  if (steps.length === 0) return;
  const injector = univer.__getInjector();
  const redoMutations = steps.map(({ redo }) => redo);
  if (!sequenceExecute(redoMutations, injector.get(ICommandService)).result) return;
  const undoMutations = steps.map(({ undo }) => undo).reverse();
  injector.get(IUndoRedoService).pushUndoRedo({ unitID: targetOf(sheet).unitId, undoMutations, redoMutations });
}

export function setOutlineLevels(
  runtime: GridRuntime,
  sheet: FWorksheet,
  axis: Axis,
  levels: ReadonlyMap<number, number>,
): void {
  const changes = new Map([...levels].map(([line, level]) => [line, { level }]));
  carryOut(runtime, sheet, outlining(sheet, axis, changes));
}

const linesFrom = ({ start, end }: Pick<OutlineGroup, "start" | "end">) => wholeNumbers(start, end);

export function foldGroup(runtime: GridRuntime, sheet: FWorksheet, axis: Axis, group: OutlineGroup): void {
  setFolded(runtime, sheet, axis, [group], true);
}

/** Collapses or expands groups as one undo step. An expanded group shows all its rows or columns. */
export function setFolded(
  runtime: GridRuntime,
  sheet: FWorksheet,
  axis: Axis,
  groups: readonly Pick<OutlineGroup, "start" | "end">[],
  isFolded: boolean,
): void {
  const lines = outlinedLines(sheet, axis);
  const fillScreen = keepScreenFilled(sheet, axis);
  carryOut(runtime, sheet, [
    ...outlining(sheet, axis, new Map(groups.map((group) => [signLine(lines, group), { collapsed: isFolded }]))),
    ...hiding(sheet, axis, groups.flatMap(linesFrom), isFolded),
  ]);
  void fillScreen();
}

export function unfoldGroup(runtime: GridRuntime, sheet: FWorksheet, axis: Axis, group: OutlineGroup): void {
  const lines = outlinedLines(sheet, axis);
  carryOut(runtime, sheet, [
    ...outlining(sheet, axis, new Map([[signLine(lines, group), { collapsed: false }]])),
    ...hiding(sheet, axis, linesToShow(lines, group), false),
  ]);
}

/**
 * Shows a number of outline levels. The first one only has what is outside all groups, the second also the outermost
 * groups, and so on.
 */
export function showLevels(runtime: GridRuntime, sheet: FWorksheet, axis: Axis, count: number): void {
  const lines = outlinedLines(sheet, axis);
  const signs = new Map<number, { collapsed: boolean }>();
  for (const group of outlineGroups(lines)) {
    const sign = signLine(lines, group);
    signs.set(sign, { collapsed: signs.get(sign)?.collapsed || group.level >= count });
  }
  const fillScreen = keepScreenFilled(sheet, axis);
  const inOrder = [...lines.levels].sort(([a], [b]) => a - b);
  const linesWhere = (isWanted: (level: number) => boolean) =>
    inOrder.flatMap(([line, level]) => (isWanted(level) ? line : []));
  carryOut(runtime, sheet, [
    ...outlining(sheet, axis, signs),
    ...hiding(
      sheet,
      axis,
      linesWhere((level) => level >= count),
      true,
    ),
    ...hiding(
      sheet,
      axis,
      linesWhere((level) => level < count),
      false,
    ),
  ]);
  void fillScreen();
}

const MAX_LEVEL = 7;

/** Moves rows or columns one level deeper or higher. */
function shiftLevels(
  runtime: GridRuntime,
  sheet: FWorksheet,
  axis: Axis,
  { start, end }: Pick<OutlineGroup, "start" | "end">,
  by: 1 | -1,
): void {
  const lines = linesOf(sheet, axis);
  const levels = new Map<number, number>();
  for (let line = start; line <= end; line++) levels.set(line, clamp(outlineOf(lines[line]).level + by, 0, MAX_LEVEL));
  setOutlineLevels(runtime, sheet, axis, levels);
}

/** Groups or ungroups the selected rows, or columns if whole ones are selected. */
const shiftSelected = (by: 1 | -1) =>
  onSelection(async (target) => {
    await keepTyping(target.workbook);
    const { runtime, sheet, range } = target;
    const { startRow, endRow, startColumn, endColumn } = range.getRange();
    if (coversColumns(target, range.getRange()))
      shiftLevels(runtime, sheet, "column", { start: startColumn, end: endColumn }, by);
    else shiftLevels(runtime, sheet, "row", { start: startRow, end: endRow }, by);
  });
export const groupSelected = shiftSelected(1);
export const ungroupSelected = shiftSelected(-1);

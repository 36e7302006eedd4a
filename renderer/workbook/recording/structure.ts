/** Records changes of rows, columns and merged cells. */
import {
  BooleanNumber,
  type IColumnData,
  type IObjectArrayPrimitiveType,
  type IRange,
  type IRowData,
  type IWorksheetData,
  type Nullable,
} from "@univerjs/core";
import {
  AddWorksheetMergeMutation,
  type IAddWorksheetMergeMutationParams,
  type IInsertColMutationParams,
  type IInsertRowMutationParams,
  type IMoveColumnsMutationParams,
  type IMoveRowsMutationParams,
  InsertColMutation,
  InsertRowMutation,
  type IRemoveColMutationParams,
  type IRemoveRowsMutationParams,
  type IRemoveWorksheetMergeMutationParams,
  type ISetColDataMutationParams,
  type ISetColHiddenMutationParams,
  type ISetRowDataMutationParams,
  type ISetRowHiddenMutationParams,
  type ISetWorksheetColWidthMutationParams,
  type ISetWorksheetRowHeightMutationParams,
  type ISetWorksheetRowIsAutoHeightMutationParams,
  MoveColsMutation,
  MoveRowsMutation,
  RemoveColMutation,
  RemoveRowMutation,
  RemoveWorksheetMergeMutation,
  SetColDataMutation,
  SetColHiddenMutation,
  SetColVisibleMutation,
  SetRowDataMutation,
  SetRowHiddenMutation,
  SetRowVisibleMutation,
  SetWorksheetColWidthMutation,
  SetWorksheetRowHeightMutation,
  SetWorksheetRowIsAutoHeightMutation,
} from "@univerjs/sheets";
import { FORMULA_MAX_COLUMN, FORMULA_MAX_ROW } from "../../../shared/workbook/index.ts";
import { isFitted, measureMaxDigitWidth, outlineOf, type RowsChange, rowsOf } from "../grid/index.ts";
import {
  appendStructuralOps,
  gridStyleToEdit,
  type JournalChange,
  type SheetId,
  type StructuralOp,
} from "../journal/index.ts";
import { followsStructure, type NamedRecorder, type Recorder, type Recording, recorderOf } from "./recorder.ts";

/** The most inserted, removed or moved rows or columns in one operation, and the longest span for other operations. */
const MAX_INSERTED = 10_000;
const MAX_SPAN = 100_000;

type Axis = "row" | "col";
const spanOf = (axis: Axis, { startRow, endRow, startColumn, endColumn }: IRange) =>
  axis === "row" ? ([startRow, endRow] as const) : ([startColumn, endColumn] as const);

function append({ state }: Recording, sheetId: SheetId, ops: Iterable<StructuralOp>) {
  return appendStructuralOps(state, sheetId, [...ops]);
}

function* splices(kind: "insert" | "remove", axis: Axis, range: IRange): Generator<StructuralOp> {
  const [index, end] = spanOf(axis, range);
  for (let rest = end - index + 1; rest > 0; rest -= MAX_INSERTED)
    yield { kind: `${kind}-${axis}s`, index, count: Math.min(rest, MAX_INSERTED) };
}

/** Splits a move into operations of limited size. When rows move down, each part makes room for the next one. */
function* moves(axis: Axis, range: IRange, target: IRange): Generator<StructuralOp> {
  const [[start, end], [before]] = [spanOf(axis, range), spanOf(axis, target)];
  for (let done = 0; done <= end - start; done += MAX_INSERTED) {
    const count = Math.min(end - start + 1 - done, MAX_INSERTED);
    const from = before < start ? done : 0;
    yield { kind: `move-${axis}s`, index: start + from, count, before: before + from };
  }
}

type SpanOp = Extract<StructuralOp, { start: number }>;
type SpanChange = SpanOp extends infer Op ? (Op extends SpanOp ? Omit<Op, "start" | "end"> : never) : never;

function* spans(start: number, end: number, change: SpanChange): Generator<StructuralOp> {
  for (let from = start; from <= end; from += MAX_SPAN)
    yield { ...change, start: from, end: Math.min(end, from + MAX_SPAN - 1) } as SpanOp;
}

/**
 * The operations for new sizes, given as one value for all ranges or by index. Adjacent rows or columns of the same
 * size share one.
 */
function* sizes(
  axis: Axis,
  ranges: readonly IRange[],
  given: number | IObjectArrayPrimitiveType<Nullable<number>>,
  unitsOf: (pixels: number) => number,
): Generator<StructuralOp> {
  const change = (pixels: Nullable<number>): SpanChange =>
    pixels === 0
      ? { kind: `set-${axis}s-hidden`, hidden: true }
      : { kind: `set-${axis}-size`, size: pixels ? unitsOf(pixels) : null };
  for (const range of ranges) {
    const [start, end] = spanOf(axis, range);
    if (typeof given === "number") {
      yield* spans(start, end, change(given));
      continue;
    }
    let from = start;
    for (let line = start; line <= end; line++) {
      if (line < end && given[line + 1] === given[from]) continue;
      yield* spans(from, line, change(given[from]));
      from = line + 1;
    }
  }
}

const MAX_UNITS = 500;
const points = (pixels: number) => Math.min(MAX_UNITS, (pixels * 72) / 96);
/** Returns a function that converts pixels to the unit of column widths, the width of a digit in the default font. */
const characters = ({ state }: Recording) => {
  const digitWidth = measureMaxDigitWidth(state.file);
  return (pixels: number) => Math.min(MAX_UNITS, pixels / digitWidth);
};

const hiding =
  (axis: Axis, hidden: boolean): Recorder<ISetRowHiddenMutationParams | ISetColHiddenMutationParams> =>
  ({ subUnitId, ranges }, recording) =>
    append(
      recording,
      subUnitId,
      ranges.flatMap((range) => [...spans(...spanOf(axis, range), { kind: `set-${axis}s-hidden`, hidden })]),
    );

/**
 * The operations for merges. Merges that reach to the end of the grid reach to the end of the sheet, which may have
 * more rows.
 */
const mergeOps = (
  kind: "merge-cells" | "unmerge-cells",
  ranges: readonly IRange[],
  { rowCount = Infinity, columnCount = Infinity }: Partial<IWorksheetData>,
): StructuralOp[] =>
  ranges.map(({ startRow, startColumn, endRow, endColumn }) => ({
    kind,
    range: {
      startRow,
      startColumn,
      endRow: endRow < rowCount - 1 ? endRow : FORMULA_MAX_ROW,
      endColumn: endColumn < columnCount - 1 ? endColumn : FORMULA_MAX_COLUMN,
    },
  }));

const merging =
  (kind: "merge-cells" | "unmerge-cells"): Recorder<IAddWorksheetMergeMutationParams> =>
  ({ subUnitId, ranges }, recording) =>
    // A save adjusts merged cells to moved rows and columns by itself.
    followsStructure(recording)
      ? undefined
      : append(
          recording,
          subUnitId,
          mergeOps(kind, ranges, recording.workbook.getSheetBySheetId(subUnitId)?.getConfig() ?? {}),
        );

type Lines<Line> = IObjectArrayPrimitiveType<Nullable<Partial<Line>>>;

/** The operations for outline levels. Adjacent rows or columns of the same level share one. */
function outlineOps(axis: Axis, lines: Lines<IRowData | IColumnData>): StructuralOp[] {
  const runs: { readonly start: number; end: number; readonly level: number; readonly collapsed: boolean }[] = [];
  for (const [key, line] of Object.entries(lines)) {
    if (!line || !("custom" in line)) continue;
    const { level, collapsed } = outlineOf(line);
    const last = runs.at(-1);
    if (last?.end === +key - 1 && last.level === level && last.collapsed === collapsed) last.end++;
    else runs.push({ start: +key, end: +key, level, collapsed });
  }
  return runs.flatMap(({ start, end, ...outline }) => [
    ...spans(start, end, { kind: `set-${axis}s-outline`, ...outline }),
  ]);
}

function rowOps({ workbook }: Recording, rows: Lines<IRowData>): StructuralOp[] {
  const ops = Object.entries(rows).flatMap(([key, row]) => {
    const style = workbook.getStyles().get(row?.s);
    return [
      ...(row?.h ? spans(+key, +key, { kind: "set-row-size", size: points(row.h) }) : []),
      ...(row?.hd !== undefined ? spans(+key, +key, { kind: "set-rows-hidden", hidden: row.hd === 1 }) : []),
      ...(style ? spans(+key, +key, { kind: "set-row-style", style: gridStyleToEdit(style) }) : []),
    ];
  });
  return [...ops, ...outlineOps("row", rows)];
}

/** The data of inserted rows or columns by their final index. They are visible unless the data say otherwise. */
function placed<Line extends IRowData | IColumnData>(
  lines: Lines<Line> | undefined,
  placeOf: (at: number) => number | undefined,
): Lines<Line> {
  return Object.fromEntries(
    Object.entries(lines ?? {}).map(([key, line]) => [placeOf(Number(key)), { ...line, hd: line?.hd || undefined }]),
  );
}

function columnOps(recording: Recording, columns: Lines<IColumnData>): StructuralOp[] {
  const unitsOf = characters(recording);
  const ops = Object.entries(columns).flatMap(([key, column]) => {
    const style = recording.workbook.getStyles().get(column?.s);
    return [
      ...(column?.w
        ? spans(+key, +key, { kind: "set-col-size", size: unitsOf(column.w), ...(isFitted(column) && { fits: true }) })
        : []),
      ...(column?.hd !== undefined ? spans(+key, +key, { kind: "set-cols-hidden", hidden: column.hd === 1 }) : []),
      ...(style ? spans(+key, +key, { kind: "set-col-style", style: gridStyleToEdit(style) }) : []),
    ];
  });
  return [...ops, ...outlineOps("col", columns)];
}

/** Records all rows, columns and merged cells of a sheet that isn't in the file. */
export function recordLayout(recording: Recording, sheetId: SheetId, sheet: Partial<IWorksheetData>): JournalChange {
  const { rowData = {}, columnData = {}, mergeData = [] } = sheet;
  return append(recording, sheetId, [
    ...rowOps(recording, rowData),
    ...columnOps(recording, columnData),
    ...mergeOps("merge-cells", mergeData, sheet),
  ]);
}

export const STRUCTURE_RECORDERS: readonly NamedRecorder[] = [
  // Rows and columns that a save has removed from the file are restored with all their settings.
  recorderOf<IInsertRowMutationParams & RowsChange>(InsertRowMutation, (params, recording) => {
    const { subUnitId, range, ranges = [range], rowInfo } = params;
    const places = [...rowsOf(params)];
    const rows = placed(rowInfo, (at) => places[at]);
    const known = recording.workbook.getSheetBySheetId(subUnitId)?.getRowManager();
    // The height is recorded only if it isn't automatic.
    const isSized = ({ startRow }: IRange) =>
      recording.takesOver || known?.getRow(startRow - 1)?.ia === BooleanNumber.FALSE;
    const ops = ranges.flatMap((one) => {
      const own: Lines<IRowData> = {};
      for (const row of rowsOf({ range: one })) if (rows[row]) own[row] = rows[row];
      return isSized(one) ? rowOps(recording, own) : outlineOps("row", own);
    });
    return append(recording, subUnitId, [...ranges.flatMap((one) => [...splices("insert", "row", one)]), ...ops]);
  }),
  recorderOf<IInsertColMutationParams>(InsertColMutation, ({ subUnitId, range, colInfo }, recording) => {
    const columns = placed(colInfo, (at) => range.startColumn + at);
    return append(recording, subUnitId, [...splices("insert", "col", range), ...columnOps(recording, columns)]);
  }),
  recorderOf<IRemoveRowsMutationParams & RowsChange>(
    RemoveRowMutation,
    ({ subUnitId, range, ranges = [range] }, recording) =>
      append(
        recording,
        subUnitId,
        ranges.toReversed().flatMap((one) => [...splices("remove", "row", one)]),
      ),
  ),
  recorderOf<IRemoveColMutationParams>(RemoveColMutation, ({ subUnitId, range }, recording) =>
    append(recording, subUnitId, splices("remove", "col", range)),
  ),
  recorderOf<IMoveRowsMutationParams>(MoveRowsMutation, ({ subUnitId, sourceRange, targetRange }, recording) =>
    append(recording, subUnitId, moves("row", sourceRange, targetRange)),
  ),
  recorderOf<IMoveColumnsMutationParams>(MoveColsMutation, ({ subUnitId, sourceRange, targetRange }, recording) =>
    append(recording, subUnitId, moves("col", sourceRange, targetRange)),
  ),
  recorderOf<IAddWorksheetMergeMutationParams>(AddWorksheetMergeMutation, merging("merge-cells")),
  recorderOf<IRemoveWorksheetMergeMutationParams>(RemoveWorksheetMergeMutation, merging("unmerge-cells")),
  recorderOf(SetRowHiddenMutation, hiding("row", true)),
  recorderOf(SetRowVisibleMutation, hiding("row", false)),
  recorderOf(SetColHiddenMutation, hiding("col", true)),
  recorderOf(SetColVisibleMutation, hiding("col", false)),
  recorderOf<ISetWorksheetRowHeightMutationParams>(
    SetWorksheetRowHeightMutation,
    ({ subUnitId, ranges, rowHeight }, recording) =>
      append(recording, subUnitId, sizes("row", ranges, rowHeight, points)),
  ),
  recorderOf<ISetWorksheetColWidthMutationParams>(
    SetWorksheetColWidthMutation,
    ({ subUnitId, ranges, colWidth }, recording) => {
      const columns = recording.workbook.getSheetBySheetId(subUnitId)?.getColumnManager();
      const ops = [...sizes("col", ranges, colWidth, characters(recording))];
      return append(
        recording,
        subUnitId,
        ops.map((op) =>
          op.kind === "set-col-size" && isFitted(columns?.getColumn(op.start)) ? { ...op, fits: true } : op,
        ),
      );
    },
  ),
  // A height that people set also turns off the automatic height.
  recorderOf<ISetWorksheetRowIsAutoHeightMutationParams>(
    SetWorksheetRowIsAutoHeightMutation,
    ({ subUnitId, ranges, autoHeightInfo }, recording) =>
      autoHeightInfo === BooleanNumber.TRUE
        ? append(recording, subUnitId, sizes("row", ranges, {}, points))
        : undefined,
  ),
  recorderOf<ISetRowDataMutationParams>(SetRowDataMutation, ({ subUnitId, rowData }, recording) =>
    append(recording, subUnitId, rowOps(recording, rowData)),
  ),
  recorderOf<ISetColDataMutationParams>(SetColDataMutation, ({ subUnitId, columnData }, recording) =>
    append(recording, subUnitId, columnOps(recording, columnData)),
  ),
];

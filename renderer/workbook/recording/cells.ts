/** Records changes of cell contents and formats. */
import type { ICellData, IRange, IStyleData, Worksheet } from "@univerjs/core";
import {
  type IMoveRangeMutationParams,
  type IRemoveNumfmtMutationParams,
  type IReorderRangeMutationParams,
  type ISetNumfmtMutationParams,
  type ISetRangeValuesMutationParams,
  MoveRangeMutation,
  RemoveNumfmtMutation,
  ReorderRangeMutation,
  SetNumfmtMutation,
  SetRangeValuesMutation,
} from "@univerjs/sheets";
import { getOrCreate, groupBy, isRecord } from "../../../shared/index.ts";
import type { CellArea, CellPosition } from "../../../shared/workbook/index.ts";
import { readsSpan, readsWithinSpan } from "../../../xlsx-runtime/formulas/index.ts";
import { RewriteFormulasMutation, type RewrittenFormulas, rewrittenCells } from "../formulas/index.ts";
import { reorderedRows, replacesCells } from "../grid/index.ts";
import {
  appendStructuralOps,
  CellEdits,
  type CellKey,
  cellKey,
  cellsOfMatrix,
  changeOf,
  gridStyleToEdit,
  type JournalCell,
  type JournalChange,
  joined,
  mergeCellJson,
  type SheetId,
  setEntry,
  sheetNames,
  toFileIndex,
} from "../journal/index.ts";
import { sheetExtent } from "../view/index.ts";
import { cellReader, linkInText, plainValue, wholeCell } from "./cell-contents.ts";
import { moveLinks, reorderLinks } from "./moved-links.ts";
import { followsStructure, type NamedRecorder, type Recording, recorderOf } from "./recorder.ts";

/** The journal entry of an emptied cell, on which completely replaced cells are based. */
const EMPTIED = mergeCellJson(undefined, 0, 0, null);

/** Converts formats, and remembers the results, since thousands of cells in a long list share one. */
function eachStyleOnce(): typeof gridStyleToEdit {
  const edits = new Map<IStyleData, ReturnType<typeof gridStyleToEdit>>();
  return (style) => getOrCreate(edits, style, () => gridStyleToEdit(style));
}

type GivenCell = readonly [row: number, column: number, data: unknown];

/** Whether a change writes contents. */
const isContent = (given: unknown): boolean => isRecord(given) && ("v" in given || "f" in given || "p" in given);

/**
 * The format for a value that replaces a formula. The number format that came with the formula's result is kept, but
 * only the grid has it, so it must be recorded.
 */
function formatOfResult(
  { state, workbook }: Recording,
  sheetId: SheetId,
): (row: number, column: number, given: unknown, previous: JournalCell | undefined) => IStyleData | undefined {
  const cells = workbook.getSheetBySheetId(sheetId)?.getCellMatrix();
  const ofFile = state.formulasOfFile.get(sheetId);
  const ops = state.editJournal.structuralOps.get(sheetId) ?? [];
  const hadFormula = (row: number, column: number) => {
    const [fileRow, fileColumn] = [toFileIndex(ops, "row", row), toFileIndex(ops, "column", column)];
    return fileRow !== undefined && fileColumn !== undefined && ofFile?.has(cellKey(fileRow, fileColumn)) === true;
  };
  return (row, column, given, previous) => {
    if (!isContent(given) || !keepsFormat(given) || previous?.style?.numberFormat) return undefined;
    const wasFormula = previous?.hasValue ? previous.formula !== undefined : ofFile && hadFormula(row, column);
    const cell = wasFormula ? cells?.getValue(row, column) : undefined;
    const format = cell && !cell.f && !cell.si ? workbook.getStyles().getStyleByCell(cell)?.n : undefined;
    return format && format.pattern !== "General" ? { n: format } : undefined;
  };
}

/** Merges changes of cells into the journal. With `replaces`, the previous contents don't matter. */
function writeCells(
  recording: Recording,
  sheetId: SheetId,
  cells: Iterable<GivenCell>,
  replaces = false,
): JournalChange {
  const { state, workbook } = recording;
  const { editJournal } = state;
  const sheet = workbook.getSheetBySheetId(sheetId);
  /** The previous journal entries, for the undo. */
  const before = new Map<CellKey, JournalCell>();
  const after = new Map<CellKey, JournalCell>();
  const links: JournalChange[] = [];
  const read = sheet && cellReader(workbook, sheet);
  const editOf = eachStyleOnce();
  const entries = editJournal.cells.get(sheetId);
  const resultFormat = formatOfResult(recording, sheetId);
  for (const [row, column, given] of cells) {
    const shown = read?.(given, row, column);
    const key = cellKey(row, column);
    const previous = replaces ? EMPTIED : (after.get(key) ?? entries?.get(key));
    const kept = replaces ? undefined : resultFormat(row, column, given, previous);
    const data = kept ? { ...(shown as object), s: kept } : shown;
    const cell = mergeCellJson(previous, row, column, data, editOf);
    if (cell) {
      const known = entries?.get(key);
      if (known) before.set(key, known);
      after.set(key, cell);
    }
    const target = linkInText(given, (id) => sheetNames(state).get(id));
    if (target !== undefined)
      links.push(
        setEntry(
          getOrCreate(editJournal.hyperlinks, sheetId, () => new Map()),
          key,
          target,
        ),
      );
  }
  const edits = () => getOrCreate(editJournal.cells, sheetId, () => new CellEdits());
  return joined([
    changeOf(
      () => {
        const current = edits();
        for (const [key, cell] of after) current.set(key, cell);
      },
      () => {
        const current = edits();
        for (const key of after.keys()) {
          const cell = before.get(key);
          if (cell) current.set(key, cell);
          else current.delete(key);
        }
      },
    ),
    ...links,
  ]);
}

/** Visits the cells of a change. It isn't a list, since there may be millions. */
type Places = (visit: (row: number, column: number) => void) => void;

const placesOf =
  (cells: Iterable<GivenCell>): Places =>
  (visit) => {
    for (const [row, column] of cells) visit(row, column);
  };

/**
 * Visits the cells of a matrix. They are read each time, since the undo history would otherwise keep a list of them.
 */
const placesOfMatrix = (cells: Parameters<typeof cellsOfMatrix>[0]) =>
  placesOf({ [Symbol.iterator]: () => cellsOfMatrix(cells) });

/** Visits the cells of an area by columns, which is the order of the journal. */
const placesOfArea =
  ({ startColumn, endColumn }: CellArea, rows: readonly number[]): Places =>
  (visit) => {
    for (let column = startColumn; column <= endColumn; column++) for (const row of rows) visit(row, column);
  };

/** Visits the cells of rewritten formulas. They are read each time, for the same reason. */
const placesOfFormulas =
  (rewritten: RewrittenFormulas): Places =>
  (visit) => {
    for (const { row, column } of rewrittenCells(rewritten)) visit(row, column);
  };

/**
 * Records the complete present contents of cells. Sorting a list changes millions of them, so there is a fast path for
 * cells with only a value and a shared format.
 */
function takeCells(recording: Recording, sheetId: SheetId, places: Places): JournalChange {
  const { state, workbook } = recording;
  const { cells } = state.editJournal;
  const matrix = workbook.getSheetBySheetId(sheetId)?.getCellMatrix().getMatrix();
  const styles = workbook.getStyles();
  const formats = new Map<ICellData["s"], JournalCell["style"] | null>();
  const formatOf = (format: ICellData["s"]) => {
    const style = typeof format === "string" ? styles.get(format) : format;
    const edit = style ? gridStyleToEdit(style) : {};
    return Object.keys(edit).length > 0 ? edit : null;
  };
  const currentEdits = () => getOrCreate(cells, sheetId, () => new CellEdits());
  const edits = currentEdits();
  const before = new CellEdits(edits);
  const others: GivenCell[] = [];
  places((row, column) => {
    const data = matrix?.[row]?.[column];
    if (data && (data.f || data.si || data.p)) {
      others.push([row, column, wholeCell(data)]);
      return;
    }
    const style = data?.s ? getOrCreate(formats, data.s, () => formatOf(data.s)) : null;
    edits.take(row, column, plainValue(data), style ?? undefined);
  });
  const after = new CellEdits(edits);
  const adopt = (from: CellEdits) => () => {
    const current = currentEdits();
    places((row, column) => current.adopt(from, row, column));
  };
  const taken = { undo: adopt(before), redo: adopt(after) };
  return others.length > 0 ? joined([taken, writeCells(recording, sheetId, others, true)]) : taken;
}

/**
 * Whether a change leaves the format alone. The cell then keeps the file's format, which may have properties that the
 * grid doesn't know.
 */
const keepsFormat = (given: unknown) => isRecord(given) && !("s" in given);

function takeChanged(recording: Recording, sheet: Worksheet, given: readonly GivenCell[]): JournalChange {
  const sheetId = sheet.getSheetId();
  const matrix = sheet.getCellMatrix();
  const contents = given.flatMap(([row, column, data]): GivenCell[] => {
    if (!keepsFormat(data)) return [];
    const { v = null, f = null, si = null, p = null } = matrix.getValue(row, column) ?? {};
    return [[row, column, { v, f, si, p }]];
  });
  const others = given.filter(([, , data]) => !keepsFormat(data));
  return joined([writeCells(recording, sheetId, contents), takeCells(recording, sheetId, placesOf(others))]);
}

const isOnly = (data: unknown, ...keys: string[]) =>
  isRecord(data) && Object.keys(data).every((key) => keys.includes(key));

/** The last row and column with contents. */
function lastUsed({ state }: Recording, sheetId: SheetId): { readonly row: number; readonly column: number } {
  const { rows = 0, columns = 0 } = sheetExtent(state, sheetId) ?? {};
  const last = { row: rows - 1, column: columns - 1 };
  for (const { row, column, hasValue } of state.editJournal.cells.get(sheetId)?.values() ?? []) {
    if (!hasValue) continue;
    last.row = Math.max(last.row, row);
    last.column = Math.max(last.column, column);
  }
  return last;
}

/** Records formats. For whole rows or columns, each has one entry, and only existing cells get their own. */
function recordFormats(recording: Recording, sheetId: SheetId, cells: readonly GivenCell[]): JournalChange {
  const sheet = recording.workbook.getSheetBySheetId(sheetId);
  const isFormat = sheet && cells.every(([, , data]) => isOnly(data, "s"));
  const axes = [
    { kind: "set-col-style", at: 1, length: sheet?.getRowCount() ?? 0 },
    { kind: "set-row-style", at: 0, length: sheet?.getColumnCount() ?? 0 },
  ] as const;
  for (const { kind, at, length } of isFormat ? axes : []) {
    if (cells.length < length) continue;
    const lines = [...groupBy(cells, (cell) => cell[at])];
    if (lines.some(([, line]) => line.length < length)) continue;
    const ops = lines.flatMap(([line, [first]]) => {
      const style = isRecord(first?.[2]) && isRecord(first[2].s) ? gridStyleToEdit(first[2].s) : {};
      return Object.keys(style).length > 0 ? { kind, start: line, end: line, style } : [];
    });
    const last = lastUsed(recording, sheetId);
    // If both a row and a column have a format, their common cell needs its own.
    const isThere = ([row, column]: GivenCell) =>
      (row <= last.row && column <= last.column) || (at ? sheet?.getRowStyle(row) : sheet?.getColumnStyle(column));
    const there = cells.filter(isThere);
    return joined([appendStructuralOps(recording.state, sheetId, ops), writeCells(recording, sheetId, there)]);
  }
  return writeCells(recording, sheetId, cells);
}

function recordValues(params: ISetRangeValuesMutationParams, recording: Recording) {
  const { subUnitId, cellValue } = params;
  const sheet = recording.workbook.getSheetBySheetId(subUnitId);
  if (!sheet) return undefined;
  if (replacesCells(params)) {
    return takeCells(recording, subUnitId, placesOfMatrix(cellValue));
  }
  const isAdjusted = followsStructure(recording);
  const given = [...cellsOfMatrix(cellValue)].filter(([, , data]) => !isAdjusted || !isOnly(data, "f", "si"));
  if (given.length === 0) return undefined;
  if (recording.takesOver) return takeChanged(recording, sheet, given);
  return recordFormats(recording, subUnitId, given);
}

const countTo = (first: number, last: number) =>
  Array.from({ length: Math.max(0, last - first + 1) }, (_, at) => first + at);

/** Records the complete present contents of an area, except beyond the last cells of both the grid and the file. */
export function recordArea(recording: Recording, sheetId: SheetId, area: CellArea): JournalChange | undefined {
  const sheet = recording.workbook.getSheetBySheetId(sheetId);
  if (!sheet) return undefined;
  const inGrid = sheet.getCellMatrix().getDataRange();
  const inFile = sheetExtent(recording.state, sheetId) ?? { rows: 0, columns: 0 };
  const endRow = Math.min(area.endRow, Math.max(inGrid.endRow, inFile.rows - 1));
  const endColumn = Math.min(area.endColumn, Math.max(inGrid.endColumn, inFile.columns - 1));
  return takeCells(recording, sheetId, placesOfArea({ ...area, endColumn }, countTo(area.startRow, endRow)));
}

/**
 * Records the formulas that read a removed sheet together with others. From now on, they follow the rows and columns of
 * those that are left. A save couldn't tell, since it moves all rows and columns before it removes sheets.
 */
export function recordShorterSpans(recording: Recording, removed: SheetId): JournalChange[] {
  const { workbook, formerSheets } = recording;
  const names = formerSheets.map(({ name }) => name);
  const name = formerSheets.find(({ id }) => id === removed)?.name;
  if (name === undefined) return [];
  return workbook.getSheets().flatMap((sheet) => {
    const cells: GivenCell[] = [];
    sheet.getCellMatrix().forValue((row, column, cell) => {
      if (cell?.f && readsWithinSpan(cell.f, name, names)) cells.push([row, column, {}]);
    });
    return cells.length > 0 ? takeChanged(recording, sheet, cells) : [];
  });
}

/** Records sorted rows, without those that kept their places, and without empty columns. */
function recordOrder(params: IReorderRangeMutationParams, recording: Recording): JournalChange {
  const { subUnitId, range } = params;
  const matrix = recording.workbook.getSheetBySheetId(subUnitId)?.getCellMatrix().getMatrix();
  const rows = reorderedRows(params);
  const columns = countTo(range.startColumn, range.endColumn).filter((column) =>
    rows.some((row) => matrix?.[row]?.[column]),
  );
  return joined([
    ...columns.map((column) =>
      takeCells(recording, subUnitId, placesOfArea({ ...range, startColumn: column, endColumn: column }, rows)),
    ),
    reorderLinks(recording.state, params),
  ]);
}

function recordMove(params: IMoveRangeMutationParams, recording: Recording): JournalChange {
  const { from, to } = params;
  return joined([
    takeCells(recording, from.subUnitId, placesOfMatrix(from.value)),
    takeCells(recording, to.subUnitId, placesOfMatrix(to.value)),
    moveLinks(recording.state, params),
  ]);
}

function* withPattern(ranges: readonly IRange[], pattern: string): Generator<GivenCell> {
  for (const { startRow, endRow, startColumn, endColumn } of ranges)
    for (let row = startRow; row <= endRow; row++)
      for (let column = startColumn; column <= endColumn; column++) yield [row, column, { s: { n: { pattern } } }];
}

export const CELL_RECORDERS: readonly NamedRecorder[] = [
  recorderOf<ISetRangeValuesMutationParams>(SetRangeValuesMutation, recordValues),
  recorderOf<RewrittenFormulas>(RewriteFormulasMutation, (rewritten, recording) => {
    const { subUnitId, follows } = rewritten;
    if (recording.takesOver) return takeCells(recording, subUnitId, placesOfFormulas(rewritten));
    const sheet = recording.workbook.getSheetBySheetId(subUnitId);
    const edits = recording.state.editJournal.cells.get(subUnitId);
    if (!sheet || (follows === "lines" && !edits)) return undefined;
    // A save adjusts the file's own formulas, except if single cells or whole sheets move. New formulas have to be
    // recorded. If two sheets or headings have exchanged their names, a save couldn't tell which one was meant. The
    // journal itself moves new formulas with rows and columns, but doesn't know when a span of sheets does so.
    const isOnlyHere = follows === "cells" || follows === "sheets";
    const isKnown = ({ row, column }: CellPosition) =>
      follows === "lines" && !readsSpan(sheet.getCellMatrix().getValue(row, column)?.f ?? "");
    const written = rewrittenCells(rewritten).filter(
      (place) => isOnlyHere || (edits?.at(place.row, place.column)?.hasValue && !isKnown(place)),
    );
    if (written.length === 0) return undefined;
    return takeChanged(
      recording,
      sheet,
      written.map(({ row, column }) => [row, column, {}]),
    );
  }),
  recorderOf<IMoveRangeMutationParams>(MoveRangeMutation, recordMove),
  recorderOf<IReorderRangeMutationParams>(ReorderRangeMutation, recordOrder),
  recorderOf<ISetNumfmtMutationParams>(SetNumfmtMutation, ({ subUnitId, refMap, values }, recording) =>
    joined(
      Object.entries(values).map(([key, { ranges }]) =>
        recordFormats(recording, subUnitId, [...withPattern(ranges, refMap[key]?.pattern ?? "General")]),
      ),
    ),
  ),
  recorderOf<IRemoveNumfmtMutationParams>(RemoveNumfmtMutation, ({ subUnitId, ranges }, recording) =>
    recordFormats(recording, subUnitId, [...withPattern(ranges, "General")]),
  ),
];

/** Reports the undo steps in which people write cells, so that automatic changes can be added to the same step. */
import type {
  ICellData,
  IMutationInfo,
  IUndoRedoCommandInfosByInterceptor,
  IUndoRedoItem,
  Nullable,
  ObjectMatrix,
} from "@univerjs/core";
import {
  type ISetRangeValuesMutationParams,
  MoveRangeMutation,
  ReorderRangeMutation,
  SetRangeValuesMutation,
  SheetInterceptorService,
} from "@univerjs/sheets";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { getOrCreate } from "../../../../shared/index.ts";
import {
  type Disposer,
  type GridRuntime,
  hasContent,
  historyOf,
  isWritingFile,
  LINE_MOVES,
  runMutation,
  targetOf,
} from "../../grid/index.ts";
import { isSheetProtected } from "../../protection/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";
import { cellsWritten } from "../clipboard/typed-texts.ts";

type Changes = Pick<IUndoRedoCommandInfosByInterceptor, "redos" | "undos">;

type Line = Readonly<Record<number, Nullable<ICellData>>>;

/** The written cells by row. A row may have several entries, since long lists are written in pieces. */
export type WrittenLines = ReadonlyMap<number, readonly Line[]>;

/** The cells that were found in the first `count` mutations of a step. */
interface ReadStep {
  readonly mutations: readonly IMutationInfo[];
  readonly count: number;
  readonly sheetId: string;
  readonly lines: WrittenLines;
}

/** The latest results. Several extensions read the same step one after another, which takes long for many rows. */
let latest: ReadStep[] = [];

/** The cells that these mutations write on a sheet. */
export function writtenLines(mutations: readonly IMutationInfo[], sheetId: string): WrittenLines {
  const count = mutations.length;
  const known = latest.find((one) => one.mutations === mutations && one.count === count && one.sheetId === sheetId);
  if (known) return known.lines;
  if (latest.length === 0)
    queueMicrotask(() => {
      latest = [];
    });
  const lines = readLines(mutations, sheetId);
  latest.push({ mutations, count, sheetId, lines });
  return lines;
}

function readLines(mutations: readonly IMutationInfo[], sheetId: string): WrittenLines {
  const lines = new Map<number, Line[]>();
  for (const { id, params } of mutations) {
    if (id !== SetRangeValuesMutation.id) continue;
    const { subUnitId, cellValue } = params as ISetRangeValuesMutationParams;
    if (subUnitId !== sheetId) continue;
    for (const [row, line] of Object.entries(cellValue ?? {}))
      if (line) getOrCreate(lines, Number(row), () => []).push(line);
  }
  return lines;
}

/** The content that was written into a cell, if any. */
export function contentAt(lines: WrittenLines, row: number, column: number): ICellData | undefined {
  return lines.get(row)?.findLast((line) => hasContent(line[column]))?.[column] ?? undefined;
}

/** Mutations that move cells. */
const MOVING: ReadonlySet<string> = new Set([...LINE_MOVES, MoveRangeMutation.id, ReorderRangeMutation.id]);

export interface WritingStep {
  readonly step: IUndoRedoItem;
  readonly sheet: FWorksheet;
  /** Undefined if no file is open. */
  readonly state: LazyWorkbook | undefined;
}

/**
 * Calls `complete` for each undo step in which people write cells, before it is added to the history. Agents' plans are
 * excluded, since they contain everything that belongs to their cells.
 */
export function followWriting(
  runtime: GridRuntime,
  lazyWorkbookRef: Ref<LazyWorkbook>,
  complete: (writing: WritingStep) => void,
): Disposer {
  return followAllWriting(runtime, lazyWorkbookRef, (writing) => {
    if (!writing.state?.flags.appliesPlan) complete(writing);
  });
}

/** Like `followWriting`, but also for the steps of agents' plans. */
export function followAllWriting(
  runtime: GridRuntime,
  lazyWorkbookRef: Ref<LazyWorkbook>,
  complete: (writing: WritingStep) => void,
): Disposer {
  return historyOf(runtime).extendEachStep((step) => {
    const state = lazyWorkbookRef.current ?? undefined;
    if (isWritingFile() || step.redoMutations.some(({ id }) => MOVING.has(id))) return;
    const write = step.redoMutations.find(({ id }) => id === SetRangeValuesMutation.id);
    if (!write) return;
    const { unitId, subUnitId } = write.params as ISetRangeValuesMutationParams;
    const sheet = runtime.api.getWorkbook(unitId)?.getSheetBySheetId(subUnitId);
    if (sheet && !isSheetProtected(state, subUnitId)) complete({ step, sheet, state });
  });
}

/** Makes further changes as part of the step. */
export function joinStep(runtime: GridRuntime, step: IUndoRedoItem, { redos, undos }: Changes): void {
  for (const mutation of redos) runMutation(runtime, mutation);
  step.redoMutations.push(...redos);
  step.undoMutations.unshift(...undos);
}

/** Writes further cells as part of the step. */
export function writeAlong(
  runtime: GridRuntime,
  { step, sheet }: Pick<WritingStep, "step" | "sheet">,
  cells: ObjectMatrix<ICellData>,
): void {
  const place = targetOf(sheet);
  joinStep(runtime, step, cellsWritten(runtime, place, cells));
  let bringsFonts = false;
  cells.forValue((_row, _column, { s }) => {
    bringsFonts ||= Object.keys(s ?? {}).some((property) => property !== "n");
  });
  // A larger font may need higher rows.
  const interceptors = runtime.univer.__getInjector().get(SheetInterceptorService);
  if (bringsFonts)
    joinStep(runtime, step, interceptors.generateMutationsOfAutoHeight({ ...place, ranges: [cells.getDataRange()] }));
}

/** Edits a workbook at random, and compares the page with the saved files as other programs read them. */
import { ObjectMatrix } from "@univerjs/core";
import { vi } from "vitest";
import { getOrCreate } from "../../../../shared/index.ts";
import { areaAddress, type CellArea, cellAddress } from "../../../../shared/workbook/index.ts";
import { type OpenedWorkbook, openWorkbookBytes } from "../../../../xlsx-runtime/file/index.ts";
import {
  type FormulaTable,
  readFormulaReferences,
  resolveTableReferences,
} from "../../../../xlsx-runtime/formulas/index.ts";
import { installFileNames, installFileNotes } from "../../features/index.ts";
import { installFormulaEngine } from "../../formulas/engine/install.ts";
import { tablesOf } from "../../formulas/engine/workbook-tables.ts";
import { gridDataOf } from "../../formulas/testing/file-in-grid.ts";
import { inReverse, installWholeCells, whenSheetsStart } from "../../grid/index.ts";
import { followEdits, installComputedRules } from "../../grid-extensions/edits.ts";
import { installNewSheetSizes } from "../../grid-extensions/new-sheets.ts";
import { followCellsInSight } from "../../grid-extensions/rules/cells-in-sight.ts";
import { installCopyNames } from "../../grid-extensions/sheet-names.ts";
import { openLoaded } from "../../loader/testing/open-loaded.ts";
import { createTestHost } from "../../testing/host.ts";
import { type RandomEdits, randomEdits } from "./random-edits.ts";
import { bridgeTo, savesOf } from "./save-as-people-do.ts";
import {
  cellsShown,
  firstDifference,
  followCalculation,
  isSame,
  type Result,
  type Results,
  resultsOf,
  type Shown,
} from "./shown-results.ts";

export type ComputedBook = Awaited<ReturnType<typeof openComputed>>;

export interface RandomRun {
  readonly bytes: Uint8Array;
  readonly seed: number;
  readonly edits: number;
  /** The number of edits between two comparisons. */
  readonly every: number;
  /** Creates the edits. By default, these are edits as people make them. */
  readonly editor?: (book: ComputedBook, seed: number) => RandomEdits;
}

const byHand = ({ runtime, workbook }: ComputedBook, seed: number) => randomEdits(runtime.api, workbook, seed);

/** The state after a number of edits, with the file that was saved then. */
export interface Checkpoint {
  readonly shown: Results;
  /** The contents of all cells. */
  readonly cells: Shown;
  readonly saved: Uint8Array;
  readonly told?: unknown;
  /** Descriptions of the edits since the last checkpoint. */
  readonly done: readonly string[];
}

export async function openComputed(bytes: Uint8Array, given?: OpenedWorkbook) {
  const teach: Parameters<typeof openLoaded>[1] = (runtime, workbookRef) => {
    // These patches apply to all grids of the process.
    runtime.univer.onDispose(installWholeCells());
    runtime.univer.onDispose(installCopyNames(runtime));
    runtime.univer.onDispose(installNewSheetSizes(runtime, workbookRef));
    installFormulaEngine(runtime, workbookRef);
    runtime.univer.onDispose(
      whenSheetsStart(runtime, () =>
        inReverse([installComputedRules(runtime, followCellsInSight(runtime)), followEdits(runtime, workbookRef)]),
      ),
    );
  };
  const opened = await openLoaded(bytes, teach, given);
  installFileNames(opened.runtime, opened.state);
  installFileNotes(opened.runtime, opened.state);
  const calculation = followCalculation(opened.runtime);
  opened.runtime.api.getFormula().executeCalculation();
  await calculation.settled();
  return { ...opened, calculation };
}

/** Opens a saved file in another grid, and computes all its formulas. */
export async function recompute(saved: Uint8Array): Promise<Results> {
  const { runtime, workbook } = await openComputed(saved);
  const results = resultsOf(workbook);
  runtime.univer.dispose();
  return results;
}

const { setTimeout: wait } = globalThis;
const MAX_PAUSE_MS = 1000;

/**
 * Shortens the delays of the page, which waits after each change in case people continue typing. These delays would
 * take ten times as long as the edits themselves. Their order stays the same.
 */
function shortenPauses(): void {
  vi.stubGlobal("setTimeout", (then: () => void, ms = 0, ...given: []) =>
    wait(then, ms > MAX_PAUSE_MS ? ms : ms / 20, ...given),
  );
}

/** Edits a workbook, and returns the checkpoints. The first one is the original file. */
export async function editAtRandom({ bytes, seed, edits, every, editor = byHand }: RandomRun): Promise<Checkpoint[]> {
  const host = await createTestHost({ bytes, name: "a.xlsx" });
  shortenPauses();
  const book = await openComputed(bytes, host.opened);
  const { runtime, workbook, state, calculation } = book;
  // From now on, the page can send requests to its host.
  Object.assign(window, { workbookHost: bridgeTo(host) });
  const save = savesOf(host, book);
  const checkpoints: Checkpoint[] = [
    { shown: resultsOf(workbook), cells: cellsShown(runtime, workbook), saved: bytes, done: [] },
  ];
  const hand = editor(book, seed);
  const done: string[] = [];
  try {
    for (let count = 1; count <= edits; count += 1) {
      done.push(await hand.next());
      // The results of circular references differ between programs, so the edit is undone.
      if (hasCircle(resultsOf(workbook), tablesOf(state))) {
        await workbook.undo();
        done.push("undo 1 step");
      }
      if (count % every !== 0 && count !== edits) continue;
      await calculation.settled();
      const told = await hand.told?.();
      await save();
      checkpoints.push({
        told,
        shown: resultsOf(workbook),
        cells: cellsShown(runtime, workbook),
        saved: host.saved.at(-1) ?? bytes,
        done: done.slice(-every - 3),
      });
    }
  } catch (error) {
    throw new Error(`It fails after\n  ${done.slice(-every - 3).join("\n  ")}`, { cause: error });
  } finally {
    runtime.univer.dispose();
  }
  return checkpoints;
}

/**
 * Compares the page with `computed`, the results of the saved files in another program. Returns the first difference
 * with the edits before it.
 */
export function compareEdited(
  checkpoints: readonly Checkpoint[],
  computed: readonly Results[],
  excused?: ReadonlySet<string>,
): string | undefined {
  for (const [at, { shown, done }] of checkpoints.entries()) {
    const difference = firstDifference(shown, computed[at] ?? new Map(), excused);
    if (difference) return [difference, ...done].join("\n  ");
  }
  return undefined;
}

/** Compares the page with the contents of the saved files. Returns the first difference with the edits before it. */
export async function compareHeld(checkpoints: readonly Checkpoint[]): Promise<string | undefined> {
  // The original file is left out, because its results come from another program or are missing. This also applies if
  // all edits were undone.
  for (const { cells, saved, done } of checkpoints.filter((one) => one.saved !== checkpoints[0]?.saved)) {
    const { data } = gridDataOf(await openWorkbookBytes(saved, "a.xlsx"));
    const held = new Map<string, unknown>();
    for (const { name, cellData } of Object.values(data.sheets))
      new ObjectMatrix(cellData).forValue((row, column, cell) => {
        held.set(`${name}!${cellAddress(row, column)}`, cell?.v);
      });
    for (const cell of new Set([...cells.keys(), ...held.keys()]))
      if (!isSame(cells.get(cell), held.get(cell))) {
        const [shown, stored] = [cells.get(cell), held.get(cell)].map((value) => JSON.stringify(value));
        return [`${cell} shows ${shown}, and the file has ${stored}`, ...done].join("\n  ");
      }
  }
  return undefined;
}

type Cell = Result & { state?: "open" | "done" };

function hasCircle(results: Results, tables: readonly FormulaTable[]): boolean {
  const sheets = new Map<string, Map<number, Cell[]>>();
  for (const result of results.values()) {
    const rows = getOrCreate(sheets, result.sheetName.toLowerCase(), () => new Map<number, Cell[]>());
    getOrCreate(rows, result.row, () => []).push({ ...result });
  }
  const lastRow = Math.max(...Array.from(results.values(), ({ row }) => row));
  const cellsIn = function* (sheetName: string, { startRow, endRow, startColumn, endColumn }: CellArea) {
    const rows = sheets.get(sheetName.toLowerCase());
    for (let row = startRow; row <= Math.min(endRow, lastRow); row++)
      for (const cell of rows?.get(row) ?? []) if (cell.column >= startColumn && cell.column <= endColumn) yield cell;
  };
  /** The areas that have already been searched. Thousands of lookups may use the same list. */
  const searched = new Set<string>();
  const leadsBack = (cell: Cell): boolean => {
    if (cell.state) return cell.state === "open";
    cell.state = "open";
    const { sheetName, row } = cell;
    // The results of these functions depend on the positions of cells, and not on their contents.
    const reading = cell.formula.replace(/\b(ROW|COLUMN)S?\([^()]*\)/gi, "0");
    for (const { qualifier, area } of readFormulaReferences(
      resolveTableReferences(reading, tables, { sheetName, row }),
    )) {
      const place = `${qualifier ?? sheetName}!${areaAddress(area)}`;
      if (searched.has(place)) continue;
      for (const needed of cellsIn(qualifier ?? sheetName, area)) if (leadsBack(needed)) return true;
      searched.add(place);
    }
    cell.state = "done";
    return false;
  };
  return [...sheets.values()].some((rows) => [...rows.values()].flat().some(leadsBack));
}

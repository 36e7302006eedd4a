import { ICommandService, type IDisposable, type IUndoRedoItem, UndoCommand } from "@univerjs/core";
import {
  type IMoveRangeMutationParams,
  type ISetRangeValuesCommandParams,
  type ISetRangeValuesMutationParams,
  MoveRangeMutation,
  SetRangeValuesCommand,
  SetRangeValuesMutation,
} from "@univerjs/sheets";
import { ended, isRecord } from "../../../../shared/index.ts";
import { cellAddress, cellArea, parseCell, type WorkbookOperation } from "../../../../shared/workbook/index.ts";
import { invertShift, type Shift, shiftIndex } from "../../../../xlsx-runtime/formulas/index.ts";
import { tablesOf } from "../../formulas/index.ts";
import { historyOf, isWritingFile, lineShiftOf } from "../../grid/index.ts";
import { type CellPlace, cellText, placesAfter, sheetIdOf } from "../../plans/index.ts";
import type { LazyWorkbook } from "../../view/index.ts";
import { listSheets, openedFile, readShownCells, type WorkbookAccess } from "../reading/access.ts";
import type { XlsxToolHost } from "../tool-host.ts";
import { changedCells, type RecalledWorkbook, type RememberedWorkbook, rememberCells } from "./remembered-cells.ts";

/**
 * Records which contents the person has changed since agents last read them, or since the file was opened. The first
 * plan that would overwrite them is refused.
 */
export interface Corrections extends IDisposable {
  /**
   * Wraps the tools so that cells which they report count as known. `onNews` is called when one of them was not yet.
   */
  knowing(tools: XlsxToolHost, onNews: () => void): XlsxToolHost;
  /**
   * Gives the reason to refuse a plan, with the cells' present contents. The agent knows them then, and may send it
   * again.
   */
  refusal(operations: readonly WorkbookOperation[]): Promise<string | undefined>;
  /** The contents that agents know, for comparing them when the workbook is opened again. */
  remember(): Promise<RememberedWorkbook>;
  /**
   * Adds the contents that were known when the workbook was last closed. Cells that agents have read since then are
   * left out.
   */
  recall(recalled: RecalledWorkbook): void;
}

const LISTED = 100;

/** Whether a change of a cell is one of its content: formats aren't, nor are formulas adjusted to moved cells. */
function isContent(cell: unknown): boolean {
  return !isRecord(cell) || "v" in cell || "p" in cell;
}

/**
 * The cells that the person typed while a plan waited for the file or for formulas. Only the cell editor names its
 * steps.
 */
function typedBeside({ subUnitId, range, redoUndoId }: ISetRangeValuesCommandParams): CellPlace | undefined {
  const [cell] = [range ?? []].flat();
  return redoUndoId && subUnitId && cell
    ? { sheetId: subUnitId, row: cell.startRow, column: cell.startColumn }
    : undefined;
}

interface Place {
  readonly subUnitId: string;
}

const keyOf = ({ sheetId, row, column }: CellPlace) => `${sheetId} ${row} ${column}`;

/** `isOfAgent` tells whether an undo step is that of an agent's plan. */
export function watchCorrections(access: WorkbookAccess, isOfAgent: (step: IUndoRedoItem) => boolean): Corrections {
  const commands = access.view.gridRef.current?.univer.__getInjector().get(ICommandService);
  let corrected = new Map<string, CellPlace>();
  /** The file whose corrections are recorded. */
  let seen: LazyWorkbook | undefined;
  /**
   * The changes before the first call of an agent. They are only processed at that call: most workbooks never get one,
   * and a paste can have a million cells.
   */
  let earlier: (() => void)[] = [];
  let hasAsked = false;
  let recalled: Promise<void> | undefined;
  let undoesPlan = false;
  /** The rows or columns that an undo of an agent's deletion has just brought back. The agent knows their contents. */
  let broughtBack: (Place & { readonly shift: Shift }) | undefined;

  function followOpenedFile(): void {
    if (seen === openedFile(access)) return;
    seen = openedFile(access);
    corrected = new Map();
    earlier = [];
    hasAsked = false;
    recalled = undefined;
  }

  function lookAtIt(): void {
    followOpenedFile();
    hasAsked = true;
    for (const note of earlier) note();
    earlier = [];
  }

  /** Makes a new record for each change, so that cells typed during an agent's read don't count as known. */
  function note(sheetId: string, cells: ISetRangeValuesMutationParams["cellValue"]): void {
    const isKnown = (place: CellPlace) =>
      broughtBack?.subUnitId === sheetId &&
      shiftIndex(place[broughtBack.shift.axis], invertShift(broughtBack.shift)) === undefined;
    for (const [row, line] of Object.entries(cells ?? {}))
      for (const [column, cell] of Object.entries(line ?? {})) {
        const place = { sheetId, row: Number(row), column: Number(column) };
        if (isContent(cell) && !isKnown(place)) corrected.set(keyOf(place), place);
      }
  }

  function follow(sheetId: string, shift: Shift): void {
    const moved = [...corrected.values()].flatMap((place) => {
      if (place.sheetId !== sheetId) return place;
      const to = shiftIndex(place[shift.axis], shift);
      return to === undefined ? [] : { ...place, [shift.axis]: to };
    });
    corrected = new Map(moved.map((place) => [keyOf(place), place]));
  }

  /** Returns a function that records a mutation of the grid. Undefined if it concerns no contents. */
  function noteOf(id: string, params: unknown): (() => void) | undefined {
    if (openedFile(access)?.flags.appliesPlan) {
      const typed = id === SetRangeValuesCommand.id && typedBeside(params as ISetRangeValuesCommandParams);
      return typed ? () => void corrected.set(keyOf(typed), typed) : undefined;
    }
    if (id === SetRangeValuesMutation.id) {
      const { subUnitId, cellValue } = params as ISetRangeValuesMutationParams;
      return () => note(subUnitId, cellValue);
    }
    if (id !== MoveRangeMutation.id) return undefined;
    const { from, to } = params as IMoveRangeMutationParams;
    return () => {
      for (const { subUnitId, value } of [from, to]) note(subUnitId, value);
    };
  }

  const watchUndo = commands?.beforeCommandExecuted(({ id }) => {
    const runtime = access.view.gridRef.current;
    if (id !== UndoCommand.id || !runtime) return;
    const step = historyOf(runtime).topOf(runtime.api.getActiveWorkbook()?.getId() ?? "");
    undoesPlan = step !== undefined && isOfAgent(step);
  });
  const watch = commands?.onCommandExecuted(({ id, params }, options) => {
    if (id === UndoCommand.id) [undoesPlan, broughtBack] = [false, undefined];
    if (!openedFile(access) || options?.onlyLocal || isWritingFile()) return;
    followOpenedFile();
    const shift = lineShiftOf(id, params);
    if (shift && undoesPlan) broughtBack = { ...(params as Place), shift };
    const noted = shift ? () => follow((params as Place).subUnitId, shift) : noteOf(id, params);
    if (hasAsked) noted?.();
    else if (noted) earlier.push(noted);
  });

  async function look<Result>(
    read: () => Promise<Result>,
    told: (result: Result) => Iterable<[string, string]>,
    onNews: () => void,
  ) {
    lookAtIt();
    await recalled;
    const before = new Map(corrected);
    const result = await read();
    if (before.size === 0) return result;
    for (const [sheetId, address] of told(result)) {
      const key = keyOf({ sheetId, ...(parseCell(address) ?? { row: -1, column: -1 }) });
      if (corrected.get(key) === before.get(key) && corrected.delete(key)) onNews();
    }
    return result;
  }

  return {
    knowing: (tools, onNews) => ({
      ...tools,
      readCells(addresses, named) {
        const { sheets = [], activeId = "" } = listSheets(access) ?? {};
        const sheetId = named === undefined ? activeId : sheetIdOf(sheets, named);
        return look(
          () => tools.readCells(addresses, named),
          () => addresses.map((address) => [sheetId, address]),
          onNews,
        );
      },
      findCells: (query) =>
        look(
          () => tools.findCells(query),
          ({ matches }) => {
            const { sheets = [] } = listSheets(access) ?? {};
            return matches.map(({ sheetName, address }) => [sheetIdOf(sheets, sheetName), address]);
          },
          onNews,
        ),
    }),
    async refusal(operations) {
      lookAtIt();
      await recalled;
      const state = openedFile(access);
      if (corrected.size === 0 || !state) return undefined;
      const { sheets = [] } = listSheets(access) ?? {};
      const cells = [...corrected.values()];
      const after = placesAfter(operations, cells, { sheets, tables: tablesOf(state) });
      const lost = cells
        .filter((_, at) => after[at] === undefined)
        .sort((one, other) => one.row - other.row || one.column - other.column);
      if (lost.length === 0) return undefined;
      const listed = await Promise.all(
        lost.slice(0, LISTED).map(async ({ sheetId, row, column }) => {
          const [cell] = (await readShownCells(access, sheetId, cellArea(row, column))).entries();
          return `${cellAddress(row, column)}: ${cellText(cell?.cell ?? { value: null })}`;
        }),
      );
      for (const place of lost) corrected.delete(keyOf(place));
      const more = lost.length > LISTED ? `; …${lost.length - LISTED} more cells` : "";
      return `Nothing was written: the person has changed cells that this would replace or move since you last read them. They now hold ${listed.join("; ")}${more}. Keep what is theirs, and propose the rest anew. Replace it only if they asked for that.`;
    },
    async remember() {
      lookAtIt();
      await recalled;
      return rememberCells(access, [...corrected.values()]);
    },
    recall(remembered) {
      followOpenedFile();
      if (hasAsked) return;
      lookAtIt();
      const recalledFor = seen;
      // The comparison is optional for agents, so its errors are ignored.
      recalled = ended(
        changedCells(access, remembered).then((cells) => {
          if (seen === recalledFor) for (const place of cells) corrected.set(keyOf(place), place);
        }),
      );
    },
    dispose() {
      watchUndo?.dispose();
      watch?.dispose();
    },
  };
}

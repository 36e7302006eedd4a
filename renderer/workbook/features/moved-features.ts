/**
 * Moves sparklines, print areas and sheets' own names with cells that are cut and pasted, dragged or shifted. For whole
 * rows, columns and sheets, the journal does that.
 */
import { isSameJson } from "../../../shared/index.ts";
import { parseCell } from "../../../shared/workbook/index.ts";
import { followedName, sheetPrefix } from "../../../xlsx-runtime/formulas/index.ts";
import { followMovedCells } from "../formulas/index.ts";
import type { Disposer, GridRuntime } from "../grid/index.ts";
import {
  effectiveSparklineGroups,
  followedAreas,
  hooksFor,
  type JournalChange,
  joined,
  moveSheetName,
  ownNamesOfSheets,
  putSparklines,
  sheetNames,
} from "../journal/index.ts";
import type { LazyWorkbook, Ref } from "../view/index.ts";
import { effectivePageSetup, pageSetupChange } from "./page-setup.ts";

type Follow = (reference: string) => string;

/**
 * Adjusts references without a sheet name, which mean their own sheet. If the cells move to another sheet, the
 * reference doesn't change.
 */
function followOn(sheetName: string, follow: Follow): Follow {
  const prefix = sheetPrefix(sheetName);
  return (reference) => {
    const moved = follow(prefix + reference);
    return moved.startsWith(prefix) ? moved.slice(prefix.length) : reference;
  };
}

/** Makes a change, and returns it with its undo. */
type Move = () => JournalChange;

function sparklineMoves(lazy: LazyWorkbook, sheetId: string, follow: Follow, onSheet: Follow): Move[] {
  const before = effectiveSparklineGroups(lazy, sheetId);
  const after = before.map((group) => ({
    ...group,
    cells: group.cells.flatMap(({ cell, sourceRef }) => {
      const place = onSheet(cell);
      return parseCell(place)
        ? [{ cell: place, sourceRef: (sourceRef.includes("!") ? follow : onSheet)(sourceRef) }]
        : [];
    }),
  }));
  return isSameJson(after, before) ? [] : [() => putSparklines(lazy, sheetId, after)];
}

function printAreaMoves(lazy: LazyWorkbook, sheetId: string, onSheet: Follow): Move[] {
  const { printArea } = effectivePageSetup(lazy, sheetId);
  const moved = printArea ? followedAreas(printArea, onSheet) : printArea;
  if (moved === printArea) return [];
  return [
    () => {
      const change = pageSetupChange(lazy, sheetId, { printArea: moved });
      change.redo();
      return change;
    },
  ];
}

const nameMoves = (lazy: LazyWorkbook, follow: Follow): Move[] =>
  ownNamesOfSheets(lazy).flatMap(({ sheetId, name, formula }) => {
    const moved = followedName(formula, follow);
    return moved === formula ? [] : [() => moveSheetName(lazy.editJournal, sheetId, name, formula, moved)];
  });

export function followMovedFeatures(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  return followMovedCells(runtime, (follow, losingSheetId) => {
    const lazy = lazyWorkbookRef.current;
    if (!lazy || losingSheetId !== undefined) return { redos: [], undos: [] };
    const moves = [...sheetNames(lazy)].flatMap(([sheetId, name]) => {
      const onSheet = followOn(name, follow);
      return [...sparklineMoves(lazy, sheetId, follow, onSheet), ...printAreaMoves(lazy, sheetId, onSheet)];
    });
    moves.push(...nameMoves(lazy, follow));
    if (moves.length === 0) return { redos: [], undos: [] };
    let change: JournalChange | undefined;
    const { undo, redo } = hooksFor(runtime, {
      // The change is only made here, since the grid may still refuse to move the cells.
      redo() {
        if (change) change.redo();
        else change = joined(moves.map((move) => move()));
      },
      undo: () => change?.undo(),
      outlivesSaves: true,
    });
    return { redos: [redo], undos: [undo] };
  });
}

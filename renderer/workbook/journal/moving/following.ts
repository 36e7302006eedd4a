/** Keeps the journal's records with their cells when rows and columns are inserted, removed and moved. */
import { followedName, invertShift, type Shift } from "../../../../xlsx-runtime/formulas/index.ts";
import { CellEdits } from "../cell-edits.ts";
import { followInClipboard } from "../clipboard.ts";
import type { CellKey, SheetId } from "../edit-journal.ts";
import { changedFilterColumns, restingFilters } from "../filter-changes.ts";
import { type JournalChange, type JournaledWorkbook, joined, sheetNames } from "../journal-change.ts";
import { tableAfter } from "./coordinates.ts";
import {
  type Moving,
  movedAddedVisual,
  movedCell,
  movedChart,
  movedFilter,
  movedFilterColumn,
  movedFormula,
  movedKey,
  movedPageSetup,
  movedPivot,
  movedPivotUpdate,
  movedSparklines,
  movedTable,
  movedTarget,
  movedVisual,
} from "./moved-records.ts";

type Move<Item> = (item: Item, moving: Moving) => readonly Item[];

/** Access to a collection of the journal as a list. Its records are never changed in place. */
interface Collection<Item> {
  read(): readonly Item[];
  write(items: readonly Item[]): void;
  readonly move: Move<Item>;
}

function listOf<Item>(list: Item[], move: Move<Item>): Collection<Item> {
  return { read: () => [...list], write: (items) => list.splice(0, list.length, ...items), move };
}

function entriesOf<Key, Value>(
  map: Map<Key, Value>,
  move: Move<readonly [Key, Value]>,
): Collection<readonly [Key, Value]> {
  return {
    read: () => [...map],
    write(entries) {
      map.clear();
      for (const [key, value] of entries) map.set(key, value);
    },
    move,
  };
}

function membersOf<Item>(set: Set<Item>, move: Move<Item>): Collection<Item> {
  return {
    read: () => [...set],
    write(items) {
      set.clear();
      for (const item of items) set.add(item);
    },
    move,
  };
}

function isSame(some: readonly unknown[], others: readonly unknown[]): boolean {
  return (
    some.length === others.length &&
    some.every((item, at) => {
      const other = others[at];
      return item === other || (Array.isArray(item) && Array.isArray(other) && isSame(item, other));
    })
  );
}

/**
 * Moves the records of a collection. The undo restores the previous ones. If others were recorded since without an undo
 * step, such as page breaks, it moves all of them back instead.
 */
function follow<Item>({ read, write, move }: Collection<Item>, moving: Moving): JournalChange {
  const before = read();
  const after = before.flatMap((item) => move(item, moving));
  if (isSame(before, after)) return joined([]);
  write(after);
  // The collection may sort its records by their new places, so they are read again.
  const written = read();
  return {
    redo() {
      const now = read();
      // The same records are used again, since the next undo compares them by identity.
      write(isSame(now, before) ? after : now.flatMap((item) => move(item, moving)));
    },
    undo() {
      const now = read();
      if (isSame(now, written)) return write(before);
      const back = { ...moving, shift: invertShift(moving.shift) };
      const lost = before.filter((item) => move(item, moving).length === 0);
      write([...lost, ...now.flatMap((item) => move(item, back))]);
    },
  };
}

/** Moves the edits of cells. As there can be millions, these aren't converted to a list. */
function followCells(edits: CellEdits, isOnSheet: boolean, moving: Moving): JournalChange {
  const before = new CellEdits(edits);
  const moveOn = () => edits.move((cell) => movedCell(cell, moving, isOnSheet));
  if (!moveOn()) return joined([]);
  const after = new CellEdits(edits);
  return {
    redo() {
      if (edits.equals(before)) edits.restore(after);
      else moveOn();
    },
    undo() {
      if (edits.equals(after)) return edits.restore(before);
      const back = { ...moving, shift: invertShift(moving.shift) };
      edits.move((cell) => movedCell(cell, back, isOnSheet));
      for (const cell of before.values())
        if (!edits.at(cell.row, cell.column) && !movedCell(cell, moving, isOnSheet)) edits.put(cell);
    },
  };
}

function movedLink<Target>([key, target]: readonly [CellKey, Target], moving: Moving) {
  const moved = movedKey(key, moving);
  return moved ? [[moved, target] as const] : [];
}

/** Adjusts links. Those on any sheet may lead to moving cells. */
const linkOn =
  (sheetId: SheetId): Move<readonly [CellKey, string | null]> =>
  ([key, target], moving) => {
    const to = sheetId === moving.sheetId ? movedKey(key, moving) : key;
    return to ? [[to, movedTarget(target, moving)]] : [];
  };

/** Adjusts all records of the journal to a shift of a sheet. `before` has the earlier shifts of that sheet. */
export function followShift(
  workbook: JournaledWorkbook,
  sheetId: SheetId,
  shift: Shift,
  before: readonly Shift[],
): JournalChange {
  const journal = workbook.editJournal;
  const ofFile = workbook.file.sheets.find(({ id }) => id === sheetId)?.tables ?? [];
  const tables = ofFile.flatMap((table) => tableAfter(before, table) ?? []);
  const moving = { sheetId, sheetName: sheetNames(workbook).get(sheetId) ?? "", shift, tables };
  const cells = [...journal.cells].map(([id, edits]) => followCells(edits, id === sheetId, moving));
  // Only the places of the file's own links are adjusted here, and not their targets.
  const ofFileLinks = workbook.hyperlinkTargets?.get(sheetId);
  return joined([
    ...cells,
    ...[...journal.hyperlinks].map(([id, links]) => follow(entriesOf(links, linkOn(id)), moving)),
    ...(ofFileLinks ? [follow(entriesOf(ofFileLinks, movedLink), moving)] : []),
    follow(
      entriesOf(journal.pageSetup, ([id, setup], to) => [[id, id === sheetId ? movedPageSetup(setup, to) : setup]]),
      moving,
    ),
    follow(
      listOf(journal.visualAdds, (visual, to) => [movedAddedVisual(visual, to)]),
      moving,
    ),
    followInClipboard(
      journal,
      (visual) => movedAddedVisual(visual, moving),
      (visual) => movedAddedVisual(visual, { ...moving, shift: invertShift(shift) }),
    ),
    follow(
      entriesOf(journal.chartEdits, ([path, edit], to) => [[path, movedChart(edit, to)]]),
      moving,
    ),
    follow(
      entriesOf(journal.visualEdits, ([id, edit], to) => [[id, movedVisual(edit, to)]]),
      moving,
    ),
    follow(listOf(journal.tableAdds, movedTable), moving),
    follow(entriesOf(restingFilters(journal, sheetId), movedFilter), moving),
    follow(membersOf(changedFilterColumns(journal, sheetId), movedFilterColumn), moving),
    follow(listOf(journal.pivotAdds, movedPivot), moving),
    follow(
      entriesOf(journal.pivotRefreshUpdates, ([path, update], to) =>
        movedPivotUpdate(update, to).map((moved) => [path, moved] as const),
      ),
      moving,
    ),
    follow(listOf(journal.sparklineAdds, movedSparklines), moving),
    follow(
      entriesOf(journal.definedNames.moved, ([key, formula], to) => [
        [key, followedName(formula, (reference) => movedFormula(reference, to, false))],
      ]),
      moving,
    ),
  ]);
}

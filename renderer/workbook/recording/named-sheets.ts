/**
 * Updates sheet names in the journal's references when a sheet is renamed. By the time of a save, another sheet may
 * have the former name. Rules and defined names are kept by the grid, and are updated there.
 */
import { renameSheets } from "../../../xlsx-runtime/formulas/index.ts";
import {
  cellKey,
  changeOf,
  followedChart,
  followedVisual,
  followInClipboard,
  type JournalCell,
  type JournalChange,
  joined,
  type SheetId,
} from "../journal/index.ts";
import { storedVisuals } from "../view/index.ts";
import type { Recording } from "./recorder.ts";

type Rename = (reference: string) => string;

/** Changes all references of a record. Returns the same object if nothing changes. */
type Follow<Item> = (item: Item, rename: Rename) => Item;

/** The place of a record in the journal, where a later one may have replaced it. */
interface Place<Item> {
  read(): Item | undefined;
  write(item: Item): void;
}

const entryOf = <Key, Item>(map: Map<Key, Item>, key: Key): Place<Item> => ({
  read: () => map.get(key),
  write: (item) => map.set(key, item),
});

const itemOf = <Item extends { readonly id: string }>(list: Item[], { id }: Item): Place<Item> => ({
  read: () => list.find((item) => item.id === id),
  write(after) {
    list[list.findIndex((item) => item.id === id)] = after;
  },
});

function referencesOf<Item>(item: Item, follow: Follow<Item>): string[] {
  const references: string[] = [];
  follow(item, (reference) => {
    references.push(reference);
    return reference;
  });
  return references;
}

function renameIn<Item>({ read, write }: Place<Item>, follow: Follow<Item>, rename: Rename): JournalChange {
  const before = read();
  const after = before && follow(before, rename);
  if (before === undefined || after === undefined || after === before) return joined([]);
  /**
   * Restores references to a removed sheet. These no longer have its name, so they are found by their position in the
   * record.
   */
  const renameBack = (): Rename => {
    const [former, latter] = [referencesOf(before, follow), referencesOf(after, follow)];
    let next = 0;
    return (reference) => {
      const at = next++;
      return reference === latter[at] ? (former[at] ?? reference) : reference;
    };
  };
  const replace = (from: Item, to: Item, change: () => Rename) => () => {
    const now = read();
    // The record may have changed since, as when a chart has read its cells again. Then only its references are
    // changed.
    if (now !== undefined) write(now === from ? to : follow(now, change()));
  };
  return changeOf(
    replace(before, after, () => rename),
    replace(after, before, renameBack),
  );
}

function followedCell(cell: JournalCell, rename: Rename): JournalCell {
  const formula = cell.formula && rename(cell.formula);
  return formula && formula !== cell.formula ? { ...cell, formula } : cell;
}

const followedTarget = (target: string | null, rename: Rename) =>
  target?.startsWith("#") ? `#${rename(target.slice(1))}` : target;

const followedFormula = (formula: string, rename: Rename) => rename(formula);

/**
 * Renames a sheet in the journal, or removes it if there is no new name. Records on the sheet itself aren't changed by
 * a removal.
 */
export function renameInJournal(
  { state, formerSheets }: Recording,
  sheetId: SheetId,
  newName: string | undefined,
): JournalChange {
  const { cells, hyperlinks, chartEdits, visualAdds, sparklineAdds, definedNames } = state.editJournal;
  const sheets = formerSheets.map(({ id, name: from }) => ({ from, to: id === sheetId ? newName : from }));
  const formerNames = sheets.map(({ from, to = from }) => ({ from: to, to: from }));
  const rename: Rename = (reference) => renameSheets(reference, sheets);
  const stays = (id: SheetId | undefined) => newName !== undefined || id !== sheetId;
  const changes: JournalChange[] = [];
  for (const [id, edits] of cells) {
    const naming = stays(id) ? [...edits.records()].filter(({ formula }) => formula?.includes("!")) : [];
    for (const { row, column } of naming)
      changes.push(renameIn(entryOf(edits, cellKey(row, column)), followedCell, rename));
  }
  for (const [id, links] of hyperlinks)
    for (const key of stays(id) ? links.keys() : [])
      changes.push(renameIn(entryOf(links, key), followedTarget, rename));
  const sheetsOfCharts = new Map(storedVisuals(state).map((visual) => [visual.chartPath, visual.sheetId]));
  for (const path of chartEdits.keys())
    if (stays(sheetsOfCharts.get(path))) changes.push(renameIn(entryOf(chartEdits, path), followedChart, rename));
  for (const visual of visualAdds)
    if (stays(visual.sheetId)) changes.push(renameIn(itemOf(visualAdds, visual), followedVisual, rename));
  for (const key of definedNames.moved.keys())
    changes.push(renameIn(entryOf(definedNames.moved, key), followedFormula, rename));
  const back: Rename = (reference) => renameSheets(reference, formerNames);
  changes.push(
    followInClipboard(
      state.editJournal,
      (visual) => followedVisual(visual, rename),
      (visual) => followedVisual(visual, back),
    ),
  );
  for (const change of sparklineAdds)
    if (stays(change.sheetId)) changes.push(renameIn(itemOf(sparklineAdds, change), followedChart, rename));
  return joined(changes);
}

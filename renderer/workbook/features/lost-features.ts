/**
 * Restores links, sparklines, tables and print areas when an undo restores their rows, columns or sheet, even if a save
 * has removed them from the file. The grid itself only restores cells.
 */
import { getOrCreate } from "../../../shared/index.ts";
import { isSameArea } from "../../../shared/workbook/index.ts";
import { followMovedCells, tablesOf } from "../formulas/index.ts";
import type { Disposer, GridRuntime } from "../grid/index.ts";
import { addedLook, addedShape, cellKey, effectiveSparklineGroups, hooksFor, putSparklines } from "../journal/index.ts";
import { knownSheetIds, type LazyWorkbook, type Ref, removeStoredTable, storedTables } from "../view/index.ts";
import { linkOfCell, linksOn } from "./links/cell-link.ts";
import { effectivePageSetup, pageSetupChange } from "./page-setup.ts";

type Restore = () => void;

function sparklinesOf(lazy: LazyWorkbook): Restore[] {
  return knownSheetIds(lazy).flatMap((sheetId) => {
    const before = effectiveSparklineGroups(lazy, sheetId);
    return before.length > 0 ? [() => putSparklines(lazy, sheetId, before)] : [];
  });
}

/** The links of all sheets, since those on others may lead to removed cells. */
function linksOf(lazy: LazyWorkbook, losingSheetId: string): Restore[] {
  const { hyperlinks } = lazy.editJournal;
  return knownSheetIds(lazy).flatMap((sheetId) =>
    linksOn(lazy, sheetId)
      .filter(({ target }) => sheetId === losingSheetId || target.startsWith("#"))
      .map(({ row, column, target }) => () => {
        if (linkOfCell(lazy, sheetId, row, column) !== target)
          getOrCreate(hyperlinks, sheetId, () => new Map()).set(cellKey(row, column), target);
      }),
  );
}

function printedCellsOf(lazy: LazyWorkbook, sheetId: string): Restore[] {
  const cellsOf = () => {
    const { printArea = null, printTitles = null } = effectivePageSetup(lazy, sheetId);
    return { printArea, printTitles };
  };
  const before = cellsOf();
  if (!before.printArea && !before.printTitles) return [];
  return [
    () => {
      if (JSON.stringify(cellsOf()) !== JSON.stringify(before)) pageSetupChange(lazy, sheetId, before).redo();
    },
  ];
}

/** The tables of the sheet. Restored rows and columns at the edge of a table wouldn't join it by themselves. */
function tablesOn(lazy: LazyWorkbook, sheetId: string): Restore[] {
  const { tableAdds } = lazy.editJournal;
  const find = (name: string) => tablesOf(lazy).find((table) => table.name === name);
  const known = [
    ...storedTables(lazy, sheetId).map((table) => ({ sheetId, name: table.name ?? "", ...addedLook(table) })),
    ...tableAdds.filter((table) => table.sheetId === sheetId),
  ];
  return known.flatMap((table) => {
    const { name } = table;
    const before = find(name);
    if (!before) return [];
    const restore = () => {
      const now = find(name);
      if (now && isSameArea(now.area, before.area) && now.totalsRows === before.totalsRows) return;
      const at = tableAdds.findIndex((one) => one.name === name);
      if (at >= 0) tableAdds.splice(at, 1);
      else removeStoredTable(lazy, sheetId, name);
      tableAdds.push({ ...table, ...addedShape(before) });
    };
    return [restore];
  });
}

export function keepLostFeatures(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  return followMovedCells(runtime, (_, losingSheetId) => {
    const lazy = lazyWorkbookRef.current;
    const ofSheet = [linksOf, printedCellsOf, tablesOn];
    const restores =
      lazy && losingSheetId !== undefined
        ? [...sparklinesOf(lazy), ...ofSheet.flatMap((find) => find(lazy, losingSheetId))]
        : [];
    if (restores.length === 0) return { redos: [], undos: [] };
    const undo = () => {
      for (const restore of restores) restore();
    };
    return { redos: [], undos: [hooksFor(runtime, { undo, redo() {}, outlivesSaves: true, isUndoneLast: true }).undo] };
  });
}

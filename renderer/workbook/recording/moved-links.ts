/** Moves links with their cells, since the grid doesn't know them. */
import type { IMoveRangeMutationParams, IReorderRangeMutationParams } from "@univerjs/sheets";
import { getOrCreate } from "../../../shared/index.ts";
import { areaContains, type CellPosition } from "../../../shared/workbook/index.ts";
import { linksOn } from "../features/index.ts";
import { type CellKey, cellKey, type JournalChange, joined, type SheetId, setEntry } from "../journal/index.ts";
import type { LazyWorkbook } from "../view/index.ts";

function put(state: LazyWorkbook, sheetId: SheetId, { row, column }: CellPosition, target: string | null) {
  const links = getOrCreate(state.editJournal.hyperlinks, sheetId, () => new Map<CellKey, string | null>());
  return setEntry(links, cellKey(row, column), target);
}

export function moveLinks(
  state: LazyWorkbook,
  { from, to, fromRange, toRange }: IMoveRangeMutationParams,
): JournalChange {
  const taken = linksOn(state, from.subUnitId).filter(({ row, column }) => areaContains(fromRange, row, column));
  const covered = linksOn(state, to.subUnitId).filter(({ row, column }) => areaContains(toRange, row, column));
  const [down, across] = [toRange.startRow - fromRange.startRow, toRange.startColumn - fromRange.startColumn];
  return joined([
    ...taken.map((link) => put(state, from.subUnitId, link, null)),
    ...covered.map((link) => put(state, to.subUnitId, link, null)),
    ...taken.map(({ row, column, target }) =>
      put(state, to.subUnitId, { row: row + down, column: column + across }, target),
    ),
  ]);
}

/** Moves links with sorted rows. For each row, `order` has its former index. */
export function reorderLinks(
  state: LazyWorkbook,
  { subUnitId, range, order }: IReorderRangeMutationParams,
): JournalChange {
  const links = linksOn(state, subUnitId);
  if (links.length === 0) return joined([]);
  const rows = new Map(Object.entries(order).map(([row, before]) => [before, Number(row)]));
  const moved = links.flatMap((link) => {
    const row = areaContains(range, link.row, link.column) ? rows.get(link.row) : undefined;
    return row === undefined || row === link.row ? [] : [{ link, row }];
  });
  return joined([
    ...moved.map(({ link }) => put(state, subUnitId, link, null)),
    ...moved.map(({ link, row }) => put(state, subUnitId, { ...link, row }, link.target)),
  ]);
}

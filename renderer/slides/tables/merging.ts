/** Extends a merged cell along a row or a column, one normal cell at a time. */
import type { TableRenderNode } from "../../../pptx-runtime/render/portable.ts";
import { api, type CellRange, cellsIn, chooseCells, type EditorCommand, rangeOfCell } from "../editor/index.ts";
import { endTextEditing } from "../text/index.ts";
import { editTable, needsCell, onTable, type TableEdit, type TableTarget, withTarget } from "./selected-table.ts";
import { isMerged } from "./structure.ts";
import { t } from "./texts.ts";

const isLine = ({ top, left, bottom, right }: CellRange) => top === bottom || left === right;

function mergeObstacle(table: TableRenderNode, range: CellRange): string | undefined {
  const [first, ...others] = cellsIn(table, range);
  const staysOnLine = first && isLine(range) && isLine(rangeOfCell(first));
  return staysOnLine && others.length > 0 && !others.some(isMerged) ? undefined : t.cannotMerge();
}

async function mergeRange(table: TableRenderNode, range: CellRange): Promise<void> {
  const first = { row: range.top, col: range.left };
  const kind = range.top === range.bottom ? "merge-right" : "merge-down";
  const joinNext: TableEdit = (address) => api.tableMerge({ ...address, kind, ...first });
  const edits = Array<TableEdit>(cellsIn(table, range).length - 1).fill(joinNext);
  endTextEditing();
  const sourceId = await editTable(table, edits, t.cannotMerge);
  if (sourceId) chooseCells(sourceId, first);
}

export const mergeCells: EditorCommand = {
  id: "tables.merge",
  label: t.merge,
  icon: "mergeCells",
  ...onTable(({ table, range, isWhole }) =>
    isWhole || !isLine(range) || cellsIn(table, range).length < 2 ? t.chooseLine() : mergeObstacle(table, range),
  ),
  run: withTarget(({ table, range }) => mergeRange(table, range)),
};

function mergeOnward(name: "mergeRight" | "mergeDown"): EditorCommand {
  function grown({ table, range }: TableTarget): CellRange {
    if (name === "mergeDown") return { ...range, bottom: range.bottom + 1 };
    return table.rtl ? { ...range, left: range.left - 1 } : { ...range, right: range.right + 1 };
  }
  function obstacle(target: TableTarget): string | undefined {
    const { table, range } = target;
    const hasNeighbour = cellsIn(table, grown(target)).length > cellsIn(table, range).length;
    return hasNeighbour ? mergeObstacle(table, grown(target)) : t.cannotMerge();
  }
  return {
    id: `tables.${name}`,
    label: t[name],
    icon: name === "mergeDown" ? "arrowDown" : "arrowRight",
    ...onTable((target) => needsCell(target) ?? obstacle(target)),
    run: withTarget((target) => mergeRange(target.table, grown(target))),
  };
}

export const MERGE_ONWARD = [mergeOnward("mergeRight"), mergeOnward("mergeDown")];

const mergedCells = ({ table, range }: TableTarget) => cellsIn(table, range).filter(isMerged);

export const splitCells: EditorCommand = {
  id: "tables.split",
  label: t.split,
  icon: "splitCells",
  ...onTable((target) => (mergedCells(target).length > 0 ? undefined : t.nothingMerged())),
  run: withTarget((target) =>
    editTable(
      target.table,
      mergedCells(target).map(
        ({ row, col }) =>
          (address) =>
            api.tableMerge({ ...address, kind: "split", row, col }),
      ),
    ),
  ),
};

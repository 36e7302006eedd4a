/** Inserting and deleting rows and columns: as many as are chosen. */
import type { RenderTableCell, TableRenderNode } from "../../../pptx-runtime/render/portable.ts";
import type { IconName } from "../../ui-kit/index.ts";
import { deleteElements } from "../arrange/index.ts";
import { api, chooseCells, type EditorCommand, editor, RENDER_FIT_WIDTH_PX } from "../editor/index.ts";
import { endTextEditing } from "../text/index.ts";
import { editTable, needsCell, onTable, type TableEdit, type TableTarget, withTarget } from "./selected-table.ts";
import { t } from "./texts.ts";
import { type Axis, endsOf, resizing, sizesOf, tracksIn } from "./tracks.ts";

export const isMerged = ({ gridSpan = 1, rowSpan = 1 }: RenderTableCell) => gridSpan > 1 || rowSpan > 1;

const needsPlainGrid = ({ table }: TableTarget) =>
  table.cells.some(isMerged) ? t.appStatusTableMergedUnsupported() : undefined;

/**
 * The edits that keep a table on the slide when it gets new columns. These are as wide as the one they copy; if there
 * is no room for that, all columns share the table's old width.
 */
function squeezing(table: TableRenderNode, copied: number, count: number): TableEdit[] {
  const widths = sizesOf(table, "col");
  const width = widths[copied] ?? 0;
  const grown = table.box.w + count * width;
  if (table.box.x + grown <= RENDER_FIT_WIDTH_PX) return [];
  return widths
    .toSpliced(copied, 0, ...Array<number>(count).fill(width))
    .map((px, col) => resizing("col", col, (px * table.box.w) / grown));
}

async function insertTracks({ table, range, isWhole }: TableTarget, axis: Axis, before: boolean): Promise<void> {
  const [first, last] = endsOf(range, axis);
  const index = before ? first : last;
  const count = isWhole ? 1 : last - first + 1;
  const insert: TableEdit = (address) =>
    api.tableStructure({ ...address, kind: `insert-${axis}`, index, ...(before && { before }) });
  const edits = [...Array<TableEdit>(count).fill(insert), ...(axis === "col" ? squeezing(table, index, count) : [])];
  endTextEditing();
  const sourceId = await editTable(table, edits, t.appStatusTableMergedUnsupported);
  if (!sourceId || isWhole) return;
  const start = before ? first : last + 1;
  const from = { row: range.top, col: range.left, [axis]: start };
  chooseCells(sourceId, from, { row: range.bottom, col: range.right, [axis]: start + count - 1 });
}

function insertCommand(name: `insert${"Above" | "Below" | "Left" | "Right"}`, icon: IconName): EditorCommand {
  const axis = name === "insertAbove" || name === "insertBelow" ? "row" : "col";
  const leftIsBefore = (table: TableRenderNode) => (name === "insertLeft") !== Boolean(table.rtl);
  return {
    id: `tables.${name}`,
    label: t[name],
    icon,
    ...onTable(needsPlainGrid),
    run: withTarget((target) =>
      insertTracks(target, axis, axis === "row" ? name === "insertAbove" : leftIsBefore(target.table)),
    ),
  };
}

function deleteCommand(name: "deleteRows" | "deleteColumns", axis: Axis, icon: IconName): EditorCommand {
  const leavesNone = ({ table, range }: TableTarget) =>
    tracksIn(range, axis).length === sizesOf(table, axis).length ? t.appStatusTableDeleteLimit() : undefined;
  return {
    id: `tables.${name}`,
    label: t[name],
    icon,
    ...onTable((target) => needsPlainGrid(target) ?? needsCell(target) ?? leavesNone(target)),
    run: withTarget(({ table, range }) => {
      const [index] = endsOf(range, axis);
      const remove: TableEdit = (address) => api.tableStructure({ ...address, kind: `delete-${axis}`, index });
      endTextEditing();
      editor.setState({ chosenCells: null });
      const edits = tracksIn(range, axis).map(() => remove);
      return editTable(table, edits, t.appStatusTableDeleteLimit);
    }),
  };
}

export const INSERT_ROWS = [
  insertCommand("insertAbove", "insertRowAbove"),
  insertCommand("insertBelow", "insertRowBelow"),
];
export const INSERT_COLUMNS = [
  insertCommand("insertLeft", "insertColumnLeft"),
  insertCommand("insertRight", "insertColumnRight"),
];
export const DELETE_TRACKS = [
  deleteCommand("deleteRows", "row", "tableRows"),
  deleteCommand("deleteColumns", "col", "tableColumns"),
];

export const deleteTable: EditorCommand = {
  id: "tables.delete",
  label: t.deleteTable,
  icon: "delete",
  ...onTable(),
  run: withTarget(({ table }) => {
    endTextEditing();
    return deleteElements([table.sourceId]);
  }),
};

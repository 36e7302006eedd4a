import { api, currentSlide, editor, editSlide, findNode, setStatus, settle } from "../../editor/index.ts";
import { beginTextEditing } from "../begin.ts";
import { t } from "../texts.ts";

function editedTable() {
  const state = editor.getState();
  const from = state.editingCell;
  const table = from && findNode(currentSlide(state), from.sourceId);
  if (!from || table?.type !== "table") return undefined;
  return { table, index: table.cells.findIndex(({ row, col }) => row === from.row && col === from.col) };
}

/** Opens the next or the previous cell. After the last cell, it adds a row. */
export async function moveToCell(step: 1 | -1): Promise<void> {
  const edited = editedTable();
  if (!edited) return;
  const { table, index: at } = edited;
  const { sourceId, cells } = table;
  const next = cells[at + step];
  if (next) return beginTextEditing({ sourceId, row: next.row, col: next.col }, "all");
  if (step < 0) return;
  const asked = editor.getState();
  await settle();
  const index = table.gridY.length - 2;
  const grown = await editSlide(
    (slideIndex) => api.tableStructure({ slideIndex, sourceId, kind: "insert-row", index }),
    asked,
    // The new cell is opened together with the changed table. Otherwise, the old cell would open again first, and
    // receive what is typed for the new one.
    (answer) => {
      beginTextEditing({ sourceId: answer.sourceId, row: index + 1, col: 0 });
    },
  );
  if (!grown) setStatus(t.noNewRow());
}

export type Arrow = "up" | "down" | "left" | "right";

/**
 * Opens the cell above, below, before or after the current one. At the edge of the table, the caret stays in its cell.
 */
export async function followArrow(arrow: Arrow): Promise<void> {
  const edited = editedTable();
  const from = edited?.table.cells[edited.index];
  if (!edited || !from) return;
  const { sourceId, cells } = edited.table;
  const cellAt = (x: number, y: number) =>
    cells.find((cell) => x >= cell.x && x < cell.x + cell.w && y >= cell.y && y < cell.y + cell.h);
  const next = {
    up: () => cellAt(from.x + 1, from.y - 1),
    down: () => cellAt(from.x + 1, from.y + from.h + 1),
    left: () => cells[edited.index - 1],
    right: () => cells[edited.index + 1],
  }[arrow]();
  if (next) beginTextEditing({ sourceId, row: next.row, col: next.col }, arrow === "right" ? "start" : "end");
}

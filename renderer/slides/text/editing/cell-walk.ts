import { api, currentSlide, editor, editSlide, findNode, setStatus, settle } from "../../editor/index.ts";
import { beginTextEditing } from "../begin.ts";
import { t } from "../messages.ts";

/** To the next or the previous cell; past the last one, into a new row. */
export async function moveToCell(step: 1 | -1): Promise<void> {
  const state = editor.getState();
  const from = state.editingCell;
  const table = from && findNode(currentSlide(state), from.sourceId);
  if (!from || table?.type !== "table") return;
  const { sourceId, cells } = table;
  const next = cells[cells.findIndex(({ row, col }) => row === from.row && col === from.col) + step];
  if (next) return beginTextEditing({ sourceId, row: next.row, col: next.col }, "all");
  if (step < 0) return;
  await settle();
  const index = table.gridY.length - 2;
  const grown = await editSlide((slideIndex) =>
    api.tableStructure({ slideIndex, sourceId, kind: "insert-row", index }),
  );
  if (grown) beginTextEditing({ sourceId: grown.sourceId, row: index + 1, col: 0 });
  else setStatus(t.noNewRow());
}

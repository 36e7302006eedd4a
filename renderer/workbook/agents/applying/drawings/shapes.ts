import type { VisualObject } from "../../../../../shared/workbook/index.ts";
import { mergeVisualEdit } from "../../../journal/index.ts";
import { changeJournal, type Executors, replaceInJournal, sheetOf } from "../target.ts";
import { addedId } from "./added-ids.ts";
import { editedShape, newShapeVisual } from "./shape-visual.ts";

export const SHAPE_EXECUTORS: Executors<"add_shape" | "edit_shape" | "delete_visual"> = {
  add_shape(target, op) {
    sheetOf(target, op.sheetId);
    const { visualAdds } = target.state.editJournal;
    const id = addedId("added-shape-", visualAdds.length);
    replaceInJournal(target, visualAdds, undefined, newShapeVisual(id, op));
    target.created.push({ op: op.op, id });
    target.refreshVisuals();
  },

  edit_shape(target, { op: _, visualId, ...changes }) {
    const { visualAdds } = target.state.editJournal;
    const shape = visualAdds.find(({ id, kind }) => id === visualId && kind === "shape");
    if (!shape)
      throw new Error(`${visualId} is no shape that was added since the file was opened, so it can't be edited.`);
    replaceInJournal(target, visualAdds, shape, editedShape(shape, changes));
    target.refreshVisuals();
  },

  delete_visual(target, { visualId }) {
    const { editJournal, file } = target.state;
    const isWanted = ({ id, chartPath }: VisualObject) => id === visualId || chartPath === visualId;
    const added = editJournal.visualAdds.find(isWanted);
    const visual = file.visuals.find(isWanted);
    if (added) replaceInJournal(target, editJournal.visualAdds, added, undefined);
    else if (visual && !editJournal.visualEdits.get(visual.id)?.remove) {
      if (visual.drawingPath === undefined || visual.drawingIndex === undefined)
        throw new Error(`${visualId} can't be deleted.`);
      const before = editJournal.visualEdits.get(visual.id);
      changeJournal(target, {
        redo: () => void mergeVisualEdit(editJournal, visual, { remove: true }),
        undo: () => {
          if (before) editJournal.visualEdits.set(visual.id, before);
          else editJournal.visualEdits.delete(visual.id);
        },
      });
    } else throw new Error(`Unknown visual: ${visualId}`);
    target.refreshVisuals();
  },
};

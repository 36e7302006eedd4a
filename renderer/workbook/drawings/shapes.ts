import { type Executors, sheetOf } from "../plans/index.ts";
import { storedVisuals } from "../view/index.ts";
import { addedId } from "./added-ids.ts";
import { changeVisual } from "./change-visual.ts";
import { findVisual } from "./file-visuals.ts";
import { ownVisual } from "./saved-visuals.ts";
import { editedShape, newShapeVisual } from "./shape-visual.ts";
import { removeVisual, replaceAdded } from "./visual-change.ts";

export const SHAPE_EXECUTORS = {
  add_shape(target, op) {
    sheetOf(target, op.sheetId);
    const { visualAdds } = target.state.editJournal;
    const visual = newShapeVisual(addedId("added-shape-", visualAdds.length), op);
    changeVisual(target, visual, () => visualAdds.push(visual));
    target.created.push({ op: op.op, id: visual.id });
  },

  edit_shape(target, { op: _, visualId, ...changes }) {
    const shown = findVisual(target.state, visualId);
    const shape = shown && ownVisual(target.state, shown);
    if (shape?.kind !== "shape")
      throw new Error(`${visualId} is no shape that was added since the file was opened, so it can't be edited.`);
    changeVisual(target, shown ?? shape, () => replaceAdded(target.state, shape, editedShape(shape, changes)));
  },

  delete_visual(target, { visualId }) {
    const { editJournal } = target.state;
    const known = [...editJournal.visualAdds, ...storedVisuals(target.state)].find(
      ({ id, chartPath }) => id === visualId || chartPath === visualId,
    );
    const visual = known && findVisual(target.state, known.id);
    if (!visual) throw new Error(`Unknown visual: ${visualId}`);
    changeVisual(target, visual, () => {
      if (!removeVisual(target.state, visual)) throw new Error(`${visualId} can't be deleted.`);
    });
  },
} satisfies Partial<Executors>;

import type { RenderSlide } from "../../../pptx-runtime/render/portable.ts";
import {
  api,
  type EditorCommand,
  editor,
  editSlide,
  hasSelection,
  inOneStep,
  knownId,
  type Projection,
  projectEdit,
} from "../editor/index.ts";
import { ON_TOP_LEVEL } from "./availability.ts";
import { t } from "./texts.ts";

/**
 * Deletes elements at the top level of a slide, as one step of the history. A caller that has waited for something has
 * to name the slide, since the person may have gone on to another.
 */
export async function deleteElements(
  sourceIds: readonly string[],
  slideIndex = editor.getState().current,
): Promise<void> {
  if (editor.getState().master) {
    for (const sourceId of sourceIds) await editSlide(() => api.masterDeleteElement({ sourceId }));
    return;
  }
  if (sourceIds.length === 0) return;
  const without = (doomed: readonly (string | undefined)[]) => (slide: RenderSlide) => ({
    ...slide,
    nodes: slide.nodes.filter((node) => node.decoration || !doomed.includes(node.sourceId)),
  });
  const send = async (projection: Projection) => {
    const { redraw, keep } = projection;
    const realIds = await Promise.all(sourceIds.map(knownId));
    keep(without(sourceIds.filter((_, at) => !realIds[at])));
    // An insert that has finished meanwhile may have drawn its element again.
    redraw(without(realIds));
    const sendAll = async () => {
      const known = realIds.flatMap((id) => id ?? []);
      const acks = await Promise.all(
        known.map((sourceId) =>
          api.deleteElement({ slideIndex: projection.slideIndex, sourceId }, { projected: true }),
        ),
      );
      return acks.findLast((ack) => ack !== null) ?? null;
    };
    return realIds.length > 1 ? inOneStep(sendAll) : sendAll();
  };
  await projectEdit(without(sourceIds), send, slideIndex);
}

export const deleteSelection: EditorCommand = {
  id: "arrange.delete",
  label: t.delete,
  icon: "delete",
  keys: ["Delete", "Backspace"],
  enabled: (state) => hasSelection(state) && !state.enteredGroupId,
  whyUnavailable: ON_TOP_LEVEL.whyUnavailable,
  run: ({ selectedIds }) => deleteElements(selectedIds),
};

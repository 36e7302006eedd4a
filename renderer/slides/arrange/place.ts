/** Giving elements new frames: on the slide, in a group or in the master view, always as one step of the history. */
import type { RenderSlide } from "../../../pptx-runtime/render/portable.ts";
import { compact } from "../../../shared/index.ts";
import {
  api,
  editor,
  editSlideAhead,
  FIT_WIDTH,
  type Frame,
  findNode,
  groupIdOf,
  knownId,
  placeOf,
  projectEdit,
  shownSlide,
} from "../editor/index.ts";
import { type Frames, isLine, keepsSize, ownBox, withFrames } from "./reframe.ts";

/** A placement as the methods take it. A member of a group gets the corner of its group's box added to its place. */
function placementOf(slide: RenderSlide, sourceId: string, frame: Frame) {
  const groupId = groupIdOf(slide, sourceId);
  const corner = (groupId && findNode(slide, groupId)?.box) || { x: 0, y: 0 };
  const { x, y, w, h, rotationDeg } = ownBox(slide, sourceId, frame);
  return { xPx: corner.x + x, yPx: corner.y + y, wPx: w, hPx: h, rotationDeg: ((rotationDeg % 360) + 360) % 360 };
}

/** Draws the slide in the main process as if this one frame were changed. The document stays as it is. */
export function previewPlacement(slide: RenderSlide, sourceId: string, frame: Frame): Promise<RenderSlide | null> {
  const { master, current: slideIndex } = editor.getState();
  const request = { sourceId, ...placementOf(slide, sourceId, frame), ...FIT_WIDTH, preview: true } as const;
  if (master) return api.masterEditTransform(request);
  return api.editTransform({ ...request, slideIndex, ...compact({ groupId: groupIdOf(slide, sourceId) }) });
}

/**
 * Gives elements new frames. All of them must be at the top level, or all in one group. `drawn` is the page's best
 * drawing of the result.
 */
export async function placeElements(frames: Frames, drawn?: RenderSlide): Promise<void> {
  const state = editor.getState();
  const slide = shownSlide(state);
  // Lines are placed first, so that those which are glued to shapes then follow them from their new place.
  const lineFirst = (id: string) => (isLine(findNode(slide, id)) ? 0 : 1);
  const entries = [...frames].filter(([id]) => findNode(slide, id)).sort(([a], [b]) => lineFirst(a) - lineFirst(b));
  const [first] = entries;
  if (!slide || !first) return;
  const shared = { ...FIT_WIDTH, ...compact({ groupId: groupIdOf(slide, first[0]) }) };
  const knownItems = async () => {
    const ids = await Promise.all(entries.map(([id]) => knownId(id)));
    return entries.flatMap(([id, frame], at) => {
      const sourceId = ids[at];
      return sourceId ? [{ sourceId, ...placementOf(slide, id, frame) }] : [];
    });
  };

  if (!state.master && entries.length === 1 && keepsSize(slide, ...first)) {
    await projectEdit(
      (before) => withFrames(before, frames),
      async (projection) => {
        const [item] = await knownItems();
        const { slideIndex } = projection;
        return item ? api.editTransform({ slideIndex, ...shared, ...item }, { projected: true }) : null;
      },
    );
    return;
  }
  await editSlideAhead(drawn ?? withFrames(slide, frames), async () => {
    const items = await knownItems();
    const slideIndex = placeOf(slide.slideId);
    if (!state.master) return items.length > 0 ? api.batchEditTransform({ slideIndex, ...shared, items }) : null;
    let part: RenderSlide | null = null;
    for (const item of items) part = (await api.masterEditTransform({ ...item, ...FIT_WIDTH })) ?? part;
    return part;
  });
}

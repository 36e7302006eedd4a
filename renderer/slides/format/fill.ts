/** Filling the selected shapes. */
import type { Fill } from "../../../pptx-runtime/contract/index.ts";
import type { RenderFill } from "../../../pptx-runtime/render/portable.ts";
import { compact } from "../../../shared/index.ts";
import { readPictureSource } from "../drawing/index.ts";
import { api, editor, editSlide, groupIdOf, shownSlide } from "../editor/index.ts";
import { editTargets, isFillable, targetsOf } from "./targets.ts";
import { recolored } from "./transparency.ts";

export function changeFill(change: (before: RenderFill) => Fill): Promise<void> {
  const { master } = editor.getState();
  return editTargets(isFillable, (address, node) => {
    const fill = change(node.fill);
    return master ? api.masterEditFill({ sourceId: address.sourceId, fill }) : api.editFill({ ...address, fill });
  });
}

export function fillWithColor(color: string): Promise<void> {
  return changeFill((before) => recolored(before.kind === "solid" ? before.color : undefined, color));
}

/** Fills the selected shapes with the picture at this address or, without one, with a file that the person picks. */
export async function fillWithPicture(mode: "stretch" | "tile", address?: string): Promise<void> {
  const state = editor.getState();
  const targets = targetsOf(state, isFillable).map(({ sourceId }) =>
    compact({ sourceId, groupId: groupIdOf(shownSlide(state), sourceId) }),
  );
  const source = address ? await readPictureSource(address) : undefined;
  await editSlide((slideIndex) => api.editImageFill(compact({ slideIndex, targets, mode, source })), state);
}

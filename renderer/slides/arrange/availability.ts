/** What a selection allows. */
import type { RenderNode } from "../../../pptx-runtime/render/portable.ts";
import { canEditSlide, type EditorState, hasSelection } from "../editor/index.ts";
import { t } from "./texts.ts";

export const ON_SELECTION = { enabled: hasSelection, whyUnavailable: t.selectFirst };

/** A group's members can't be taken out of it, added to it or restacked. */
export const ON_TOP_LEVEL = {
  enabled: (state: EditorState) => canEditSlide(state) && hasSelection(state) && !state.enteredGroupId,
  whyUnavailable: (state: EditorState) =>
    state.master ? t.notInMaster() : state.enteredGroupId ? t.ungroupFirst() : t.selectFirst(),
};

/** The format gives the frames of tables, charts and embedded objects no rotation. */
export function canTurn({ type }: RenderNode): boolean {
  return type !== "table" && type !== "chart" && type !== "placeholder-chip";
}

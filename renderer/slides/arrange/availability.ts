/** Which commands a selection allows. */
import type { RenderNode } from "../../../pptx-runtime/render/portable.ts";
import { canEditSlide, type EditorState, hasSelection } from "../editor/index.ts";
import { t } from "./texts.ts";

export const ON_SELECTION = { enabled: hasSelection, whyUnavailable: t.selectFirst };

/**
 * The availability of commands for elements at the top level. Members of a group can't be taken out, added or
 * restacked.
 */
export const ON_TOP_LEVEL = {
  enabled: (state: EditorState) => canEditSlide(state) && hasSelection(state) && !state.enteredGroupId,
  whyUnavailable: (state: EditorState) =>
    state.master ? t.notInMaster() : state.enteredGroupId ? t.ungroupFirst() : t.selectFirst(),
};

/** Tells whether an element can be rotated. The file format has no rotation for tables, charts and embedded objects. */
export function canTurn({ type }: RenderNode): boolean {
  return type !== "table" && type !== "chart" && type !== "placeholder-chip";
}

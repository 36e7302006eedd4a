import type { RenderNode, RenderSlide } from "../../../pptx-runtime/render/portable.ts";
import { isOneOf } from "../../../shared/index.ts";
import { canEditSlide, type EditorCommand, isShape, shownSlide } from "../editor/index.ts";
import { newSlide } from "../slides/index.ts";
import { beginTextEditing } from "./begin.ts";
import { t } from "./messages.ts";

const TITLES = ["title", "ctrTitle"] as const;
const TEXTS = ["subTitle", "body", "obj"] as const;

/** The title first, wherever it lies in the stack. */
function textPlaceholders(slide: RenderSlide | undefined): RenderNode[] {
  const ofTypes = (types: readonly string[]) =>
    slide?.nodes.filter((node) => isShape(node) && !node.decoration && isOneOf(node.placeholder, types)) ?? [];
  return [...ofTypes(TITLES), ...ofTypes(TEXTS)];
}

/** From the title to the texts below it, and from the last of them to a new slide. */
export const typeInNext: EditorCommand = {
  id: "text.next",
  label: t.nextText,
  keys: ["Mod+Enter"],
  inTextFields: false,
  run(state) {
    const places = textPlaceholders(shownSlide(state));
    const next = places[places.findIndex(({ sourceId }) => sourceId === state.selectedIds[0]) + 1];
    if (next) beginTextEditing({ sourceId: next.sourceId }, "all");
    else if (canEditSlide(state)) return newSlide.run(state);
    return undefined;
  },
};

import type { RenderNode, RenderSlide } from "../../../pptx-runtime/render/portable.ts";
import { isOneOf } from "../../../shared/index.ts";
import {
  canEditSlide,
  currentSlide,
  type EditorCommand,
  type EditorState,
  editor,
  isShape,
  shownSlide,
  writtenText,
} from "../editor/index.ts";
import { newSlide } from "../whole-slides/index.ts";
import { beginTextEditing } from "./begin.ts";
import { t } from "./texts.ts";

const TITLES = ["title", "ctrTitle"] as const;
const TEXTS = ["subTitle", "body", "obj"] as const;

/** The placeholders for text. The title comes first, whatever the stacking order is. */
function textPlaceholders(slide: RenderSlide | undefined): RenderNode[] {
  const ofTypes = (types: readonly string[]) =>
    slide?.nodes.filter((node) => isShape(node) && !node.decoration && isOneOf(node.placeholder, types)) ?? [];
  return [...ofTypes(TITLES), ...ofTypes(TEXTS)];
}

export function nextEmptyPlaceholder(slide: RenderSlide | undefined): RenderNode | undefined {
  return textPlaceholders(slide).find((node) => writtenText(node) === "");
}

/** Adds a slide and opens its first text immediately, since the next key may follow at once. */
async function typeOnNewSlide(state: EditorState): Promise<void> {
  const known = new Set(state.slides.map(({ slideId }) => slideId));
  const stop = editor.subscribe((now) => {
    const slide = currentSlide(now);
    if (!slide || known.has(slide.slideId)) return;
    stop();
    const [first] = textPlaceholders(slide);
    if (first) beginTextEditing({ sourceId: first.sourceId }, "all");
  });
  try {
    await newSlide.run(state);
  } finally {
    stop();
  }
}

/** Moves from the title to the texts below it, and from the last one to a new slide. */
export const goToNextText: EditorCommand = {
  id: "text.next",
  label: t.nextText,
  keys: ["Mod+Enter"],
  inTextFields: false,
  run(state) {
    const places = textPlaceholders(shownSlide(state));
    const next = places[places.findIndex(({ sourceId }) => sourceId === state.selectedIds[0]) + 1];
    if (next) beginTextEditing({ sourceId: next.sourceId }, "all");
    else if (canEditSlide(state)) return typeOnNewSlide(state);
    return undefined;
  },
};

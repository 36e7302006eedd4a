import type { RenderSlide } from "../../../../pptx-runtime/contract/index.ts";
import { auditPanelChange } from "../../../../pptx-runtime/layout-script/index.ts";
import { seeingSlides } from "../../drawing/index.ts";
import type { ToolContext } from "./tool.ts";

/**
 * Tells the model what its edits have done to the layout of a slide since the person's request, also to words on
 * pictures. `before` is the slide before the latest edit.
 */
export function auditChange({ turn }: ToolContext, before: RenderSlide, after: RenderSlide): Promise<string> {
  const found = turn.foundSlides.get(after.slideId) ?? before;
  turn.foundSlides.set(after.slideId, found);
  return seeingSlides([found, after], (paint) => auditPanelChange(found, after, paint));
}

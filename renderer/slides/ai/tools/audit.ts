import type { RenderSlide } from "../../../../pptx-runtime/contract/index.ts";
import { auditPanelChange } from "../../../../pptx-runtime/layout-script/index.ts";
import { seeingSlides } from "../../drawing/index.ts";

/** Tells the model what an edit did to the layout of a slide, also to words on pictures. */
export function auditChange(before: RenderSlide, after: RenderSlide): Promise<string> {
  return seeingSlides([before, after], (paint) => auditPanelChange(before, after, paint));
}

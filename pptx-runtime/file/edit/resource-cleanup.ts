import { cleanupSupersededSlideResources, patchSlideXml } from "../document/index.ts";
import type { OpenedPptx, SlideModel } from "../model/index.ts";

/** Runs an edit of a slide, and then removes the relationships and parts that the slide no longer uses. */
export function withResourceCleanup<T>(opened: OpenedPptx, slide: SlideModel, edit: () => T): T {
  const previousXml = patchSlideXml(slide);
  const result = edit();
  cleanupSupersededSlideResources(opened, slide, previousXml, patchSlideXml(slide));
  return result;
}

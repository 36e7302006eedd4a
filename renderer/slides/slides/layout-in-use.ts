import type { RenderNode, RenderSlide } from "../../../pptx-runtime/render/portable.ts";
import { isOneOf } from "../../../shared/index.ts";
import { isShape, type Layout, writtenText } from "../editor/index.ts";

const FOOTER_TYPES = ["ftr", "sldNum", "dt"] as const;

/** Each waits for its text. A layout that is changed for another brings its own. */
export function emptyPlaceholders(slide: RenderSlide | undefined): RenderNode[] {
  return (slide?.nodes ?? []).filter(
    (node) =>
      isShape(node) &&
      !node.decoration &&
      node.placeholder !== undefined &&
      !isOneOf(node.placeholder, FOOTER_TYPES) &&
      writtenText(node) === "",
  );
}

export function layoutInUse(slide: RenderSlide | undefined, layouts: readonly Layout[]): Layout | undefined {
  return layouts.find(({ path }) => path === slide?.layoutPath);
}

/** A title slide is followed by one with content, and so is one that has no places to fill. */
export function layoutAfter(slide: RenderSlide | undefined, layouts: readonly Layout[]): Layout | undefined {
  const before = layoutInUse(slide, layouts);
  const isRepeated = before && before.layoutType !== "title" && before.placeholders.length > 0;
  return (
    (isRepeated ? before : undefined) ??
    layouts.find(({ layoutType }) => layoutType === "obj") ??
    layouts.find(({ placeholders }) => placeholders.some(({ type }) => type === "title"))
  );
}

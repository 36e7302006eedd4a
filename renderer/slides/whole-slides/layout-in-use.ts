import type { RenderNode, RenderSlide } from "../../../pptx-runtime/render/portable.ts";
import { groupBy, isOneOf } from "../../../shared/index.ts";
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

export interface Design {
  readonly name: string;
  readonly layouts: readonly Layout[];
}

/**
 * The layouts of each master, and first those of the slide's own. Only there are layouts offered that are not in the
 * file yet, since they are added to the master of the slide that takes one.
 */
export function designsFor(slide: RenderSlide | undefined, layouts: readonly Layout[]): Design[] {
  const own = (layoutInUse(slide, layouts) ?? layouts[0])?.masterPath;
  const [first, others] = [true, false].map((isOwn) => layouts.filter((at) => (at.masterPath === own) === isOwn));
  const inFile = others?.filter(({ path }) => path.startsWith("ppt/")) ?? [];
  const byMaster = groupBy([...(first ?? []), ...inFile], ({ masterPath }) => masterPath);
  return [...byMaster.values()].map((group) => ({ name: group[0]?.design ?? "", layouts: group }));
}

/** Not every program names the type. */
function isTitleLayout({ layoutType, placeholders }: Layout): boolean {
  const types = placeholders.map(({ type }) => type);
  return layoutType === "title" || (types.includes("title") && types.includes("subTitle"));
}

/** A title slide is followed by one with content, and so is one that has no places to fill. */
export function layoutAfter(slide: RenderSlide | undefined, all: readonly Layout[]): Layout | undefined {
  const before = layoutInUse(slide, all);
  const { layouts = [] } = designsFor(slide, all)[0] ?? {};
  const isRepeated = before && !isTitleLayout(before) && before.placeholders.length > 0;
  return (
    (isRepeated ? before : undefined) ??
    layouts.find(({ layoutType }) => layoutType === "obj") ??
    layouts.find(({ placeholders }) => placeholders.some(({ type }) => type === "title"))
  );
}

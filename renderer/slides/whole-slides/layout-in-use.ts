import type { RenderNode, RenderSlide } from "../../../pptx-runtime/render/portable.ts";
import { groupBy, isOneOf } from "../../../shared/index.ts";
import { isShape, type Layout, writtenText } from "../editor/index.ts";

const FOOTER_TYPES = ["ftr", "sldNum", "dt"] as const;

/** The placeholders without text. They are replaced by those of the new layout when the slide gets another one. */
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

function layoutInUse(slide: RenderSlide | undefined, layouts: readonly Layout[]): Layout | undefined {
  return layouts.find(({ path }) => path === slide?.layoutPath);
}

export interface Design {
  readonly name: string;
  readonly layouts: readonly Layout[];
}

/**
 * The layouts of each master, beginning with the slide's own. Only its own master also offers layouts that the file
 * doesn't have yet, since that is where they are added.
 */
export function designsFor(slide: RenderSlide | undefined, layouts: readonly Layout[]): Design[] {
  const own = (layoutInUse(slide, layouts) ?? layouts[0])?.masterPath;
  const [first, others] = [true, false].map((isOwn) => layouts.filter((at) => (at.masterPath === own) === isOwn));
  const inFile = others?.filter(({ path }) => path.startsWith("ppt/")) ?? [];
  const byMaster = groupBy([...(first ?? []), ...inFile], ({ masterPath }) => masterPath);
  return [...byMaster.values()].map((group) => ({ name: group[0]?.design ?? "", layouts: group }));
}

/** Tells whether a layout is for a title slide. Not every program writes its type. */
function isTitleLayout({ layoutType, placeholders }: Layout): boolean {
  const types = placeholders.map(({ type }) => type);
  return layoutType === "title" || (types.includes("title") && types.includes("subTitle"));
}

/**
 * The layout for a slide after this one. Usually it is the same, but a title slide and one without any placeholder are
 * followed by a slide with content.
 */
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

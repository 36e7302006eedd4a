import type { SlidesResult } from "../../../pptx-runtime/contract/index.ts";
import type { RenderNode, RenderSlide } from "../../../pptx-runtime/render/portable.ts";

export type ShapeKeys = SlidesResult<"getShapeKeys">;

/** Shapes pair up by their id in the slide, else by their name. `fromOf` goes by the next slide's source ids. */
export function matchMorphShapes(
  previous: RenderSlide,
  next: RenderSlide,
  previousKeys: ShapeKeys,
  nextKeys: ShapeKeys,
) {
  const unpaired = keyed(previous, previousKeys);
  const fromOf = new Map<string, RenderNode>();
  for (const { node, key } of keyed(next, nextKeys)) {
    if (!key) continue;
    const partner =
      unpaired.find((other) => key.spid !== null && other.key?.spid === key.spid) ??
      unpaired.find((other) => key.name !== "" && other.key?.name === key.name);
    if (!partner) continue;
    unpaired.splice(unpaired.indexOf(partner), 1);
    fromOf.set(node.sourceId, partner.node);
  }
  return { fromOf, leaving: unpaired.map(({ node }) => node) };
}

function keyed({ nodes }: RenderSlide, keys: ShapeKeys) {
  const byId = new Map(keys.map((key) => [key.sourceId, key]));
  return nodes.filter((node) => !node.decoration).map((node) => ({ node, key: byId.get(node.sourceId) }));
}

import type { RenderNode, RenderSlide } from "../render/portable.ts";
import { paintNode } from "./nodes/node.ts";
import { paintSlide } from "./slide.ts";
import type { Surface } from "./surface.ts";

/**
 * Paints a slide whose pixels are going to be read. Pictures that can't be decoded leave transparent areas, since their
 * content is unknown.
 */
export function paintDecodedSlide(surface: Surface, slide: RenderSlide): void {
  paintSlide(surface, slide);
  surface.ctx.globalCompositeOperation = "destination-out";
  for (const node of slide.nodes.flatMap((each) => undecodedIn(each, surface))) paintNode(surface, node);
}

function undecodedIn(node: RenderNode, surface: Surface): RenderNode[] {
  if (node.type === "picture") return surface.images.get(node.dataUrl ?? "") === null ? [node] : [];
  if (node.type !== "group") return [];
  const children = node.children.flatMap((child) => undecodedIn(child, surface));
  return children.length > 0 ? [{ ...node, children }] : [];
}

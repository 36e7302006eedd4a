/** What visibly takes up room: not the empty lower part of a frameless text box, nor a shape in the page's colour. */
import type { PxRect, RenderFill, RenderNode, RenderSlide, ShapeRenderNode } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";

export interface VisibleRect extends PxRect {
  /** The render node's own. */
  readonly id: string;
}

export function visibleRects({ nodes, background }: RenderSlide): VisibleRect[] {
  const rectsOf = (node: RenderNode, originX: number, originY: number): VisibleRect[] => {
    const [x, y] = [originX + node.box.x, originY + node.box.y];
    if (node.type === "group") return node.children.flatMap((child) => rectsOf(child, x, y));
    const h = visibleHeight(node, background);
    return h > 0 ? [{ id: node.id, x, y, w: node.box.w, h }] : [];
  };
  return nodes.flatMap((node) => rectsOf(node, 0, 0));
}

/** Its box can't be told from the background. */
export function isPaintedAs(shape: ShapeRenderNode, background: RenderFill): boolean {
  const { fill } = shape;
  if (fill.kind !== "solid" || background.kind !== "solid") return false;
  return paintsFillAlone(shape) && fill.color.toUpperCase() === background.color.toUpperCase();
}

function paintsFillAlone({ fillOverlay, stroke, line }: ShapeRenderNode): boolean {
  return !fillOverlay && !stroke && !line;
}

function visibleHeight(node: RenderNode, background: RenderFill): number {
  const { h } = node.box;
  if (!isShapeNode(node)) return h;
  const { text } = node;
  const textHeight =
    text?.anchor === "top" && text.lines.length > 0
      ? Math.min(h, text.contentHeight + text.insets.t + text.insets.b)
      : undefined;
  if (isPaintedAs(node, background)) return textHeight ?? 0;
  return node.fill.kind === "none" && paintsFillAlone(node) ? (textHeight ?? h) : h;
}

import { RADIANS_PER_DEGREE } from "../../../shared/index.ts";
import type { RenderBox, RenderNode, ShapeRenderNode } from "../../render/portable.ts";
import { type Context2D, isolated, type Surface } from "../surface.ts";
import { paragraphsOf } from "../text/paragraphs.ts";
import { paintChart } from "./chart.ts";
import { paintChip } from "./chip.ts";
import type { PaintOptions } from "./options.ts";
import { paintPicture } from "./picture.ts";
import { paintShape, paintShapeText } from "./shape.ts";
import { paintTable } from "./table.ts";

/**
 * Transforms the context from the coordinates of a node's parent to the node's own, whose origin is the top-left corner
 * of its box.
 */
export function enterNodeFrame(ctx: Context2D, { x, y, w, h, rotationDeg, flipH, flipV }: RenderBox): void {
  ctx.translate(x + w / 2, y + h / 2);
  ctx.rotate(rotationDeg * RADIANS_PER_DEGREE);
  ctx.scale(flipH ? -1 : 1, flipV ? -1 : 1);
  ctx.translate(-w / 2, -h / 2);
}

/** Whether a node is mirrored on the slide. Its children are painted with that as `inMirror`. */
export function isMirrored({ flipH, flipV }: Pick<RenderBox, "flipH" | "flipV">, inMirror = false): boolean {
  return inMirror !== (flipH !== flipV);
}

/** Paints a node in the coordinates of its parent: the slide, or its group. */
export function paintNode(surface: Surface, node: RenderNode, options: PaintOptions = {}): void {
  isolated(surface.ctx, () => {
    enterNodeFrame(surface.ctx, node.box);
    paintNodeContent(surface, node, options);
  });
}

/** Paints a node's content in its own coordinates: the caller has applied its position, rotation and flips. */
export function paintNodeContent(surface: Surface, node: RenderNode, options: PaintOptions = {}): void {
  if (options.showsNode?.(node) === false) return;
  const mirrored = isMirrored(node.box, options.inMirror);
  switch (node.type) {
    case "shape":
    case "text":
      paintShape(surface, node, mirrored, options);
      break;
    case "picture":
      paintPicture(surface, node, options);
      break;
    case "group":
      for (const child of node.children) paintNode(surface, child, { ...options, inMirror: mirrored });
      break;
    case "table":
      paintTable(surface, node, options.editedText);
      break;
    case "chart":
      paintChart(surface, node);
      for (const child of node.over ?? []) paintNode(surface, child, { ...options, inMirror: mirrored });
      break;
    case "placeholder-chip":
      paintChip(surface, node);
      break;
  }
}

/** Paints one paragraph without its shape, in the node's own coordinates. */
export function paintParagraph(surface: Surface, node: ShapeRenderNode, index: number, inMirror: boolean): void {
  const lines = node.text && paragraphsOf(node.text)[index];
  if (lines) paintShapeText(surface, node, lines, isMirrored(node.box, inMirror));
}

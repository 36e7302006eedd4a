import type { RenderNode } from "../../render/portable.ts";
import { buildClipPath } from "../figures.ts";
import { isolated, type Surface } from "../surface.ts";
import { textBounds } from "../text/paragraphs.ts";
import { enterNodeFrame } from "./node.ts";
import { shapeFigures } from "./shape-figures.ts";

/**
 * Paints the area in which a pointer hits the node, in a single colour and in the node's own coordinates. Lines are at
 * least `gripPx` wide. A shape without a fill is only hit at its outline and its text, so that elements within it can
 * be reached, and a group only at its children.
 */
export function paintHitArea(surface: Surface, node: RenderNode, color: string, gripPx: number): void {
  const { ctx, platform } = surface;
  isolated(ctx, () => {
    ctx.fillStyle = color;
    ctx.strokeStyle = color;
    ctx.lineCap = "round";
    ctx.lineJoin = "round";
    if (node.type === "group") {
      for (const child of node.children) {
        isolated(ctx, () => {
          enterNodeFrame(ctx, child.box);
          paintHitArea(surface, child, color, gripPx);
        });
      }
    } else if (node.type === "shape" || node.type === "text") {
      const { filled, stroked } = shapeFigures(platform, node);
      const isHollow = node.fill.kind === "none" && node.stroke && !node.txBox && !node.placeholder;
      if (!isHollow) for (const { path } of filled) ctx.fill(path);
      ctx.lineWidth = Math.max(node.stroke?.widthPx ?? 0, gripPx);
      for (const { path } of stroked) ctx.stroke(path);
      const written = node.text && textBounds(node.text);
      if (written) ctx.fillRect(written.x, written.y, written.w, written.h);
    } else {
      ctx.fill(buildClipPath(platform, (node.type === "picture" && node.clip) || {}, node.box).path);
    }
  });
}

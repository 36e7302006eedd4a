import { compact } from "../../../shared/index.ts";
import type { ShapeElement } from "../../pptx-engine/index.ts";
import { applyScene3D } from "../scene3d/index.ts";
import { layoutText } from "../text/index.ts";
import { type RenderBox, resolveFill, type ShapeRenderNode } from "../tree/index.ts";
import { type NodeContext, nodeBase, nodeEffects } from "./node-context.ts";
import { shapeGeometry } from "./outline.ts";

export function buildShape(shape: ShapeElement, box: RenderBox, context: NodeContext): ShapeRenderNode {
  const { viewport, metrics, media } = context;
  const { text: body, scene3d } = shape;
  const geometry = shapeGeometry(shape, box, viewport.scale);
  const node = compact<ShapeRenderNode>({
    type: shape.type,
    // The points of a connector already carry its flips.
    ...nodeBase(shape.id, geometry.line ? { ...box, flipH: false, flipV: false } : box),
    fill: resolveFill(shape.fill, viewport, media),
    fillOverlay: shape.fillOverlay && resolveFill(shape.fillOverlay, viewport, media),
    placeholder: shape.placeholder,
    txBox: shape.txBox || undefined,
    presetGeometry: shape.presetGeometry,
    adjust: shape.adjust && { ...shape.adjust },
    ...geometry,
    ...nodeEffects(shape, viewport),
    text: body?.paragraphs.length
      ? layoutText({ body, boxWidthPx: box.w, boxHeightPx: box.h, metrics, vp: viewport })
      : undefined,
  });
  return scene3d ? applyScene3D(scene3d, node, viewport) : node;
}

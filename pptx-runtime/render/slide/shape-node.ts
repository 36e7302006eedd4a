import { compact } from "../../../shared/index.ts";
import type { ShapeElement, Sides } from "../../file/index.ts";
import { presetTextMargins } from "../geometry/index.ts";
import { applyScene3D } from "../scene3d/index.ts";
import { layoutText } from "../text/index.ts";
import { emuToPx, type RenderBox, resolveFill, type ShapeRenderNode } from "../tree/index.ts";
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
    softEdgePx: shape.softEdge ? emuToPx(shape.softEdge, viewport.scale) : undefined,
    placeholder: shape.placeholder,
    txBox: shape.txBox || undefined,
    presetGeometry: shape.presetGeometry,
    adjust: shape.adjust && { ...shape.adjust },
    ...geometry,
    ...nodeEffects(shape, viewport),
    text: body?.paragraphs.length
      ? layoutText({
          body,
          boxWidthPx: box.w,
          boxHeightPx: box.h,
          metrics,
          media,
          vp: viewport,
          ...compact({ margins: textMargins(shape, box) }),
        })
      : undefined,
  });
  return scene3d ? applyScene3D(scene3d, node, viewport) : node;
}

/** Text is never mirrored, though the outline that it stays inside of is. */
function textMargins({ presetGeometry, adjust }: ShapeElement, box: RenderBox): Sides | undefined {
  const margins = presetTextMargins(presetGeometry, box, adjust);
  return margins && box.flipH !== box.flipV ? { ...margins, l: margins.r, r: margins.l } : margins;
}

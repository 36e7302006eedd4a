/** Builds the node of one element and everything in it. */
import { type CustomGeometryModel, presetTextMargins, type Sides } from "../../../ooxml/drawing/portable.ts";
import { ANGLE_UNITS_PER_DEGREE, compact } from "../../../shared/index.ts";
import {
  type ChartElement,
  elementCNvPrId,
  elementDurableId,
  type FillModel,
  type GroupElement,
  groupChildDurableIds,
  type PassthroughElement,
  type PictureElement,
  type Scene3DModel,
  type ShapeElement,
  type SlideElement,
} from "../../file/index.ts";
import { applyScene3D, flatCameraMirror } from "../scene3d/index.ts";
import { layoutText } from "../text/index.ts";
import {
  type ChartRenderNode,
  emuToPx,
  type GroupRenderNode,
  imageEffects,
  type ParentPlacement,
  type PictureRenderNode,
  placeTransform,
  type RenderBox,
  type RenderFill,
  type RenderNode,
  rectToPx,
  resolveFill,
  type ShapeRenderNode,
} from "../tree/index.ts";
import { buildChart } from "./chart-node.ts";
import { type NodeContext, nodeBase, nodeEffects, visibleFill } from "./node-context.ts";
import { pictureClip, shapeGeometry } from "./outline.ts";
import { chipNode, previewGroup } from "./stand-ins.ts";
import { buildTable } from "./table-node.ts";

interface Parent {
  readonly durableIdOf: (child: SlideElement) => string | null;
  readonly placement: ParentPlacement;
}

const SCALE_TOLERANCE = 0.000001;

/** Builds a node. Undefined for an element that is not shown. */
export function buildNode(element: SlideElement, context: NodeContext, parent?: Parent): RenderNode | undefined {
  const node = buildByType(element, placeTransform(element.transform, context.viewport, parent?.placement), context);
  if (!node) return undefined;
  const durableId = parent ? parent.durableIdOf(element) : elementDurableId(element);
  const alias = elementCNvPrId(element);
  if (durableId) node.durableId = durableId;
  if (alias && alias !== durableId) node.durableAliases = [alias];
  return node;
}

function buildByType(element: SlideElement, box: RenderBox, context: NodeContext): RenderNode | undefined {
  switch (element.type) {
    case "text":
    case "shape":
      return buildShape(element, box, context);
    case "picture":
      return buildPicture(element, box, context);
    case "group":
      return buildGroup(element, box, context);
    case "table":
      return buildTable(element, box, context);
    case "chart":
      return buildDrawnChart(element, box, context) ?? chipNode(element.id, box, "chart");
    case "passthrough":
      return buildPassthrough(element, box, context);
  }
}

function buildGroup(group: GroupElement, box: RenderBox, context: NodeContext): GroupRenderNode {
  const own = group.transform.offset;
  const { x, y, cx, cy } = group.childOffset ?? own;
  const space = rectToPx({ x, y, cx: cx || own.cx, cy: cy || own.cy }, context.viewport);
  const scaleX = space.w === 0 ? 1 : box.w / space.w;
  const scaleY = space.h === 0 ? 1 : box.h / space.h;
  const placement = { x: -space.x * scaleX, y: -space.y * scaleY, scaleX, scaleY };
  const parent = { placement, durableIdOf: groupChildDurableIds(group) };
  const inside = { ...context, isMirrored: isMirrored(box, context) };
  const unlessOne = (scale: number) => (Math.abs(scale - 1) > SCALE_TOLERANCE ? scale : undefined);
  return compact<GroupRenderNode>({
    type: "group",
    ...nodeBase(group.id, box),
    children: group.children.flatMap((child) => buildNode(child, inside, parent) ?? []),
    childScaleX: unlessOne(scaleX),
    childScaleY: unlessOne(scaleY),
  });
}

function buildDrawnChart(element: ChartElement, box: RenderBox, context: NodeContext): ChartRenderNode | undefined {
  const node = buildChart(element, box, context);
  const { id, anchor, transform, drawnOver: children } = element;
  if (!node || !children?.length) return node;
  const childOffset = { ...transform.offset, x: 0, y: 0 };
  const { children: over } = buildGroup({ type: "group", id, anchor, transform, children, childOffset }, box, context);
  return { ...node, over };
}

function buildPassthrough(element: PassthroughElement, box: RenderBox, context: NodeContext): RenderNode | undefined {
  const { id, previewShapes, previewPicture, previewGroup: group } = element;
  if (previewShapes?.length)
    return { ...buildGroup(previewGroup(element, previewShapes), box, context), diagram: true };
  if (group) return { ...buildGroup({ ...group, id }, box, context), diagram: true };
  if (previewPicture) return buildPicture({ ...previewPicture, id }, box, context);
  if (element.noChip) return undefined;
  return compact({ ...chipNode(id, box, element.kind), blank: element.blank });
}

function buildPicture(picture: PictureElement, box: RenderBox, context: NodeContext): PictureRenderNode {
  const { viewport, media } = context;
  const { mediaRef, fill, softEdge, srcRect } = picture;
  const dataUrl = picture.dataUrl || (mediaRef ? media?.(mediaRef) : undefined);
  return compact<PictureRenderNode>({
    type: "picture",
    ...nodeBase(picture.id, mirroredBox(box, picture.scene3d)),
    dataUrl,
    clip: pictureClip(picture, box),
    srcRect: srcRect && { ...srcRect },
    opacity: picture.opacity,
    softEdgePx: softEdge ? emuToPx(softEdge, viewport.scale) : undefined,
    media: picture.media?.kind,
    name: picture.name,
    descr: picture.descr,
    fill: visibleFill(fill, context),
    ...imageEffects(picture),
    ...nodeEffects(picture, viewport),
  });
}

/** A picture's box in a 3D scene, which only has the effect of mirroring and rotating it. */
function mirroredBox(box: RenderBox, scene: Scene3DModel | undefined): RenderBox {
  const mirror = scene && flatCameraMirror(scene);
  if (!mirror) return box;
  return {
    ...box,
    flipH: box.flipH !== mirror.flipH,
    flipV: box.flipV !== mirror.flipV,
    rotationDeg: box.rotationDeg + mirror.rotationDeg,
  };
}

function buildShape(shape: ShapeElement, box: RenderBox, context: NodeContext): ShapeRenderNode {
  const { viewport, metrics, media } = context;
  const { text: body, scene3d } = shape;
  const geometry = shapeGeometry(shape, box, viewport.scale);
  const node = compact<ShapeRenderNode>({
    type: shape.type,
    // The points of a connector already carry its flips.
    ...nodeBase(shape.id, geometry.line ? { ...box, flipH: false, flipV: false } : box),
    fill: shapeFill(shape.fill, box, context),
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
          rotationDeg: body.isUpright ? -box.rotationDeg : (body.rotationDeg ?? 0),
          ...compact({ margins: textMargins(shape, box, context) }),
        })
      : undefined,
  });
  return scene3d ? applyScene3D(scene3d, node, viewport) : node;
}

/** A shape's fill. A gradient or picture that stays level is rotated against a rotated shape. */
function shapeFill(fill: FillModel | undefined, box: RenderBox, { viewport, media }: NodeContext): RenderFill {
  const { rotationDeg, flipH, flipV } = box;
  if (fill?.type === "gradient" && fill.staysLevel && !fill.path) {
    const angle = (fill.angle ?? 0) - rotationDeg * ANGLE_UNITS_PER_DEGREE;
    return resolveFill({ ...fill, angle }, viewport, media);
  }
  const resolved = resolveFill(fill, viewport, media);
  if (resolved.kind !== "image" || fill?.type !== "image" || !fill.staysLevel || !rotationDeg) return resolved;
  return { ...resolved, rotationDeg: flipH === flipV ? -rotationDeg : rotationDeg };
}

/** The text's margins. Text is never mirrored, but the outline around it can be. */
function textMargins(
  { presetGeometry, adjust, customGeometry }: ShapeElement,
  box: RenderBox,
  context: NodeContext,
): Sides | undefined {
  const margins = customGeometry
    ? customTextMargins(customGeometry, box)
    : presetTextMargins(presetGeometry, box, adjust);
  return margins && isMirrored(box, context) ? { ...margins, l: margins.r, r: margins.l } : margins;
}

function customTextMargins({ textMargins }: CustomGeometryModel, { w, h }: RenderBox): Sides | undefined {
  if (!textMargins) return undefined;
  const { l, t, r, b } = textMargins;
  return { l: l * w, t: t * h, r: r * w, b: b * h };
}

function isMirrored({ flipH, flipV }: RenderBox, context: NodeContext): boolean {
  return (flipH !== flipV) !== (context.isMirrored ?? false);
}

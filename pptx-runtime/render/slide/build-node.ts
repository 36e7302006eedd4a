/** One element, with all that it contains, becomes a node. */
import { compact } from "../../../shared/index.ts";
import {
  elementCNvPrId,
  elementDurableId,
  type GroupElement,
  groupChildDurableIds,
  type PassthroughElement,
  type SlideElement,
} from "../../file/index.ts";
import {
  type GroupRenderNode,
  type ParentPlacement,
  placeTransform,
  type RenderBox,
  type RenderNode,
  rectToPx,
} from "../tree/index.ts";
import { buildChart } from "./chart-node.ts";
import { type NodeContext, nodeBase } from "./node-context.ts";
import { buildPicture } from "./picture-node.ts";
import { buildShape } from "./shape-node.ts";
import { chipNode, previewGroup } from "./stand-ins.ts";
import { buildTable } from "./table-node.ts";

interface Parent {
  readonly durableIdOf: (child: SlideElement) => string | null;
  readonly placement: ParentPlacement;
}

const SCALE_TOLERANCE = 0.000001;

/** Nothing for an element that is not shown. */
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
      return buildChart(element, box, context) ?? chipNode(element.id, box, "chart");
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
  const unlessOne = (scale: number) => (Math.abs(scale - 1) > SCALE_TOLERANCE ? scale : undefined);
  return compact<GroupRenderNode>({
    type: "group",
    ...nodeBase(group.id, box),
    children: group.children.flatMap((child) => buildNode(child, context, parent) ?? []),
    childScaleX: unlessOne(scaleX),
    childScaleY: unlessOne(scaleY),
  });
}

function buildPassthrough(element: PassthroughElement, box: RenderBox, context: NodeContext): RenderNode | undefined {
  const { id, previewShapes, previewPicture } = element;
  if (previewShapes?.length)
    return { ...buildGroup(previewGroup(element, previewShapes), box, context), diagram: true };
  if (previewPicture) return buildPicture({ ...previewPicture, id }, box, context);
  return element.noChip ? undefined : chipNode(id, box, element.kind);
}

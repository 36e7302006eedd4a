/** Placeholders for content that the model doesn't support: a diagram's preview, or a labelled chip. */
import { maxOf, RADIANS_PER_DEGREE } from "../../../shared/index.ts";
import type { GroupElement, PassthroughElement, PassthroughKind, ShapeElement } from "../../file/index.ts";
import { type PlaceholderChipNode, type RenderBox, rotToDeg } from "../tree/index.ts";
import { nodeBase } from "./node-context.ts";

const CHIP_LABEL: Record<PassthroughKind, string> = {
  chart: "Chart",
  table: "Table",
  smartart: "SmartArt",
  ole: "Embedded object",
  unknown: "Unsupported element",
};

/** How far a preview can extend beyond its frame without being made smaller, as a factor of the frame's size. */
const PREVIEW_OVERSHOOT = 1.2;

export function chipNode(sourceId: string, box: RenderBox, kind: PassthroughKind): PlaceholderChipNode {
  return { type: "placeholder-chip", ...nodeBase(sourceId, box), kind, label: CHIP_LABEL[kind] };
}

export function previewGroup({ id, anchor, transform }: PassthroughElement, children: ShapeElement[]): GroupElement {
  const corners = children.map(farCorner);
  const extent = (frame: number, axis: "x" | "y") => {
    const reach = maxOf(
      corners.map((corner) => corner[axis]),
      0,
    );
    return reach > PREVIEW_OVERSHOOT * frame ? reach : frame;
  };
  const childOffset = { x: 0, y: 0, cx: extent(transform.offset.cx, "x"), cy: extent(transform.offset.cy, "y") };
  return { type: "group", id, anchor, transform, children, childOffset };
}

/** The bottom-right corner of the box around a rotated shape. */
function farCorner({ transform: { offset, rot } }: ShapeElement): { x: number; y: number } {
  const [cos, sin] = [Math.cos(rotToDeg(rot) * RADIANS_PER_DEGREE), Math.sin(rotToDeg(rot) * RADIANS_PER_DEGREE)];
  const [halfW, halfH] = [offset.cx / 2, offset.cy / 2];
  return {
    x: offset.x + halfW + Math.abs(halfW * cos) + Math.abs(halfH * sin),
    y: offset.y + halfH + Math.abs(halfW * sin) + Math.abs(halfH * cos),
  };
}

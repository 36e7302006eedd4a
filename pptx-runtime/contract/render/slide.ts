/**
 * The schema of the render tree. Valid data have the renderer's own types, so they can be painted without a conversion.
 */
import { z } from "zod";
import { isRecord } from "../../../shared/index.ts";
import { filePath, flag, list, positive, record, shortText } from "../../records/index.ts";
import type { RenderNode, RenderSlide } from "../../render/index.ts";
import { accepts } from "../accepts.ts";
import { singleNode } from "./nodes.ts";
import { renderFillWireSchemaV1 } from "./styles.ts";

/**
 * The maximum depth of groups, which is far more than real files have. It also ends the check of a group that contains
 * itself.
 */
const MAX_GROUP_DEPTH = 1000;

/**
 * The validators by node type. Each is compiled when the first node of its type arrives: compiling all at once would
 * delay a deck's first slide.
 */
const nodesByType = new Map<unknown, (typeof singleNode.options)[number]>(
  singleNode.options.flatMap((node) => [...node.shape.type.values].map((type) => [type, node] as const)),
);

function isRenderNode(value: unknown, depth = 0): boolean {
  const node = isRecord(value) && nodesByType.get(value.type);
  if (!node || !accepts(node, value)) return false;
  const children = value.type === "group" ? value.children : value.type === "chart" && value.over;
  if (!children) return true;
  return depth < MAX_GROUP_DEPTH && children.every((child) => isRenderNode(child, depth + 1));
}

export const renderNodeWireSchemaV1 = z.custom<RenderNode>((value) => isRenderNode(value));

export const slideRecord = record({
  widthPx: positive,
  heightPx: positive,
  scale: positive,
  slideId: shortText.min(1).optional(),
  background: renderFillWireSchemaV1,
  bgOwn: flag.optional(),
  bgGraphicsHidden: flag.optional(),
  nodes: list(renderNodeWireSchemaV1),
  hidden: flag.optional(),
  layoutPath: filePath.optional(),
});

/**
 * The slides that were checked before. Rendered slides never change, and most lists contain many of the previous list.
 */
const accepted = new WeakSet<object>();

function isSlide(value: unknown): boolean {
  if (typeof value !== "object" || value === null) return false;
  if (!accepted.has(value) && accepts(slideRecord, value)) accepted.add(value);
  return accepted.has(value);
}

export const renderSlideWireSchemaV1 = z.custom<RenderSlide>(isSlide);
export const renderSlidesWireSchemaV1 = list(renderSlideWireSchemaV1, 10_000);

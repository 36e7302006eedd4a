/** A node of the render tree as the canvas library's objects: a group for its frame, a shape for its content. */
import { Group } from "konva/lib/Group";
import { Shape } from "konva/lib/Shape";
import { isMirrored, type PaintOptions, paintHitArea, paintNodeContent } from "../../../../pptx-runtime/paint/index.ts";
import type { RenderNode } from "../../../../pptx-runtime/render/portable.ts";
import { laidOutSize } from "../../arrange/index.ts";
import { pageSurface } from "../../drawing/index.ts";
import { centerOf } from "../../editor/index.ts";

/** How nodes are painted. It is asked for at each painting. */
export interface Look {
  readonly options: PaintOptions;
  /** The width that the thinnest line has for the pointer. */
  readonly gripPx: number;
}

export const NODE_PREFIX = "node_";

/** Makes a group for a node. While the node is being resized, content laid out for another size is stretched. */
export function nodeGroup(node: RenderNode, look: () => Look, inMirror = false): Group {
  const { box } = node;
  const { w, h } = laidOutSize(node);
  const group = new Group({
    id: NODE_PREFIX + node.sourceId,
    // The box's stated centre may differ: a table that has outgrown its frame keeps the frame's.
    ...centerOf(box),
    offsetX: w / 2,
    offsetY: h / 2,
    rotation: box.rotationDeg,
    scaleX: (box.flipH ? -1 : 1) * (w ? box.w / w : 1),
    scaleY: (box.flipV ? -1 : 1) * (h ? box.h / h : 1),
    listening: !node.decoration,
  });
  if (node.type === "group") {
    for (const child of node.children) group.add(nodeGroup(child, look, isMirrored(box, inMirror)));
    return group;
  }
  const content = w === box.w && h === box.h ? node : { ...node, box: { ...box, w, h } };
  return group.add(
    new Shape({
      sceneFunc: ({ _context }) => paintNodeContent(pageSurface(_context), content, { ...look().options, inMirror }),
      hitFunc: ({ _context }, shape) => paintHitArea(pageSurface(_context), content, shape.colorKey, look().gripPx),
    }),
  );
}

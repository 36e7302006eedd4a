/** A slide as it will look when its elements have other frames, as far as the page can tell by itself. */
import type { RenderNode, RenderSlide } from "../../../pptx-runtime/render/portable.ts";
import {
  allNodes,
  centerOf,
  type Frame,
  findNode,
  frameIntoGroup,
  frameOnSlide,
  groupIdOf,
  isShape,
  updateNode,
} from "../editor/index.ts";

/** Frames by element. Each is as if the element lay on the slide itself, even if it is in a group. */
export type Frames = ReadonlyMap<string, Frame>;

type Size = Pick<Frame, "w" | "h">;

const SAME_SIZE_PX = 0.01;
const laidOutSizes = new WeakMap<RenderNode, Size>();

/** The size for which the node's content was laid out. Only the main process can lay it out for another. */
export function laidOutSize(node: RenderNode): Size {
  return laidOutSizes.get(node) ?? node.box;
}

export function isLine(node: RenderNode | undefined): boolean {
  return isShape(node) && node.line !== undefined;
}

export function framesOf(slide: RenderSlide | undefined, sourceIds: readonly string[]): Frames {
  return new Map(
    sourceIds.flatMap((id) => {
      const frame = frameOnSlide(slide, id);
      return frame ? [[id, frame]] : [];
    }),
  );
}

export function mapFrames(frames: Frames, change: (frame: Frame) => Frame): Frames {
  return new Map(Array.from(frames, ([id, frame]) => [id, change(frame)]));
}

export function shifted(frames: Frames, dx: number, dy: number): Frames {
  return mapFrames(frames, (frame) => ({ ...frame, x: frame.x + dx, y: frame.y + dy }));
}

/** Converts a frame on the slide into the element's own box, which for a group's member is in the group's space. */
export function ownBox(slide: RenderSlide, sourceId: string, frame: Frame): Frame {
  const groupId = groupIdOf(slide, sourceId);
  const group = groupId && frameOnSlide(slide, groupId);
  return group ? frameIntoGroup(group, frame) : frame;
}

export function withFrames(slide: RenderSlide, frames: Frames): RenderSlide {
  let reframed = slide;
  for (const [id, frame] of frames) {
    reframed = updateNode(reframed, id, (node) => {
      const box = slide.nodes.includes(node) ? frame : ownBox(slide, id, frame);
      const center = centerOf(box);
      const moved = { ...node, box: { ...box, centerX: center.x, centerY: center.y } };
      laidOutSizes.set(moved, laidOutSize(node));
      return moved;
    });
  }
  return reframed;
}

/** Tells whether the page's own drawing of a new frame is exact, since no text flows anew and no connector follows. */
export function keepsSize(slide: RenderSlide, sourceId: string, { w, h }: Size): boolean {
  const box = findNode(slide, sourceId)?.box;
  if (!box || allNodes(slide.nodes).some(isLine)) return false;
  return Math.abs(box.w - w) < SAME_SIZE_PX && Math.abs(box.h - h) < SAME_SIZE_PX;
}

/** Calculates the position of a node on its slide, including the groups that contain it. */
import type { PxRect, RenderBox, RenderNode, RenderSlide } from "../../../pptx-runtime/render/portable.ts";
import { maxOf, minOf, RADIANS_PER_DEGREE } from "../../../shared/index.ts";

export interface Point {
  readonly x: number;
  readonly y: number;
}

/** A box that is mirrored about its centre, and then turned about it. */
export type Frame = Readonly<Omit<RenderBox, "centerX" | "centerY">>;

export function centerOf({ x, y, w, h }: PxRect): Point {
  return { x: x + w / 2, y: y + h / 2 };
}

export function rotated({ x, y }: Point, degrees: number): Point {
  const [cos, sin] = [Math.cos(degrees * RADIANS_PER_DEGREE), Math.sin(degrees * RADIANS_PER_DEGREE)];
  return { x: x * cos - y * sin, y: x * sin + y * cos };
}

function mirrored({ x, y }: Point, { flipH, flipV }: Frame): Point {
  return { x: flipH ? -x : x, y: flipV ? -y : y };
}

/** Converts a point from the frame's own space, which begins at its top-left corner, to the space around the frame. */
export function outOfFrame(frame: Frame, { x, y }: Point): Point {
  const offset = rotated(mirrored({ x: x - frame.w / 2, y: y - frame.h / 2 }, frame), frame.rotationDeg);
  const center = centerOf(frame);
  return { x: center.x + offset.x, y: center.y + offset.y };
}

export function intoFrame(frame: Frame, { x, y }: Point): Point {
  const center = centerOf(frame);
  const offset = mirrored(rotated({ x: x - center.x, y: y - center.y }, -frame.rotationDeg), frame);
  return { x: offset.x + frame.w / 2, y: offset.y + frame.h / 2 };
}

function carried(frame: Frame, group: Frame, center: Point, rotationDeg: number): Frame {
  const { w, h } = frame;
  const flips = { flipH: frame.flipH !== group.flipH, flipV: frame.flipV !== group.flipV };
  return { x: center.x - w / 2, y: center.y - h / 2, w, h, rotationDeg, ...flips };
}

/** The sign of turns within a group. In a mirror image, they go the other way. */
const turnIn = (group: Frame) => (group.flipH === group.flipV ? 1 : -1);

export function frameOutOfGroup(group: Frame, member: Frame): Frame {
  const rotationDeg = group.rotationDeg + turnIn(group) * member.rotationDeg;
  return carried(member, group, outOfFrame(group, centerOf(member)), rotationDeg);
}

export function frameIntoGroup(group: Frame, frame: Frame): Frame {
  const rotationDeg = turnIn(group) * (frame.rotationDeg - group.rotationDeg);
  return carried(frame, group, intoFrame(group, centerOf(frame)), rotationDeg);
}

/** The groups around an element, the outermost first, and then the element itself. Empty if it doesn't exist. */
export function pathTo(slide: RenderSlide | undefined, sourceId: string): RenderNode[] {
  const within = (nodes: readonly RenderNode[]): RenderNode[] => {
    for (const node of nodes) {
      if (node.decoration) continue;
      if (node.sourceId === sourceId) return [node];
      const rest = node.type === "group" ? within(node.children) : [];
      if (rest.length > 0) return [node, ...rest];
    }
    return [];
  };
  return within(slide?.nodes ?? []);
}

/** The element's box as if it lay on the slide itself, with the turns and flips of its groups. */
export function frameOnSlide(slide: RenderSlide | undefined, sourceId: string): Frame | undefined {
  const frames: Frame[] = pathTo(slide, sourceId).map((node) => node.box);
  return frames.length > 0 ? frames.reduce(frameOutOfGroup) : undefined;
}

export function boundsOfPoints(points: readonly Point[]): PxRect {
  const [xs, ys] = [points.map((point) => point.x), points.map((point) => point.y)];
  const [x, y] = [minOf(xs, Infinity), minOf(ys, Infinity)];
  return { x, y, w: maxOf(xs, -Infinity) - x, h: maxOf(ys, -Infinity) - y };
}

/** The upright rectangle around all frames. */
export function boundsOfFrames(frames: readonly Frame[]): PxRect {
  const corners = (frame: Frame) => [0, frame.w].flatMap((x) => [0, frame.h].map((y) => outOfFrame(frame, { x, y })));
  return boundsOfPoints(frames.flatMap(corners));
}

/** Styles that lay an element of a stage layer over the frame, so that its own pixels are the frame's. */
export function frameStyle({ x, y, w, h, rotationDeg, flipH, flipV }: Frame) {
  const transform = `rotate(${rotationDeg}deg) scale(${flipH ? -1 : 1}, ${flipV ? -1 : 1})`;
  return { position: "absolute", left: x, top: y, width: w, height: h, transform } as const;
}

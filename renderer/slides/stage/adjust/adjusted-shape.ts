/** A shape's handles on the slide, and the shape as a handle leaves it. */
import { presetOutline } from "../../../../ooxml/drawing/portable.ts";
import type { ShapeRenderNode } from "../../../../pptx-runtime/render/portable.ts";
import { type Frame, intoFrame, outOfFrame, type Point } from "../../editor/index.ts";
import { lineBetween } from "../rules/connectors.ts";
import { type Adjust, type AdjustHandle, measuresOf } from "./handle.ts";
import { PRESET_HANDLES } from "./presets.ts";

export interface PlacedHandle {
  readonly at: Point;
  /** All of the shape's adjust values, with the handle dragged to this point of the slide. */
  adjustAt(point: Point): Adjust;
}

function routeEnds(points: readonly number[]): [start: Point, end: Point] {
  const end = (at: number) => ({ x: points.at(at) ?? 0, y: points.at(at + 1) ?? 0 });
  return [end(0), end(-2)];
}

export function placedHandles(node: ShapeRenderNode, onSlide: Frame): PlacedHandle[] {
  const handles = PRESET_HANDLES.get(node.presetGeometry ?? "") ?? [];
  const adjust: Adjust = Object.assign({}, ...handles.map(({ defaults }) => defaults), node.adjust);
  const measures = measuresOf(onSlide, adjust);
  const [start, end] = routeEnds(node.line?.points ?? []);
  const frame = start.x > end.x ? { ...onSlide, flipH: !onSlide.flipH } : onSlide;
  return handles.map((handle: AdjustHandle) => ({
    at: outOfFrame(frame, handle.position(measures)),
    adjustAt: (point) => ({ ...adjust, ...handle.valuesAt(intoFrame(frame, point), measures) }),
  }));
}

export function adjustedShape(node: ShapeRenderNode, adjust: Adjust): ShapeRenderNode {
  const adjusted = { ...node, adjust };
  if (node.line) return { ...lineBetween(adjusted, ...routeEnds(node.line.points)), box: node.box };
  return { ...adjusted, ...presetOutline(node.presetGeometry, node.box, adjust) };
}

/** The part of this folder that pages may load. It imports nothing of Node. */
export {
  isShapeNode,
  measuredTextBounds,
  type TextFrameBounds,
  textFrameBounds,
  type VisualBounds,
  visibleRuns,
  visualBounds,
} from "./text-bounds.ts";

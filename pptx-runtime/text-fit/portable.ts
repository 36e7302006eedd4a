/** What pages may load of this folder: it pulls in nothing of Node. */
export {
  isShapeNode,
  measuredTextBounds,
  type TextFrameBounds,
  textFrameBounds,
  type VisualBounds,
  visibleRuns,
  visualBounds,
} from "./text-bounds.ts";

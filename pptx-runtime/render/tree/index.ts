/** The records of the render tree, and how lengths, fills, outlines and effects of the model become theirs. */
export type {
  ChartAxisLine,
  ChartGridLine,
  ChartLabel,
  ChartMarker,
  ChartPath,
  ChartPlotRect,
  ChartPolyline,
  ChartRect,
  ChartRenderNode,
  ChartStyleInfo,
  ChartStyleKind,
  ChartWedge,
} from "./chart-node.ts";
export { hexAlpha, scaleHexAlpha } from "./hex-alpha.ts";
export type { RenderNodeBase } from "./node-base.ts";
export type {
  ExtrusionFace,
  GroupRenderNode,
  PictureRenderNode,
  PlaceholderChipNode,
  RenderArrowEnd,
  RenderCellBorders,
  RenderClip,
  RenderEffects,
  RenderExtrusion,
  RenderLine,
  RenderNode,
  RenderSlide,
  RenderTableCell,
  ShapeGeometry,
  ShapeRenderNode,
  TableRenderNode,
} from "./nodes.ts";
export { resolveGlow, resolveReflection, resolveShadow } from "./resolve-effects.ts";
export { imageEffects, resolveFill, resolveGradient } from "./resolve-fill.ts";
export { dashPreset, resolveStroke } from "./resolve-stroke.ts";
export type {
  MediaResolver,
  RenderFill,
  RenderGlow,
  RenderGradient,
  RenderGradientFill,
  RenderImageEffects,
  RenderImageFill,
  RenderPatternFill,
  RenderPile,
  RenderReflection,
  RenderShadow,
  RenderStroke,
  RenderTile,
} from "./styles.ts";
export type { GlyphEffects, GlyphRun, InkBox, TextLayout, TextLine, TurnedArea } from "./text-layout.ts";
export { RAISED_TEXT_SCALE, SMALL_CAPITAL_SCALE, statedSizePx, TURN_PIVOT_EM } from "./text-layout.ts";
export {
  emuToPx,
  makeViewport,
  type ParentPlacement,
  type PxRect,
  placeTransform,
  ptToPx,
  type RenderBox,
  rectToPx,
  rotToDeg,
  type Viewport,
} from "./viewport.ts";

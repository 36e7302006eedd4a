/**
 * Builds a render tree from a parsed slide. The result only depends on the model, the width, the text metrics and the
 * media.
 */
export { axisScale, chartLabelColor, fractionOf, pointColor, rangeWithZero } from "./charts/index.ts";
export {
  buildRenderSlide,
  type RenderSlideOptions,
  showsSlideNumber,
  withDateOf,
  withSlideNum,
} from "./slide/index.ts";
export {
  anchorShift,
  applyCap,
  DEFAULT_SIZE_PT,
  editableText,
  graphemes,
  HeuristicMetrics,
  hasPlainGlyphs,
  type InkBounds,
  isBlank,
  isFiniteInk,
  MIN_AUTOFIT_FONT_SCALE,
  paragraphLabels,
  type StyleMetrics,
  type TextMetrics,
  type TextRunStyle,
} from "./text/index.ts";
export type * from "./tree/index.ts";
export { emuToPx, makeViewport, ptToPx, statedSizePx, TURN_PIVOT_EM } from "./tree/index.ts";

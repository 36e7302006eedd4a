/** The part of this folder that pages may load. It imports nothing of Node. */
export { cutAtSharedMarks, graphemes, isBlank, isWideChar, segmenterBy } from "./characters.ts";
export { anchorShift } from "./frame/anchor.ts";
export { hasPlainGlyphs, isFiniteInk } from "./frame/ink-bounds.ts";
export { loneLineEnd } from "./frame/shrink.ts";
export { HeuristicMetrics } from "./heuristic-metrics.ts";
export { formatAutoNum } from "./paragraph/auto-number.ts";
export { paragraphNumbers } from "./paragraph/bullets.ts";
export { hangingMarks, unbreakablePieces } from "./paragraph/kinsoku.ts";
export { baselineOff, leftMarginEmu, lineH, PPT_SINGLE, paragraphSpacing } from "./paragraph/line-box.ts";
export { tabRuler, tabWidth } from "./paragraph/tabs.ts";
export { MIN_AUTOFIT_FONT_SCALE } from "./run-style.ts";

/** Text laid out in its frame as lines of glyph runs, and the metrics by which it is measured. */
export { applyCap, graphemes, isBlank } from "./characters.ts";
export { editableText } from "./editable-text.ts";
export { anchorShift } from "./frame/anchor.ts";
export type { TextLayoutInput } from "./frame/content-area.ts";
export { hasPlainGlyphs, isFiniteInk } from "./frame/ink-bounds.ts";
export { HeuristicMetrics } from "./heuristic-metrics.ts";
export { dependsOnHeight, layoutText } from "./layout-text.ts";
export type { InkBounds, StyleMetrics, TextMetrics, TextRunStyle } from "./metrics.ts";
export { paragraphLabels } from "./paragraph/bullets.ts";
export { unbreakablePieces } from "./paragraph/kinsoku.ts";
export { DEFAULT_SIZE_PT, MIN_AUTOFIT_FONT_SCALE } from "./run-style.ts";

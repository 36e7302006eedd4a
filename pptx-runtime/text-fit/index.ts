/** Measures rendered text against its frame. The workspace's font advice and the agents' layout audit both use it. */
export {
  type FontSizeRequest,
  type FontSizeSuggestion,
  suggestFontSize,
} from "./font-size-suggestion.ts";
export type { TextMeasurement } from "./measure-text.ts";
export { positionedTextBounds, type VisualBounds, visualBounds } from "./text-bounds.ts";

/** Choosing a region of a slide that the page draws itself. */
export { placeRegionCard, type Region, type RegionCardPlacement } from "./card-placement.ts";
export { RegionFrame, RegionSelectHint } from "./region-marks.tsx";

/** The part of this folder that pages may load. It imports nothing of Node. */
export { HAIRLINE_EMU } from "./tables/style-spec.ts";
export { isCjkFontFamily } from "./text/font-families.ts";
export { type DressedRun, stressedIn } from "./text/stretches.ts";

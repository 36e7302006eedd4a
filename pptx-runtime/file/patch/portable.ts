/** What pages may load of this folder: it pulls in nothing of Node. */
export { HAIRLINE_EMU } from "./tables/style-spec.ts";
export { isCjkFontFamily } from "./text/font-families.ts";

/**
 * Corrects ops from models, and converts their lengths from pixels. Both the agents' server and the editor's page use
 * this.
 */
export { fontsNamedIn, missingFontsNotice, newFonts, otherFonts } from "./named-fonts.ts";
export { normalizeOpFields } from "./op-fields.ts";
export type { Canvas } from "./op-lengths.ts";
export { ignoredOpFields, LITERAL_NEWLINE_NOTICE, withRealLineBreaks } from "./op-paragraphs.ts";
export { normalizeOpUnits, type Unit, withPixelSizes } from "./op-units.ts";

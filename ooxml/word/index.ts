/** Word documents as texts, and what in them other office files have too. */
export { DITTO, inOneLine } from "./blocks.ts";
export { apartFrom, equationText, fractionText, inRow } from "./equations.ts";
export { struckText } from "./pieces.ts";
export { loweredText, raisedText } from "./raised.ts";
export { wordText } from "./word-text.ts";

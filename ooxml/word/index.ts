/** Converts Word documents to text. Some of the functions are also used for other office files. */
export { DITTO, inOneLine } from "./blocks.ts";
export { equationText, fractionText, inRow, separatedFraction } from "./equations.ts";
export { struckText } from "./pieces.ts";
export { loweredText, raisedText } from "./raised.ts";
export { wordText } from "./word-text.ts";

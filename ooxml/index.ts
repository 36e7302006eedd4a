/** XML, the ZIP container, relationships and content types, as all office files have them; and the text of some. */
export { MAX_EXTRACTED_CHARS, parseOpenXmlAttachment } from "./open-xml-text.ts";
export * from "./package/index.ts";
export {
  DITTO,
  equationText,
  fractionText,
  inOneLine,
  inRow,
  loweredText,
  raisedText,
  separatedFraction,
  struckText,
} from "./word/index.ts";
export * from "./xml/index.ts";
export * from "./zip/index.ts";

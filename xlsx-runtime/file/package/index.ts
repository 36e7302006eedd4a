/** The opened file: its entries, and its sheets as bytes with an index of their rows. */
export { decimalAt, TagCursor } from "./byte-scan.ts";
export { WorkbookError } from "./errors.ts";
export { type PartLink, parseRoot, type WorkbookArchive, WorkbookParts } from "./parts.ts";
export type { SharedStrings } from "./shared-strings.ts";
export { frameOf, indexSheet, type RowSpan, rowPosition, type SheetXml } from "./sheet-xml.ts";
export { openPackage, type PackageSheet, type WorkbookPackage } from "./workbook-package.ts";
export type { XmlBytes } from "./xml-bytes.ts";

import { TagCursor } from "./byte-scan.ts";
import { WorkbookError } from "./errors.ts";
import type { XmlBytes } from "./xml-bytes.ts";

/** The table of texts, as bytes with the place of each `si` element. */
export interface SharedStrings {
  readonly bytes: XmlBytes;
  readonly starts: readonly number[];
  readonly ends: readonly number[];
}

export function indexSharedStrings(bytes: XmlBytes): SharedStrings {
  const tag = new TagCursor(bytes, 0, bytes.length);
  const starts: number[] = [];
  const ends: number[] = [];
  while (tag.next()) {
    if (tag.closing || !tag.is("si")) continue;
    starts.push(tag.start);
    if (!tag.skipElement("si")) throw new WorkbookError("XLSX_DAMAGED", "The workbook's table of texts breaks off.");
    ends.push(tag.end);
  }
  return { bytes, starts, ends };
}

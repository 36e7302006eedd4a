/** Pictures as values of cells. Cells refer to them through three other parts of the file. */
import { type CellPosition, parseCell, SHEET_LIMITS } from "../../../../shared/workbook/index.ts";
import type { ReadableSheet, WorkbookParts } from "../../../../xlsx-runtime/file/portable.ts";

/** The maximum length of a start tag. */
const TAG = 200;
const CELL = /<(?:\w+:)?c\s[^<>]*$/;

interface PictureInCell extends CellPosition {
  readonly path: string;
}

/** The paths of pictures by the numbers in the `vm` attributes of cells. */
export function pictureValues(parts: WorkbookParts, workbookPath: string): ReadonlyMap<number, string> {
  const rootOf = (kind: string) => parts.root(parts.linked(workbookPath, kind)[0]);
  const relations = parts.linked(workbookPath, "richValueRel")[0];
  const found = new Map<number, string>();
  if (!relations) return found;
  const links = parts.root(relations)?.all("rel") ?? [];
  const values = rootOf("rdRichValue")?.all("rv") ?? [];
  const keys = (rootOf("rdRichValueStructure")?.all("s") ?? []).map((structure) =>
    structure.all("k").findIndex((key) => key.attr("n") === "_rvRel:LocalImageIdentifier"),
  );
  const metadata = rootOf("sheetMetadata");
  const blocks =
    metadata
      ?.all("futureMetadata")
      .find((list) => list.attr("name") === "XLRICHVALUE")
      ?.all("bk") ?? [];
  for (const [at, block] of (metadata?.child("valueMetadata")?.all("bk") ?? []).entries()) {
    const entry = blocks[block.child("rc")?.int("v") ?? -1];
    const value = values[entry?.at("extLst", "ext", "rvb")?.int("i") ?? -1];
    const field = value?.all("v")[keys[value.int("s") ?? -1] ?? -1]?.text;
    const link = parts.linkOf(relations, links[Number(field ?? -1)]);
    if (link && !link.external) found.set(at + 1, link.target);
  }
  return found;
}

export function picturesInCells({ xml }: ReadableSheet, values: ReadonlyMap<number, string>): PictureInCell[] {
  const pictures: PictureInCell[] = [];
  const { bytes, dataStart, dataEnd } = xml;
  if (values.size === 0) return pictures;
  let at = bytes.indexOf(' vm="', dataStart);
  while (at >= 0 && at < dataEnd && pictures.length < SHEET_LIMITS.cellImages) {
    const before = CELL.exec(bytes.toString("latin1", Math.max(dataStart, at - TAG), at))?.[0];
    const [after = ""] = bytes.toString("latin1", at, at + TAG).split(">");
    const address = /\sr="([A-Z]+\d+)"/.exec(`${before} ${after}`)?.[1];
    const path = values.get(Number(/vm="(\d+)"/.exec(after)?.[1]));
    const place = before && parseCell(address);
    if (place && path) pictures.push({ ...place, path });
    at = bytes.indexOf(' vm="', at + 1);
  }
  return pictures;
}

/** What stands in single cells of a sheet: notes, sparklines, and pictures that are a cell's content. */
import type { SheetComment, WorksheetMetadata } from "../../../../shared/workbook/index.ts";
import type { ReadableSheet } from "../../../../xlsx-runtime/file/portable.ts";
import type { Drawer } from "../drawings/index.ts";
import type { AreaReader } from "./areas.ts";
import type { PlacedMarks } from "./marks.ts";
import { picturesInCells } from "./pictures-in-cells.ts";

const PICTURE_SIZE = { width: 400, height: 400 };

function noteOf({ row, column, author, text }: SheetComment): PlacedMarks {
  return { row, column, note: author && !text.startsWith(author) ? `${author}：${text}` : text };
}

interface MarkSources {
  readonly areaOf: AreaReader;
  /** From the ids of pictures to their parts. */
  readonly media: ReadonlyMap<string, string>;
  /** Those that are values. */
  readonly pictureValues: ReadonlyMap<number, string>;
  /** Only a workbook with pictures needs what draws them. */
  readonly drawer: () => Promise<Drawer>;
}

async function pictureMarks(metadata: WorksheetMetadata, sheet: ReadableSheet, sources: MarkSources) {
  const named = (metadata.cellImages ?? []).map(({ id, ...cell }) => ({ ...cell, path: sources.media.get(id) }));
  const marks: PlacedMarks[] = [];
  for (const { row, column, path } of [...named, ...picturesInCells(sheet, sources.pictureValues)]) {
    const { pictures } = await sources.drawer();
    const address = await pictures.addressOf(path, PICTURE_SIZE);
    if (!address) continue;
    const picture = { image: `url("${address}")`, size: "contain", position: "center" };
    marks.push({ row, column, pictures: [picture], hidesText: true });
  }
  return marks;
}

export async function placedMarks(
  metadata: WorksheetMetadata,
  sheet: ReadableSheet,
  sources: MarkSources,
): Promise<PlacedMarks[]> {
  const sparklines =
    metadata.sparklines.length > 0 ? (await import("./sparklines.tsx")).sparklineMarks(metadata, sources.areaOf) : [];
  return [...metadata.comments.map(noteOf), ...sparklines, ...(await pictureMarks(metadata, sheet, sources))];
}

import type { FWorksheet } from "@univerjs/sheets/facade";
import { EMU_PER_PX } from "../../../shared/index.ts";
import type { DrawingAnchor, LocalImageResult, VisualObject } from "../../../shared/workbook/index.ts";
import { uprightPhoto } from "../../metafiles/index.ts";
import { cellAt, type Executors, sheetOf } from "../plans/index.ts";
import { addedId } from "./added-ids.ts";
import { changeVisual } from "./change-visual.ts";

interface Size {
  readonly width: number;
  readonly height: number;
}

/** The size for pictures that the page can't decode. */
const UNKNOWN_SIZE: Size = { width: 480, height: 320 };
/** The largest initial size of a picture, so that the cells around it stay visible. */
const MAX_SIZE: Size = { width: 640, height: 480 };

function blobOf({ mediaType, base64 }: LocalImageResult): Blob {
  const bytes = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0));
  return new Blob([bytes], { type: mediaType });
}

/** The picture as a data URL. Undefined if the file can't be read. */
export async function pictureDataUrl(picture: Blob): Promise<string | undefined> {
  const upright = await uprightPhoto(picture);
  return new Promise((resolve) => {
    const reader = new FileReader();
    reader.onload = () => resolve(typeof reader.result === "string" ? reader.result : undefined);
    reader.onerror = () => resolve(undefined);
    reader.onabort = () => resolve(undefined);
    reader.readAsDataURL(upright);
  });
}

async function naturalSize(picture: Blob): Promise<Size> {
  try {
    const { width, height } = await createImageBitmap(picture);
    return { width, height };
  } catch {
    return UNKNOWN_SIZE;
  }
}

export function fittedPicture({ width, height }: Size): Size {
  const scale = Math.min(1, MAX_SIZE.width / width, MAX_SIZE.height / height);
  return { width: width * scale, height: height * scale };
}

/** The row or column in which a length that starts at `first` ends, and the offset within it. */
function lineAfter(first: number, length: number, count: number, sizeOf: (line: number) => number): [number, number] {
  let [line, rest] = [first, length];
  while (line < count - 1 && rest >= sizeOf(line)) rest -= sizeOf(line++);
  return [line, Math.round(rest * EMU_PER_PX)];
}

export function anchorFor(sheet: FWorksheet, row: number, column: number, { width, height }: Size): DrawingAnchor {
  const model = sheet.getSheet();
  const [toRow, toRowOffset] = lineAfter(row, height, sheet.getMaxRows(), (line) =>
    model.getRowVisible(line) ? sheet.getRowHeight(line) : 0,
  );
  const [toColumn, toColumnOffset] = lineAfter(column, width, sheet.getMaxColumns(), (line) =>
    model.getColVisible(line) ? sheet.getColumnWidth(line) : 0,
  );
  return {
    fromRow: row,
    fromColumn: column,
    fromRowOffset: 0,
    fromColumnOffset: 0,
    toRow,
    toColumn,
    toRowOffset,
    toColumnOffset,
  };
}

/**
 * The cells that an object covers at present. One with a size of its own covers others once lines are hidden or resized.
 */
export function placeOf(
  sheet: FWorksheet,
  { anchor, ownSize }: Pick<VisualObject, "anchor" | "ownSize">,
): DrawingAnchor {
  if (!ownSize) return anchor;
  const { fromRow, fromColumn, fromRowOffset, fromColumnOffset } = anchor;
  const { toRow, toColumn } = anchorFor(sheet, fromRow, fromColumn, {
    width: (fromColumnOffset + ownSize.width) / EMU_PER_PX,
    height: (fromRowOffset + ownSize.height) / EMU_PER_PX,
  });
  return { ...anchor, toRow, toColumn };
}

export const PICTURE_EXECUTORS = {
  async add_image(target, { sheetId, path, anchorCell }) {
    const sheet = sheetOf(target, sheetId);
    const picture = await (/^https?:/i.test(path)
      ? window.workbookHost.fetchImage(path)
      : window.workbookHost.readLocalImage({ path }));
    const blob = blobOf(picture);
    const size = fittedPicture(await naturalSize(blob));
    const mediaDataUrl = await pictureDataUrl(blob);
    target.assertCurrent();
    const { row, column } = cellAt(anchorCell);
    const { visualAdds } = target.state.editJournal;
    const id = addedId("added-shape-", visualAdds.length);
    const name = path.replace(/[?#].*$/, "").replace(/^.*[/\\]/, "");
    const visual: VisualObject = {
      id,
      sheetId,
      kind: "image",
      anchor: anchorFor(sheet, row, column, size),
      mediaType: picture.mediaType,
      ...(mediaDataUrl && { mediaDataUrl }),
      ...(name && { name }),
    };
    changeVisual(target, visual, () => visualAdds.push(visual));
    target.created.push({ op: "add_image", id });
  },
} satisfies Partial<Executors>;

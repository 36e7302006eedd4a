import type { HeaderPicture } from "../../../../shared/workbook/index.ts";
import { readPicture } from "../../drawings/index.ts";

export interface PrintedHeaderPicture extends HeaderPicture {
  readonly url: string;
}

/** Reads the pictures of headers and footers, except those in formats that can't be shown. */
export async function readHeaderPictures(
  sessionId: string,
  pictures: readonly HeaderPicture[],
): Promise<PrintedHeaderPicture[]> {
  const read = pictures.map(async (picture) => {
    const url = await readPicture(sessionId, picture.id).catch(() => undefined);
    return url === undefined ? [] : [{ ...picture, url }];
  });
  return (await Promise.all(read)).flat();
}

/**
 * The picture as a value for CSS's "content". That property has no size, so the picture is wrapped in an SVG image that
 * has one.
 */
export function pictureContent({ url, width, height, opacity = 1 }: PrintedHeaderPicture, scale: number): string {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width * scale}pt" height="${height * scale}pt"><image href="${url}" width="100%" height="100%" preserveAspectRatio="none" opacity="${opacity}"/></svg>`;
  return `url("data:image/svg+xml,${encodeURIComponent(svg)}")`;
}

/** Finds backgrounds that are pictures of a single colour, as some programs write them for plain pages. */
import { decode } from "fast-png";
import { readImageHeader } from "../../../../machine/index.ts";
import { rgbToHex } from "../../../../ooxml/drawing/portable.ts";
import { xmlTag } from "../../../../ooxml/index.ts";
import { orElse } from "../../../../shared/index.ts";
import type { OpenedPptx } from "../../model/index.ts";
import { LAYOUT_PART_RE, MASTER_PART_RE } from "../../package/index.ts";
import { relatedParts } from "../part-relations.ts";
import { rewriteParts } from "./theme-parts.ts";

const PICTURE_BACKGROUND =
  /(<p:bgPr(?:\s[^>]*)?>\s*)<a:blipFill[ >](?:(?!<\/a:blipFill>).)*?r:embed="([^"]+)".*?<\/a:blipFill>/s;
/** Pictures of a single colour are small files, whose size in memory may be large. */
const MOST = { bytes: 100_000, pixels: 8_000_000 };
const OPAQUE = 255;

/**
 * Replaces these pictures by their colour, which can then change with the theme. Returns whether there were any. The
 * deck must be read again then.
 */
export function replacePlainPictures({ archive, deck }: OpenedPptx): boolean {
  const templates = [LAYOUT_PART_RE, MASTER_PART_RE].flatMap((parts) => archive.pathsMatching(parts));
  const paths = [...deck.slides.map(({ path }) => path), ...templates];
  const replaced = paths.map((path) =>
    rewriteParts(archive, [path], (xml) =>
      xml.replace(PICTURE_BACKGROUND, (background, start: string, relId: string) => {
        const picture = relatedParts(archive, path, "image").find(({ id }) => id === relId);
        const color = picture && onlyColorOf(archive.readBytes(picture.path));
        return color ? start + xmlTag("a:solidFill", {}, xmlTag("a:srgbClr", { val: color.slice(1) })) : background;
      }),
    ),
  );
  return replaced.some((count) => count > 0);
}

function onlyColorOf(bytes: Uint8Array | undefined): string | undefined {
  const header = bytes && bytes.length <= MOST.bytes ? readImageHeader(bytes) : undefined;
  if (!bytes || header?.type !== "png" || header.width * header.height > MOST.pixels) return undefined;
  const picture = orElse(() => decode(bytes), undefined);
  if (picture?.depth !== 8) return undefined;
  const { data, channels, palette } = picture;
  const pixel = [...data.subarray(0, channels)];
  if (!data.every((value, at) => value === pixel[at % channels])) return undefined;
  const samples = palette ? [...(palette[pixel[0] ?? 0] ?? [])] : pixel;
  const [red = 0, green = red, blue = red] = samples.length > 2 ? samples : samples.slice(0, 1);
  const isOpaque = samples.length % 2 === 1 || samples.at(-1) === OPAQUE;
  return isOpaque ? rgbToHex(red, green, blue) : undefined;
}

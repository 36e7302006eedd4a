import { bufferView } from "../../../ooxml/index.ts";
import { getOrCreate } from "../../../shared/index.ts";
import type { OpenedPptx } from "../../file/index.ts";
import type { MediaResolver } from "../../render/index.ts";
import { neutralizeJpegOrientation } from "./jpeg-orientation.ts";
import { displayMime } from "./media-mime.ts";
import { retintThemedSvg, THEME_CLASS_PREFIX } from "./themed-svg.ts";
import { tiffToPng } from "./tiff-decode.ts";

const SVG_MIME = "image/svg+xml";

/**
 * Part bytes never change in place, so an image is encoded once for as long as a document holds it, and every
 * render of every slide that shows it shares one string.
 */
const preparedImages = new WeakMap<Uint8Array, Map<string, string | undefined>>();

/** The resolver for one render of one slide. */
export function createMediaResolver(opened: OpenedPptx, slidePath?: string): MediaResolver {
  const answers = new Map<string, string | undefined>();
  return (path) => {
    if (!answers.has(path)) answers.set(path, mediaUrl(opened, path, slidePath));
    return answers.get(path);
  };
}

function mediaUrl(opened: OpenedPptx, path: string, slidePath: string | undefined): string | undefined {
  const bytes = opened.archive.readBytes(path);
  if (!bytes) return undefined;
  const mime = displayMime(path, bytes);
  if (mime === SVG_MIME && bufferView(bytes).includes(THEME_CLASS_PREFIX)) {
    return dataUrl(mime, Buffer.from(retintThemedSvg(bufferView(bytes).toString(), opened, slidePath)));
  }
  const byMime = getOrCreate(preparedImages, bytes, () => new Map());
  if (!byMime.has(mime)) byMime.set(mime, prepareImage(mime, bytes));
  return byMime.get(mime);
}

/** Metafiles go as they are; the editing page rasterises them. */
function prepareImage(mime: string, bytes: Uint8Array): string | undefined {
  if (mime === "image/jpeg") return dataUrl(mime, neutralizeJpegOrientation(bytes));
  if (mime !== "image/tiff") return dataUrl(mime, bytes);
  const converted = tiffToPng(bytes);
  return converted && dataUrl("image/png", converted.png);
}

function dataUrl(mime: string, bytes: Uint8Array): string {
  return `data:${mime};base64,${bufferView(bytes).toString("base64")}`;
}

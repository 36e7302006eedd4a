import { bufferView } from "../../../ooxml/index.ts";
import { getOrCreate, withoutOrientation } from "../../../shared/index.ts";
import { IMAGE_MIME, type OpenedPptx } from "../../file/index.ts";
import type { MediaResolver } from "../../render/index.ts";
import { retintThemedSvg, THEME_CLASS_PREFIX } from "./themed-svg.ts";
import { tiffToPng } from "./tiff-decode.ts";

/** The first bytes of image formats, as characters by their positions. */
const SIGNATURES: readonly (readonly [mime: string, marks: Readonly<Record<number, string>>])[] = [
  ["image/png", { 0: "\x89PNG" }],
  ["image/jpeg", { 0: "\xff\xd8\xff" }],
  ["image/gif", { 0: "GIF8" }],
  ["image/bmp", { 0: "BM" }],
  ["image/webp", { 0: "RIFF", 8: "WEBP" }],
  ["image/tiff", { 0: "II*\0" }],
  ["image/tiff", { 0: "MM\0*" }],
  ["image/x-emf", { 0: "\x01\0\0\0", 40: " EMF" }],
  ["image/x-wmf", { 0: "\xd7\xcd\xc6\x9a" }],
];
const SIGNATURE_BYTES = 44;

const EXT_MIME = new Map([...IMAGE_MIME, ["svg", "image/svg+xml"], ["emf", "image/x-emf"], ["wmf", "image/x-wmf"]]);

const SVG_MIME = "image/svg+xml";

/**
 * The encoded images. The bytes of a part never change, so an image is encoded only once, and all slides that show it
 * share the same string.
 */
const preparedImages = new WeakMap<Uint8Array, Map<string, string | undefined>>();

/** Creates a resolver for rendering a slide once. */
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

/**
 * Prepares an image for a page. Metafiles aren't changed, since the editing page converts them. Photos lose their
 * orientation, since slides show them as stored, but a page would rotate them.
 */
function prepareImage(mime: string, bytes: Uint8Array): string | undefined {
  if (mime === "image/jpeg") return dataUrl(mime, withoutOrientation(bytes));
  if (mime !== "image/tiff") return dataUrl(mime, bytes);
  const converted = tiffToPng(bytes);
  return converted && dataUrl("image/png", converted.png);
}

function dataUrl(mime: string, bytes: Uint8Array): string {
  return `data:${mime};base64,${bufferView(bytes).toString("base64")}`;
}

function sniffImageMime(bytes: Uint8Array): string | undefined {
  const head = bufferView(bytes).toString("latin1", 0, SIGNATURE_BYTES);
  return SIGNATURES.find(([, marks]) =>
    Object.entries(marks).every(([at, mark]) => head.startsWith(mark, Number(at))),
  )?.[0];
}

/** The media type of a part. Its bytes have priority over its name. */
function displayMime(path: string, bytes: Uint8Array): string {
  const extension = /\.([^.]*)$/.exec(path)?.[1]?.toLowerCase() ?? "";
  return sniffImageMime(bytes) ?? EXT_MIME.get(extension) ?? "image/png";
}

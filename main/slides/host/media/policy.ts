/** Whether a file from outside is what its name says, and within bounds. Only the worker runs this. */
import { imageType, readImageHeader, unplayableAudioCodec } from "../../../../pptx-runtime/host-services/index.ts";
import { checkModel3d } from "./gltf.ts";
import { isWithinImageBounds, type MediaUtilityInspection, type PixelSize } from "./inspection.ts";

const IMAGE_TYPE_OF = new Map([
  ["jpg", "jpeg"],
  ["tif", "tiff"],
]);

const ISO_EXTENSIONS = ["mp4", "m4v", "mov", "m4a"];

/** Over the first bytes in hexadecimal. The first that fits holds: an AAC header is also a valid MP3 one. */
const MEDIA_SIGNATURES: readonly (readonly [type: string, signature: RegExp])[] = [
  ["iso", /^.{8}66747970/],
  ["webm", /^1a45dfa3/],
  ["avi", /^52494646.{8}41564920/],
  ["wav", /^52494646.{8}57415645/],
  ["aac", /^fff[19]/],
  ["mp3", /^(494433|ff[ef])/],
  ["ogg", /^4f676753/],
];

export function inspectMediaUtilityBytes(kind: string, extension: string, bytes: Buffer): MediaUtilityInspection {
  const byteLength = bytes.length;
  if (byteLength === 0) throw new Error("MEDIA_UTILITY_RESOURCE_INVALID");
  if (kind === "image") return { byteLength, natural: inspectImage(extension, bytes) };
  if (kind === "media") return { byteLength, unplayableAudioCodec: inspectMedia(extension, bytes) };
  if (kind !== "model3d") throw new Error("MEDIA_UTILITY_KIND_UNSUPPORTED");
  checkModel3d(extension, bytes);
  return { byteLength };
}

function inspectImage(extension: string, bytes: Buffer): PixelSize {
  if (imageType(bytes) !== (IMAGE_TYPE_OF.get(extension) ?? extension)) throw new Error("MEDIA_UTILITY_TYPE_MISMATCH");
  const header = readImageHeader(bytes);
  if (!header) throw new Error("MEDIA_UTILITY_DECODE_FAILED");
  if (!isWithinImageBounds(header)) throw new Error("MEDIA_UTILITY_RESOURCE_LIMIT");
  return { width: header.width, height: header.height };
}

function inspectMedia(extension: string, bytes: Buffer): string | undefined {
  const start = bytes.toString("hex", 0, 12);
  const [type] = MEDIA_SIGNATURES.find(([, signature]) => signature.test(start)) ?? [];
  const fits = type === "iso" ? ISO_EXTENSIONS.includes(extension) : type === extension;
  if (!fits) throw new Error("MEDIA_UTILITY_TYPE_MISMATCH");
  return type === "iso" ? unplayableAudioCodec(bytes) : undefined;
}

/**
 * Checks whether a file from outside has the type that its name says, and an acceptable size. Only the worker uses
 * this.
 */
import { imageType, readImageHeader, unplayableAudioCodec } from "../../../../machine/index.ts";
import { isPlainRecord, MIB, parsedJson } from "../../../../shared/index.ts";
import { isWithinImageBounds, type MediaUtilityInspection, type PixelSize } from "./inspection.ts";

const MAX_VALUES = 100_000;
const MAX_DEPTH = 64;
const MAX_URI_HEAD = 256;
const MAX_ENCODED_CHARACTERS = 86 * MIB;

const IMAGE_TYPE_OF = new Map([
  ["jpg", "jpeg"],
  ["tif", "tiff"],
]);

const ISO_EXTENSIONS = ["mp4", "m4v", "mov", "m4a"];

/**
 * The patterns for a file's first bytes, in hexadecimal. The first match decides, since an AAC header is also a valid
 * MP3 header.
 */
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

/** Checks a 3D model, which must be glTF 2.0 and contain all its data. */
function checkModel3d(extension: string, bytes: Buffer): void {
  if (extension === "gltf") checkDocument(parsedJson(bytes.toString()));
  else if (extension !== "glb" || !hasGlbHeader(bytes)) throw new Error("MEDIA_UTILITY_TYPE_MISMATCH");
}

function hasGlbHeader(bytes: Buffer): boolean {
  if (bytes.length < 12 || bytes.toString("latin1", 0, 4) !== "glTF") return false;
  return bytes.readUInt32LE(4) === 2 && bytes.readUInt32LE(8) === bytes.length;
}

function checkDocument(document: unknown): void {
  if (!isPlainRecord(document)) throw new Error("MEDIA_UTILITY_DECODE_FAILED");
  if (!isPlainRecord(document.asset) || document.asset.version !== "2.0") {
    throw new Error("MEDIA_UTILITY_TYPE_MISMATCH");
  }
  let values = 0;
  let encoded = 0;
  const visit = (value: unknown, depth: number): void => {
    if (++values > MAX_VALUES || depth > MAX_DEPTH) throw new Error("MEDIA_UTILITY_RESOURCE_LIMIT");
    if (Array.isArray(value)) for (const item of value) visit(item, depth + 1);
    if (!isPlainRecord(value)) return;
    for (const [key, member] of Object.entries(value)) {
      if (key === "uri" && typeof member === "string") encoded += encodedLength(member);
      else visit(member, depth + 1);
      if (encoded > MAX_ENCODED_CHARACTERS) throw new Error("MEDIA_UTILITY_RESOURCE_LIMIT");
    }
  };
  visit(document, 0);
}

function encodedLength(uri: string): number {
  if (!uri.startsWith("data:")) throw new Error("MEDIA_UTILITY_EXTERNAL_URI");
  const comma = uri.indexOf(",");
  if (comma < 0 || comma > MAX_URI_HEAD) throw new Error("MEDIA_UTILITY_TYPE_MISMATCH");
  return uri.length - comma - 1;
}

/** A 3D model must be glTF 2.0 and hold all its data itself. */
import { attempt } from "../../../../pptx-runtime/host-services/index.ts";
import { isPlainRecord, MIB } from "../../../../shared/index.ts";

const MAX_VALUES = 100_000;
const MAX_DEPTH = 64;
const MAX_URI_HEAD = 256;
const MAX_ENCODED_CHARACTERS = 86 * MIB;

export function checkModel3d(extension: string, bytes: Buffer): void {
  if (extension === "gltf") checkDocument(attempt(() => JSON.parse(bytes.toString())));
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

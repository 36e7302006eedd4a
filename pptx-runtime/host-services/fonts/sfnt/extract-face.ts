import { bufferView } from "../../../../ooxml/index.ts";
import { attempt } from "../../attempt.ts";
import { sanitizeCmapTable } from "./cmap.ts";
import { isCollection, readTableDirectory, tableBytes, writeSfnt } from "./table-directory.ts";

/**
 * One face of a font file as a font of its own with a sanitised character map, in memory of its own. Checksums are
 * carried over as they were. Throws on a malformed table directory.
 */
export function extractFace(bytes: Uint8Array, offset: number): Uint8Array {
  const file = bufferView(bytes);
  const faceOffset = isCollection(file) ? offset : 0;
  const records = readTableDirectory(file, faceOffset);
  const cmap = records.find(({ tag }) => tag === "cmap");
  const newCmap = cmap && attempt(() => sanitizeCmapTable(tableBytes(file, cmap)));
  if (!isCollection(file) && !newCmap) return new Uint8Array(file);
  const tables = records.map((record) => ({
    ...record,
    data: record === cmap && newCmap ? newCmap : tableBytes(file, record),
  }));
  const font = writeSfnt(file.readUInt32BE(faceOffset), tables);
  return new Uint8Array(font.buffer, font.byteOffset, font.length);
}

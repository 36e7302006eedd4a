/** Reads the fonts that are embedded in a deck, if they can be used without decompressing or decoding them. */

import { resolveTarget, type XmlElement } from "../../../ooxml/index.ts";
import type { EmbeddedFontFace } from "../model/index.ts";
import { type PackageArchive, PRESENTATION_PATH } from "../package/index.ts";

const SLOTS = [
  { slot: "regular", bold: false, italic: false },
  { slot: "bold", bold: true, italic: false },
  { slot: "italic", bold: false, italic: true },
  { slot: "boldItalic", bold: true, italic: true },
] as const;

/** TrueType, OpenType with CFF outlines, Apple TrueType and TrueType collections. */
const SFNT_SIGNATURES = new Set(["\0\x01\0\0", "OTTO", "true", "ttcf"]);

/** The offsets of the needed fields in an Embedded OpenType header; all are little-endian. */
const EOT_SIZE_OFFSET = 0;
const EOT_FONT_DATA_SIZE_OFFSET = 4;
const EOT_FLAGS_OFFSET = 12;
const EOT_MAGIC_OFFSET = 34;
const EOT_MAGIC = 0x504c;
const TTEMBED_TTCOMPRESSED = 0x4;
const TTEMBED_XORENCRYPTDATA = 0x10000000;

function isSfnt(bytes: Uint8Array): boolean {
  return SFNT_SIGNATURES.has(String.fromCharCode(...bytes.subarray(0, 4)));
}

/** The font file in a font part, which shares the part's memory. */
function stripEot(bytes: Uint8Array): Uint8Array | undefined {
  if (isSfnt(bytes)) return bytes;
  if (bytes.length < EOT_MAGIC_OFFSET + 2) return undefined;
  const header = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  if (header.getUint16(EOT_MAGIC_OFFSET, true) !== EOT_MAGIC) return undefined;
  if (header.getUint32(EOT_FLAGS_OFFSET, true) & (TTEMBED_TTCOMPRESSED | TTEMBED_XORENCRYPTDATA)) return undefined;

  const end = header.getUint32(EOT_SIZE_OFFSET, true);
  const size = header.getUint32(EOT_FONT_DATA_SIZE_OFFSET, true);
  if (end > bytes.length || size > end) return undefined;
  const font = bytes.subarray(end - size, end);
  return isSfnt(font) ? font : undefined;
}

/** Returns the usable fonts, and the families without any. */
export function extractEmbeddedFonts(archive: PackageArchive): { faces: EmbeddedFontFace[]; skipped: string[] } {
  const presentation = archive.readXml(PRESENTATION_PATH)?.children[0];
  const entries = childrenByLocalName(presentation, "embeddedFontLst").flatMap((list) =>
    childrenByLocalName(list, "embeddedFont"),
  );
  const faces: EmbeddedFontFace[] = [];
  const skipped = new Set<string>();
  for (const entry of entries) {
    const family = childAttr(entry, "font", "typeface");
    if (!family) continue;
    const usable = SLOTS.flatMap(({ slot, bold, italic }) => {
      const data = readFont(archive, childAttr(entry, slot, "r:id"));
      return data ? [{ family, bold, italic, data }] : [];
    });
    faces.push(...usable);
    if (usable.length === 0) skipped.add(family);
  }
  return { faces, skipped: [...skipped] };
}

function readFont(archive: PackageArchive, relId: string | undefined): Uint8Array | undefined {
  const rel = relId ? archive.readRels(PRESENTATION_PATH).get(relId) : undefined;
  const part = rel && archive.readBytes(resolveTarget(PRESENTATION_PATH, rel.target));
  return part && stripEot(part);
}

/** The children with a local name. The font list can have any namespace prefix. */
function childrenByLocalName(parent: XmlElement | undefined, localName: string): XmlElement[] {
  return parent?.children.filter((child) => child.name.endsWith(`:${localName}`)) ?? [];
}

function childAttr(entry: XmlElement, localName: string, attribute: string): string | undefined {
  return childrenByLocalName(entry, localName)
    .map((child) => child.attr(attribute))
    .find(Boolean);
}

import { bufferView } from "../../../../ooxml/index.ts";
import { orElse } from "../../../../shared/index.ts";
import { fontKey } from "../font-key.ts";
import { faceOffsets, type ReadRange, readTable } from "./table-directory.ts";

/** A face in a font file, as described by its name table. */
export interface FaceDirEntry {
  /** The offset of the face's table directory. */
  readonly offset: number;
  /** The face's family names in all languages. */
  readonly fams: readonly string[];
  readonly famKeys: readonly string[];
  /** The first family name with only ASCII characters, or else the first one. */
  readonly display: string;
  /** All family and subfamily names as a single key, in which words for styles are searched. */
  readonly styleText: string;
}

const FAMILY_NAME_IDS = [1, 16];
const SUBFAMILY_NAME_IDS = [2, 17];
const PLATFORM = { unicode: 0, macintosh: 1, windows: 3 };

export function readFaceDir(bytes: Uint8Array): FaceDirEntry[] {
  const file = bufferView(bytes);
  return readFaceDirFrom((offset, length) => file.subarray(offset, offset + length));
}

/** Lists the faces. Those whose names can't be read are included without names. */
export function readFaceDirFrom(read: ReadRange): FaceDirEntry[] {
  return faceOffsets(read).map((offset) => {
    const names = orElse(() => readNameStrings(readTable(read, offset, "name")), []);
    const withIds = (ids: number[]) => names.filter(({ id }) => ids.includes(id)).map(({ text }) => text);
    const fams = [...new Set(withIds(FAMILY_NAME_IDS))];
    return {
      offset,
      fams,
      famKeys: fams.map(fontKey),
      display: fams.find((name) => /^[\x20-\x7e]+$/.test(name)) ?? fams[0] ?? "",
      styleText: fontKey([...fams, ...withIds(SUBFAMILY_NAME_IDS)].join(" ")),
    };
  });
}

function readNameStrings(table: Buffer | undefined): { id: number; text: string }[] {
  if (!table) return [];
  const storage = table.readUInt16BE(4);
  const names = [];
  for (let i = 0, count = table.readUInt16BE(2); i < count; i++) {
    const record = 6 + 12 * i;
    const id = table.readUInt16BE(record + 6);
    if (!FAMILY_NAME_IDS.includes(id) && !SUBFAMILY_NAME_IDS.includes(id)) continue;
    const start = storage + table.readUInt16BE(record + 10);
    const end = start + table.readUInt16BE(record + 8);
    if (end > table.length) continue;
    const text = decodeName(table.subarray(start, end), table.readUInt16BE(record), table.readUInt16BE(record + 2));
    if (text) names.push({ id, text });
  }
  return names;
}

function decodeName(bytes: Buffer, platform: number, encoding: number): string | undefined {
  if (platform === PLATFORM.unicode || platform === PLATFORM.windows) {
    return Buffer.from(bytes).swap16().toString("utf16le");
  }
  return platform === PLATFORM.macintosh && encoding === 0 ? bytes.toString("latin1") : undefined;
}

/** The list of modules that a macro project keeps in its "dir" stream. */
interface VbaModuleRecord {
  readonly name: string;
  readonly type: "standard" | "document";
  /** The position of the source text in the module's stream. */
  readonly offset: number;
}

const RECORD = {
  codePage: 0x0003,
  version: 0x0009,
  name: 0x0019,
  standard: 0x0021,
  document: 0x0022,
  end: 0x002b,
  offset: 0x0031,
} as const;
/** The size that this record states leaves out a part of it. */
const VERSION_SIZE = 6;
const ENCODINGS = new Map([
  [932, "shift_jis"],
  [936, "gb18030"],
  [949, "euc-kr"],
  [950, "big5"],
  [65_001, "utf-8"],
]);

function decoderOf(codePage: number): TextDecoder {
  const isWindows = codePage >= 1250 && codePage <= 1258;
  return new TextDecoder(ENCODINGS.get(codePage) ?? (isWindows ? `windows-${codePage}` : "windows-1252"));
}

const wordAt = (data: Uint8Array, at = 0) => (data[at] ?? 0) | ((data[at + 1] ?? 0) << 8);

/** Up to a record that breaks off. */
function* recordsOf(stream: Uint8Array): Generator<readonly [id: number, data: Uint8Array]> {
  for (let at = 0; at + 6 <= stream.length; ) {
    const id = wordAt(stream, at);
    const size = id === RECORD.version ? VERSION_SIZE : wordAt(stream, at + 2) + wordAt(stream, at + 4) * 0x10000;
    const end = at + 6 + size;
    if (end > stream.length) return;
    yield [id, stream.subarray(at + 6, end)];
    at = end;
  }
}

/** The decoder for the names and source texts of a project. */
export function vbaDecoder(stream: Uint8Array): TextDecoder {
  for (const [id, data] of recordsOf(stream)) if (id === RECORD.codePage) return decoderOf(wordAt(data));
  return decoderOf(0);
}

export function readVbaModuleRecords(stream: Uint8Array): VbaModuleRecord[] {
  const modules: VbaModuleRecord[] = [];
  const decoder = vbaDecoder(stream);
  let current: VbaModuleRecord | undefined;
  for (const [id, data] of recordsOf(stream)) {
    if (id === RECORD.name) current = { name: decoder.decode(data), type: "standard", offset: 0 };
    if (!current) continue;
    if (id === RECORD.offset && data.length >= 4)
      current = { ...current, offset: wordAt(data) + wordAt(data, 2) * 0x10000 };
    else if (id === RECORD.standard) current = { ...current, type: "standard" };
    else if (id === RECORD.document) current = { ...current, type: "document" };
    else if (id === RECORD.end) {
      if (current.name) modules.push(current);
      current = undefined;
    }
  }
  return modules;
}

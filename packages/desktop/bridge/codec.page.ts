/** Converts values to JSON and bytes. This runs both in pages and in the main process. */

type Bytes = Uint8Array<ArrayBuffer>;

export interface Encoded {
  readonly json: string;
  /** The bytes, which share the memory of the value. */
  readonly buffers: readonly Bytes[];
}

/**
 * Encodes values that JSON doesn't support as `{ "\0": [tag, payload] }`. A record that has such a key itself is
 * tagged, too.
 */
export function createCodec() {
  const TAG = "\0";
  /**
   * The minimum size of data that are sent separately. Within the pipe, they would delay all other messages. The
   * browser also compiles these messages as scripts, which is slower for larger data.
   */
  const INLINE_BYTES = 2 ** 17;
  /**
   * The minimum length of texts that are sent as bytes, since converting them to and from JSON takes many times as
   * long.
   */
  const LONG_TEXT = 2 ** 16;
  /** Matches half of a surrogate pair, which can't be converted to bytes. */
  const LONE_SURROGATE = /\p{Surrogate}/u;
  const views: Record<string, new (buffer: ArrayBuffer) => ArrayBufferView> = {
    Uint8Array,
    Uint8ClampedArray,
    Int8Array,
    Uint16Array,
    Int16Array,
    Uint32Array,
    Int32Array,
    Float32Array,
    Float64Array,
    BigInt64Array,
    BigUint64Array,
    DataView,
  };

  const tagged = (tag: string, payload?: unknown) => ({ [TAG]: [tag, payload] });
  const classOf = (value: object) => Object.prototype.toString.call(value).slice(8, -1);

  /**
   * Replaces the values that JSON doesn't support. Only lists and records with such values are copied, since most
   * messages are long and have none.
   */
  function flatten(value: unknown, buffers: Bytes[]): unknown {
    if (typeof value === "string" && value.length > LONG_TEXT && !LONE_SURROGATE.test(value))
      return tagged("Text", buffers.push(new TextEncoder().encode(value)) - 1);
    if (typeof value === "string" || typeof value === "boolean" || value === null) return value;
    if (typeof value === "number") return Number.isFinite(value) ? value : tagged("Number", String(value));
    if (typeof value === "undefined") return tagged("Undefined");
    if (typeof value === "bigint") return tagged("BigInt", String(value));
    if (typeof value !== "object") throw new TypeError(`A ${typeof value} cannot be sent`);
    if (Object.getPrototypeOf(value) === Object.prototype) return flattenFields(value, buffers);
    const inner = (item: unknown) => flatten(item, buffers);
    if (Array.isArray(value)) {
      let copy: unknown[] | undefined;
      for (let at = 0; at < value.length; at++) {
        const flat = inner(value[at]);
        if (flat === value[at]) continue;
        copy ??= [...value];
        copy[at] = flat;
      }
      return copy ?? value;
    }
    if (ArrayBuffer.isView(value)) {
      const bytes = new Uint8Array(value.buffer as ArrayBuffer, value.byteOffset, value.byteLength);
      return tagged(classOf(value), buffers.push(bytes) - 1);
    }
    if (value instanceof ArrayBuffer) return tagged("ArrayBuffer", buffers.push(new Uint8Array(value)) - 1);
    if (value instanceof Date) return tagged("Date", inner(value.getTime()));
    if (value instanceof Map) return tagged("Map", inner([...value]));
    if (value instanceof Set) return tagged("Set", inner([...value]));
    if (value instanceof Error) {
      const code = "code" in value && typeof value.code === "string" ? { code: value.code } : {};
      return tagged("Error", { name: value.name, message: value.message, ...code });
    }
    if (classOf(value) !== "Object") throw new TypeError(`A ${classOf(value)} cannot be sent`);
    return flattenFields({ ...value }, buffers);
  }

  function flattenFields(value: object, buffers: Bytes[]): unknown {
    const fields = value as Record<string, unknown>;
    let copy: Record<string, unknown> | undefined;
    for (const key of Object.keys(fields)) {
      const flat = flatten(fields[key], buffers);
      if (flat === fields[key]) continue;
      copy ??= { ...fields };
      copy[key] = flat;
    }
    const flat = copy ?? fields;
    return TAG in value ? tagged("Object", Object.entries(flat)) : flat;
  }

  // Restores a value. The payload's type follows from its tag, which `flatten` has written.
  function revive(tag: string, payload: never, buffers: readonly Bytes[]): unknown {
    if (tag === "Undefined") return undefined;
    if (tag === "Number") return Number(payload);
    if (tag === "BigInt") return BigInt(payload);
    if (tag === "Date") return new Date(payload);
    if (tag === "Map") return new Map(payload);
    if (tag === "Set") return new Set(payload);
    if (tag === "Object") return Object.fromEntries(payload);
    if (tag === "Error") return Object.assign(new Error(), payload);
    const bytes = buffers[payload];
    if (tag === "Text" && bytes) return new TextDecoder("utf-8", { ignoreBOM: true }).decode(bytes);
    const View = Object.hasOwn(views, tag) ? views[tag] : undefined;
    if (!bytes || !(View || tag === "ArrayBuffer")) throw new TypeError(`Unknown kind of value: ${tag}`);
    const { buffer } = new Uint8Array(bytes);
    return View ? new View(buffer) : buffer;
  }

  function restore(value: unknown, buffers: readonly Bytes[]): unknown {
    if (typeof value !== "object" || value === null) return value;
    const record = value as Record<string, unknown>;
    for (const key of Object.keys(record)) record[key] = restore(record[key], buffers);
    if (!(TAG in record)) return record;
    const [tag, payload] = record[TAG] as [string, never];
    return revive(tag, payload, buffers);
  }

  function encode(value: unknown): Encoded {
    const buffers: Bytes[] = [];
    return { json: JSON.stringify(flatten(value, buffers)), buffers };
  }

  function decode({ json, buffers }: Encoded): unknown {
    const value = JSON.parse(json);
    return json.includes('"\\u0000":') ? restore(value, buffers) : value;
  }

  function fitsInline({ json, buffers }: Encoded): boolean {
    return buffers.reduce((sum, bytes) => sum + bytes.length, json.length) <= INLINE_BYTES;
  }

  /** Converts a small message to text: the JSON, followed by a line of base64 for each buffer. */
  function toText({ json, buffers }: Encoded, toBase64: (bytes: Bytes) => string): string {
    return [json, ...buffers.map((bytes) => toBase64(bytes))].join("\n");
  }

  function fromText(text: string, fromBase64: (text: string) => Bytes): Encoded {
    const [json = "", ...lines] = text.split("\n");
    return { json, buffers: lines.map((line) => fromBase64(line)) };
  }

  /** Converts a large message to the content of a file: the JSON and each buffer, with their lengths in front. */
  function toPieces({ json, buffers }: Encoded): Bytes[] {
    return [new TextEncoder().encode(json), ...buffers].flatMap((bytes) => {
      const length = new DataView(new ArrayBuffer(8));
      length.setFloat64(0, bytes.length);
      return [new Uint8Array(length.buffer), bytes];
    });
  }

  function fromBytes(whole: Bytes): Encoded {
    const lengths = new DataView(whole.buffer, whole.byteOffset, whole.byteLength);
    const pieces: Bytes[] = [];
    for (let at = 0; at < whole.length; ) {
      const piece = whole.subarray(at + 8, at + 8 + lengths.getFloat64(at));
      pieces.push(piece);
      at += 8 + piece.length;
    }
    const [json, ...buffers] = pieces;
    return { json: new TextDecoder().decode(json), buffers };
  }

  return { encode, decode, fitsInline, toText, fromText, toPieces, fromBytes };
}

/**
 * Reads little-endian bytes. Reading beyond their end throws a `RangeError`, and the current record is then ignored.
 */
export class Reader {
  readonly #view: DataView;
  offset = 0;

  constructor(readonly bytes: Uint8Array) {
    this.#view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  }

  get left(): number {
    return this.bytes.length - this.offset;
  }

  u8(): number {
    return this.#view.getUint8(this.#advance(1));
  }

  u16(): number {
    return this.#view.getUint16(this.#advance(2), true);
  }

  i16(): number {
    return this.#view.getInt16(this.#advance(2), true);
  }

  u32(): number {
    return this.#view.getUint32(this.#advance(4), true);
  }

  i32(): number {
    return this.#view.getInt32(this.#advance(4), true);
  }

  f32(): number {
    const value = this.#view.getFloat32(this.#advance(4), true);
    if (!Number.isFinite(value)) throw new RangeError("A field is no number");
    return value;
  }

  list(kind: "u8" | "u16" | "i16" | "u32" | "i32" | "f32", count: number): number[] {
    if (count < 0 || count > this.left) throw new RangeError("A list runs past its record");
    return Array.from({ length: count }, () => this[kind]());
  }

  skip(length: number): this {
    this.#advance(length);
    return this;
  }

  /** A new reader for the next bytes, which this one skips. */
  take(length: number): Reader {
    const start = this.#advance(length);
    return new Reader(this.bytes.subarray(start, start + length));
  }

  /** A new reader from an offset on. The position of this one doesn't change. */
  at(offset: number, length = this.bytes.length - offset): Reader {
    return new Reader(this.bytes).skip(offset).take(length);
  }

  /** Reads a text, which ends at the first NUL. */
  utf16(count: number): string {
    return UTF16.decode(this.take(2 * count).bytes).split("\0")[0] ?? "";
  }

  #advance(length: number): number {
    if (length < 0 || length > this.left) throw new RangeError("A field runs past its record");
    this.offset += length;
    return this.offset - length;
  }
}

const UTF16 = new TextDecoder("utf-16le");

/** Processes a type of record. Only records with a picture to be decoded return a promise. */
export type Step<Player> = (player: Player, data: Reader) => unknown;
export type Steps<Player> = Readonly<Record<number, Step<Player>>>;

/** Runs a step. If the record is malformed, the result is undefined, and playing continues with the next one. */
export function leniently<Value>(step: () => Value): Value | undefined {
  try {
    return step();
  } catch (error) {
    if (error instanceof RangeError) return undefined;
    throw error;
  }
}

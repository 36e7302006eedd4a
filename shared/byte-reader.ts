/** Reads little-endian numbers, one after the other. Reading beyond the end throws a `RangeError`. */
export class ByteReader {
  readonly #view: DataView;
  offset = 0;

  constructor(readonly bytes: Uint8Array) {
    this.#view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  }

  get left(): number {
    return this.bytes.length - this.offset;
  }

  skip(count: number): this {
    this.offset += count;
    return this;
  }

  u8(): number {
    return this.#view.getUint8(this.skip(1).offset - 1);
  }

  u16(): number {
    return this.#view.getUint16(this.skip(2).offset - 2, true);
  }

  i16(): number {
    return this.#view.getInt16(this.skip(2).offset - 2, true);
  }

  u32(): number {
    return this.#view.getUint32(this.skip(4).offset - 4, true);
  }

  i32(): number {
    return this.#view.getInt32(this.skip(4).offset - 4, true);
  }

  f32(): number {
    return this.#view.getFloat32(this.skip(4).offset - 4, true);
  }

  f64(): number {
    return this.#view.getFloat64(this.skip(8).offset - 8, true);
  }

  take(count: number): Uint8Array {
    if (count < 0 || count > this.left) throw new RangeError("The bytes end too soon");
    return this.bytes.subarray(this.offset, this.skip(count).offset);
  }
}

/** Reads a record. Undefined if it is incomplete, so that only this one is ignored. */
export function readIfComplete<Value>(read: () => Value): Value | undefined {
  try {
    return read();
  } catch (error) {
    if (error instanceof RangeError) return undefined;
    throw error;
  }
}

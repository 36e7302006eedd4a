/** Reads the directories of a TIFF structure, which TIFF files and the EXIF segments of JPEGs have. */

const ENTRY_BYTES = 12;
const SHORT_TYPE = 3;

interface TiffEntry {
  readonly tag: number;
  readonly count: number;
  /** The position of the value, if it is short enough to be stored in the entry itself. */
  readonly valueAt: number;
}

/** All methods throw a range error if they reach the end of the data. */
export class TiffStructure {
  readonly #view: DataView;
  readonly #littleEndian: boolean;

  /** `bytes` begin with the TIFF header. */
  constructor(bytes: Uint8Array) {
    const order = String.fromCharCode(...bytes.subarray(0, 2));
    if (order !== "II" && order !== "MM") throw new RangeError("Not a TIFF header");
    this.#view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
    this.#littleEndian = order === "II";
  }

  get firstDirectory(): number {
    return this.#long(4);
  }

  /** The position of the next directory, or 0 after the last one. */
  directoryAfter(directory: number): number {
    return this.#long(directory + 2 + ENTRY_BYTES * this.short(directory));
  }

  *entries(directory: number): Generator<TiffEntry> {
    for (let i = 0, count = this.short(directory); i < count; i++) {
      const at = directory + 2 + ENTRY_BYTES * i;
      if (at + ENTRY_BYTES > this.#view.byteLength) throw new RangeError("A TIFF directory runs past the data");
      yield { tag: this.short(at), count: this.#long(at + 4), valueAt: at + 8 };
    }
  }

  /** The value of an entry with a single number. */
  integer({ valueAt }: TiffEntry): number {
    const type = this.short(valueAt - 6);
    return type === SHORT_TYPE ? this.short(valueAt) : this.#long(valueAt);
  }

  short(at: number): number {
    return this.#view.getUint16(at, this.#littleEndian);
  }

  setShort(at: number, value: number): void {
    this.#view.setUint16(at, value, this.#littleEndian);
  }

  #long(at: number): number {
    return this.#view.getUint32(at, this.#littleEndian);
  }
}

import { ByteReader } from "../../shared/index.ts";

/** Reads the fields of a record. Reading or skipping beyond its end throws a `RangeError`. */
export class Reader extends ByteReader {
  override skip(length: number): this {
    if (length < 0 || length > this.left) throw new RangeError("A field runs past its record");
    return super.skip(length);
  }

  override f32(): number {
    const value = super.f32();
    if (!Number.isFinite(value)) throw new RangeError("A field is no number");
    return value;
  }

  list(kind: "u8" | "u16" | "i16" | "u32" | "i32" | "f32", count: number): number[] {
    if (count < 0 || count > this.left) throw new RangeError("A list runs past its record");
    return Array.from({ length: count }, () => this[kind]());
  }

  /** A new reader for the next bytes, which this one skips. */
  part(length: number): Reader {
    return new Reader(this.take(length));
  }

  /** A new reader from an offset on. The position of this one doesn't change. */
  at(offset: number, length = this.bytes.length - offset): Reader {
    return new Reader(this.bytes).skip(offset).part(length);
  }

  /** Reads a text, which ends at the first NUL. */
  utf16(count: number): string {
    return UTF16.decode(this.take(2 * count)).split("\0")[0] ?? "";
  }
}

const UTF16 = new TextDecoder("utf-16le");

/** Processes a type of record. Only records with a picture to be decoded return a promise. */
export type Step<Player> = (player: Player, data: Reader) => unknown;
export type Steps<Player> = Readonly<Record<number, Step<Player>>>;

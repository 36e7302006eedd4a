/** Below this length a loop beats the call into Node, and a large sheet has millions of such pieces. */
const SHORT = 64;

/** A buffer that grows. */
export class ByteSink {
  #buffer: Buffer;
  #length = 0;

  constructor(expected: number) {
    this.#buffer = Buffer.allocUnsafe(Math.ceil(expected * 1.1) + 1024);
  }

  get bytes(): Buffer {
    return this.#buffer.subarray(0, this.#length);
  }

  text(text: string): this {
    this.#reserve(text.length * 3);
    this.#length += this.#buffer.write(text, this.#length);
    return this;
  }

  /** Within the buffer, so that a large sheet is not held twice. */
  prepend(text: string): this {
    const length = Buffer.byteLength(text);
    this.#reserve(length);
    this.#buffer.copyWithin(length, 0, this.#length).write(text, 0, length);
    this.#length += length;
    return this;
  }

  copy(source: Uint8Array, start: number, end: number): this {
    this.#reserve(end - start);
    if (end - start >= SHORT) {
      this.#buffer.set(source.subarray(start, end), this.#length);
      this.#length += end - start;
    } else for (let at = start; at < end; at++) this.#buffer[this.#length++] = source[at] ?? 0;
    return this;
  }

  #reserve(more: number): void {
    if (this.#length + more > this.#buffer.length)
      this.#buffer = Buffer.concat([this.bytes], Math.ceil((this.#length + more) * 1.5));
  }
}

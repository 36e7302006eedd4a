/** Finding tags in XML that is too large to be made a text. */
import type { XmlBytes } from "./xml-bytes.ts";

const LESS = 0x3c;
const GREATER = 0x3e;
const SLASH = 0x2f;
const EQUALS = 0x3d;
const SPACE = 0x20;
const COLON = 0x3a;
const QUOTE = 0x22;
const APOSTROPHE = 0x27;
const POINT = 0x2e;
const BANG = 0x21;

/** Walks the tags of a span. It allocates nothing, since a sheet has millions of them. */
export class TagCursor {
  /** The tag's `<`, and the offset past its `>`. */
  start = 0;
  end: number;
  nameStart = 0;
  nameEnd = 0;
  closing = false;
  empty = false;
  /** The position of the last found attribute's value. */
  valueStart = 0;
  valueEnd = 0;

  constructor(
    readonly bytes: XmlBytes,
    from: number,
    private readonly limit: number,
  ) {
    this.end = from;
  }

  /** Moves to the next start or end tag, past comments and character data. */
  next(): boolean {
    const { bytes, limit } = this;
    let at = this.end;
    for (;;) {
      while (at < limit && bytes[at] !== LESS) at++;
      if (bytes[at + 1] !== BANG || at >= limit) break;
      const close = bytes.indexOf(bytes[at + 2] === 0x5b ? "]]>" : bytes[at + 2] === 0x2d ? "-->" : ">", at);
      at = close < 0 ? limit : close;
    }
    this.start = at++;
    this.closing = bytes[at] === SLASH;
    if (this.closing) at++;
    this.nameStart = at;
    for (let code = bytes[at] ?? 0; code > SPACE && code !== GREATER && code !== SLASH; code = bytes[++at] ?? 0) {
      if (code === COLON) this.nameStart = at + 1;
    }
    this.nameEnd = at;
    for (; at < limit; at++) {
      const code = bytes[at];
      if (code === GREATER) break;
      if (code === QUOTE || code === APOSTROPHE) for (at++; at < limit && bytes[at] !== code; ) at++;
    }
    this.empty = bytes[at - 1] === SLASH;
    this.end = at + 1;
    return at < limit;
  }

  /** Whether the tag has this name, whatever its prefix. */
  is(name: string): boolean {
    return this.nameEnd - this.nameStart === name.length && this.spells(name, this.nameStart);
  }

  /** The prefix as it is written, with its colon. */
  get prefix(): string {
    return this.bytes.toString("utf8", this.start + (this.closing ? 2 : 1), this.nameStart);
  }

  /** Looks for an attribute, and sets `valueStart` and `valueEnd`. */
  find(name: string): boolean {
    const { bytes, end } = this;
    for (let at = this.nameEnd; at < end; at++) {
      while ((bytes[at] ?? GREATER) <= SPACE) at++;
      const after = bytes[at + name.length] ?? 0;
      const matches = (after === EQUALS || after <= SPACE) && this.spells(name, at);
      while (at < end && bytes[at] !== QUOTE && bytes[at] !== APOSTROPHE) at++;
      const quote = bytes[at++];
      this.valueStart = at;
      while (at < end && bytes[at] !== quote) at++;
      this.valueEnd = at;
      if (matches && at < end) return true;
    }
    return false;
  }

  /** An attribute as it is written: references stay. */
  attr(name: string): string | undefined {
    return this.find(name) ? this.bytes.toString("utf8", this.valueStart, this.valueEnd) : undefined;
  }

  /** An attribute of digits only; -1 without one. */
  count(name: string): number {
    return this.find(name) ? digitsAt(this.bytes, this.valueStart, this.valueEnd) : -1;
  }

  /** The column of a cell's address; -1 without one. */
  column(): number {
    if (!this.find("r")) return -1;
    let number = 0;
    for (let at = this.valueStart; at < this.valueEnd; at++) {
      const code = this.bytes[at] ?? 0;
      if (code >= 0x41) number = number * 26 + (code & 0x1f);
    }
    return number - 1;
  }

  /** Skips an element up to its end tag. The element must not contain others with the same name. */
  skipElement(name: string): boolean {
    if (this.empty) return true;
    while (this.next()) if (this.closing && this.is(name)) return true;
    return false;
  }

  private spells(word: string, at: number): boolean {
    for (let i = 0; i < word.length; i++) if (this.bytes[at + i] !== word.charCodeAt(i)) return false;
    return true;
  }
}

/** The number that a span of up to 15 digits spells; -1 for anything else. */
function digitsAt(bytes: XmlBytes, start: number, end: number): number {
  if (start === end || end - start > 15) return -1;
  let number = 0;
  for (let at = start; at < end; at++) {
    const digit = (bytes[at] ?? 0) - 0x30;
    if (digit < 0 || digit > 9) return -1;
    number = number * 10 + digit;
  }
  return number;
}

/**
 * The number that a span of up to 15 digits spells, which may have a decimal point. The digits and their power of ten
 * are both exact, so the quotient is the nearest number.
 */
export function decimalAt(bytes: XmlBytes, start: number, end: number): number {
  let point = start;
  while (point < end && bytes[point] !== POINT) point++;
  const whole = digitsAt(bytes, start, point);
  if (point === end || whole < 0) return whole;
  const fraction = end - start > 16 ? -1 : digitsAt(bytes, point + 1, end);
  let scale = 1;
  for (let at = point + 1; at < end; at++) scale *= 10;
  return fraction < 0 ? -1 : (whole * scale + fraction) / scale;
}

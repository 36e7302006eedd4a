import { XmlElement } from "./element.ts";
import { XmlError } from "./errors.ts";
import { decodeCharRefs } from "./escape.ts";

interface ParseOptions {
  /** Trim white space around attribute values, as the readers of themes, styles and relationships expect. */
  readonly trimAttributes?: boolean;
  /** Name elements without their prefix, for parts whose producers choose prefixes freely. */
  readonly localNames?: boolean;
}

/** The maximum depth, since many functions visit the tree recursively. Real parts are far below it. */
const MAX_DEPTH = 512;
/** The maximum number of elements. Each needs a hundred bytes of memory, but may have only four bytes of text. */
const MAX_ELEMENTS = 4_000_000;
const NONE: readonly never[] = [];

const SLASH = 0x2f;
const GREATER = 0x3e;
const EQUALS = 0x3d;
const QUESTION = 0x3f;
const BANG = 0x21;
const SPACE = 0x20;

/**
 * Parses a part or a fragment into its top level: a nameless element whose children are the top-level elements.
 * Tags must nest and close; nothing else is validated, and no document type declaration is acted on.
 *
 * This is the hot path of opening a deck. It is written here because the general parsers take from twice to more than
 * ten times as long to build their trees for real decks.
 */
export function parseXml(xml: string, options: ParseOptions = {}): XmlElement {
  return new Parser(xml, options.trimAttributes ?? false, options.localNames ?? false).content("", NONE, 0, 0);
}

/**
 * Parses single elements where they stand in a text. Each call takes the offset of a start tag past the last element.
 */
export function elementParser(xml: string): (start: number) => XmlElement {
  const parser = new Parser(xml, false, false);
  return (start) => parser.elementAt(start);
}

/** Parses an optional part. Undefined if the text isn't well-formed. */
export function tryParseXml(xml: string, options?: ParseOptions): XmlElement | undefined {
  try {
    return parseXml(xml, options);
  } catch (error) {
    if (error instanceof XmlError) return undefined;
    throw error;
  }
}

class Parser {
  private at = 0;
  /**
   * Buffers for elements that are still being read. Their contents are copied to arrays of the exact length, since
   * arrays that grow by `push` need several times the memory.
   */
  private readonly pendingChildren: XmlElement[] = [];
  private pendingCount = 0;
  private elementCount = 0;
  private readonly pendingAttributes: string[] = [];
  /** Offset of the next `&`, as last searched for. */
  private ampersand = -1;

  constructor(
    private readonly xml: string,
    private readonly trimAttributes: boolean,
    private readonly localNames: boolean,
  ) {}

  private named(written: string): string {
    return this.localNames ? written.slice(written.indexOf(":") + 1) : written;
  }

  /** Reads on through the closing tag of `name`, or to the end of the text at the top level. */
  content(name: string, attributes: readonly string[], start: number, depth: number): XmlElement {
    if (depth > MAX_DEPTH) throw this.error("elements are nested too deeply");
    const { xml } = this;
    const firstChild = this.pendingCount;
    let text = "";
    for (;;) {
      const open = xml.indexOf("<", this.at);
      if (open < 0) {
        if (depth > 0) throw this.error(`<${name}> is never closed`);
        return new XmlElement(name, attributes, this.takeChildren(firstChild), "", start, xml.length);
      }
      if (open > this.at) text += this.decoded(xml.slice(this.at, open), this.at, open);
      this.at = open;
      const next = xml.charCodeAt(open + 1);
      if (next === SLASH) {
        this.closingTag(name);
        return new XmlElement(this.named(name), attributes, this.takeChildren(firstChild), text, start, this.at);
      }
      if (next === QUESTION) this.through("?>");
      else if (next !== BANG) this.addChild(this.element(depth));
      else if (xml.startsWith("<![CDATA[", open)) text += this.through("]]>").slice("<![CDATA[".length);
      else this.through(xml.startsWith("<!--", open) ? "-->" : ">");
    }
  }

  elementAt(start: number): XmlElement {
    this.at = start;
    return this.element(0);
  }

  private addChild(child: XmlElement): void {
    this.pendingChildren[this.pendingCount++] = child;
  }

  private takeChildren(first: number): readonly XmlElement[] {
    const children = this.pendingChildren.slice(first, this.pendingCount);
    this.pendingCount = first;
    return children;
  }

  private takeAttributes(count: number): readonly string[] {
    return count === 0 ? NONE : this.pendingAttributes.slice(0, count);
  }

  /** Decodes the text between `from` and `to`. Short values aren't searched for references separately. */
  private decoded(text: string, from: number, to: number): string {
    if (this.ampersand < from) {
      const next = this.xml.indexOf("&", from);
      this.ampersand = next < 0 ? this.xml.length : next;
    }
    return this.ampersand < to ? decodeCharRefs(text) : text;
  }

  private element(depth: number): XmlElement {
    if (++this.elementCount > MAX_ELEMENTS) throw this.error("there are too many elements");
    const { xml } = this;
    const start = this.at++;
    const name = this.name();
    let count = 0;
    for (;;) {
      const code = this.skipSpace();
      if (code === GREATER) {
        this.at++;
        return this.content(name, this.takeAttributes(count), start, depth + 1);
      }
      if (code === SLASH && xml.charCodeAt(this.at + 1) === GREATER) {
        this.at += 2;
        return new XmlElement(this.named(name), this.takeAttributes(count), NONE, "", start, this.at);
      }
      this.pendingAttributes[count++] = this.name();
      this.pendingAttributes[count++] = this.attributeValue();
    }
  }

  private closingTag(name: string): void {
    const start = this.at;
    this.at += 2 + name.length;
    if (name === "" || !this.xml.startsWith(name, start + 2) || this.skipSpace() !== GREATER) {
      this.at = start;
      throw this.error("unexpected closing tag");
    }
    this.at++;
  }

  private name(): string {
    const { xml, at: start } = this;
    let end = start;
    for (let code = xml.charCodeAt(end); code > SPACE && code !== GREATER && code !== SLASH && code !== EQUALS; ) {
      code = xml.charCodeAt(++end);
    }
    if (end === start) throw this.error("a name is expected");
    this.at = end;
    return xml.slice(start, end);
  }

  private attributeValue(): string {
    if (this.skipSpace() !== EQUALS) throw this.error("an attribute has no value");
    this.at++;
    this.skipSpace();
    const quote = this.xml[this.at];
    const close = quote === '"' || quote === "'" ? this.xml.indexOf(quote, this.at + 1) : -1;
    if (close < 0) throw this.error("an attribute value is not quoted");
    const value = this.xml.slice(this.at + 1, close);
    const decoded = this.decoded(this.trimAttributes ? value.trim() : value, this.at, close);
    this.at = close + 1;
    return decoded;
  }

  /** Moves to the next character that is no white space and gives its code. */
  private skipSpace(): number {
    let code = this.xml.charCodeAt(this.at);
    while (code <= SPACE) code = this.xml.charCodeAt(++this.at);
    return code;
  }

  /** Moves past the next `terminator` and gives what stood before it. */
  private through(terminator: string): string {
    const end = this.xml.indexOf(terminator, this.at);
    if (end < 0) throw this.error(`"${terminator}" is missing`);
    const passed = this.xml.slice(this.at, end);
    this.at = end + terminator.length;
    return passed;
  }

  private error(problem: string): XmlError {
    return new XmlError(`xml: ${problem} at offset ${this.at}`);
  }
}

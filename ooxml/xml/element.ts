/**
 * One element of parsed XML. Names are matched as written, prefix and all: namespaces are not resolved.
 * Parsed parts are cached and shared, so an element never changes.
 */
export class XmlElement {
  constructor(
    readonly name: string,
    /** Names and decoded values in turn; elements have so few that a scan beats a map. */
    private readonly attributes: readonly string[],
    /** Child elements in document order. */
    readonly children: readonly XmlElement[],
    /** The element's own character data, decoded and untrimmed. */
    readonly text: string,
    /** Offset of the element's `<` in the parsed text. */
    readonly start: number,
    /** Offset just past the element's last `>`. */
    readonly end: number,
  ) {}

  withChildren(children: readonly XmlElement[]): XmlElement {
    return new XmlElement(this.name, this.attributes, children, this.text, this.start, this.end);
  }

  attr(name: string): string | undefined {
    const { attributes } = this;
    for (let i = 0; i < attributes.length; i += 2) {
      if (attributes[i] === name) return attributes[i + 1];
    }
    return undefined;
  }

  /** The leading decimal integer of an attribute; absent when it has none. */
  int(name: string): number | undefined {
    return leadingInt(this.attr(name));
  }

  /** True for "1" and "true", false for any other value, absent without the attribute. */
  flag(name: string): boolean | undefined {
    const value = this.attr(name);
    return value === undefined ? undefined : xmlBoolean(value) === true;
  }

  /** Every attribute as a name and a value, in document order. */
  attrs(): [name: string, value: string][] {
    const { attributes } = this;
    return attributes.flatMap<[string, string]>((name, i) => (i % 2 === 0 ? [[name, attributes[i + 1] ?? ""]] : []));
  }

  /** The first child with this name, even if it is empty. */
  child(name: string): XmlElement | undefined {
    for (const child of this.children) {
      if (child.name === name) return child;
    }
    return undefined;
  }

  /** The first child of a name, unless it is empty. */
  given(name: string): XmlElement | undefined {
    const child = this.child(name);
    return child?.isGiven ? child : undefined;
  }

  /** Every child of a name. */
  all(name: string): XmlElement[] {
    return this.children.filter((child) => child.name === name);
  }

  /** Follows first children down a path of names. */
  at(...path: string[]): XmlElement | undefined {
    let element: XmlElement | undefined = this;
    for (const name of path) element = element?.child(name);
    return element;
  }

  /** Whether the element has an attribute, a child or text. It is false for `<a:noFill/>`. */
  get isGiven(): boolean {
    return this.attributes.length > 0 || this.children.length > 0 || this.text !== "";
  }

  /** Has an attribute or a child; text alone doesn't count. */
  get hasContent(): boolean {
    return this.attributes.length > 0 || this.children.length > 0;
  }
}

/** A boolean in either of its spellings; absent for any other text. */
export function xmlBoolean(value: string | undefined): boolean | undefined {
  if (value === "1" || value === "true") return true;
  return value === "0" || value === "false" ? false : undefined;
}

/** The leading decimal integer of a text: "12.7" gives 12, "1e5" gives 1, "x" nothing. */
export function leadingInt(value: string | undefined): number | undefined {
  if (value === undefined) return undefined;
  const parsed = Number.parseInt(value, 10);
  // Adding zero turns "-0" into a plain zero.
  return Number.isFinite(parsed) ? parsed + 0 : undefined;
}

export function intOr(value: string | undefined, fallback: number): number {
  return leadingInt(value) ?? fallback;
}

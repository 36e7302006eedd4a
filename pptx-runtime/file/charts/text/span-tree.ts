/**
 * Parses XML into a tree of positions, with names that don't depend on the prefixes in the file. Chart parts and
 * workbooks come from many programs, and their texts are edited without changing any other character.
 */
import {
  CHART_NS,
  DRAWING_NS,
  nextTag,
  SPREADSHEET_NS,
  tryParseXml,
  type XmlElement,
} from "../../../../ooxml/index.ts";
import { ChartError } from "../errors.ts";

const CANONICAL_PREFIXES: ReadonlyMap<string | undefined, string> = new Map([
  [CHART_NS, "c"],
  [DRAWING_NS, "a"],
  ["http://schemas.microsoft.com/office/drawing/2012/chart", "c15"],
  [SPREADSHEET_NS, "s"],
]);

/** The namespaces by the attributes that declare them: "xmlns", or "xmlns:" and a prefix. */
type Bindings = ReadonlyMap<string, string>;

export class XmlSpanNode {
  /** The name with the usual prefix of its namespace. If there is no usual one, the name is as written. */
  readonly name: string;
  readonly children: readonly XmlSpanNode[];

  constructor(
    /** The whole text, to which the offsets refer. */
    readonly xml: string,
    readonly element: XmlElement,
    inherited: Bindings,
  ) {
    const declared = this.namespaceDeclarations;
    const bindings = declared.length > 0 ? new Map([...inherited, ...declared]) : inherited;
    const { prefix } = this;
    const canonical = CANONICAL_PREFIXES.get(bindings.get(prefix ? `xmlns:${prefix.slice(0, -1)}` : "xmlns"));
    this.name = canonical ? `${canonical}:${element.name.slice(prefix.length)}` : element.name;
    this.children = element.children.map((child) => new XmlSpanNode(xml, child, bindings));
  }

  /** The prefix as written, with its colon; empty if there is none. */
  get prefix(): string {
    return this.element.name.slice(0, this.element.name.indexOf(":") + 1);
  }

  get namespaceDeclarations(): [attribute: string, namespace: string][] {
    return this.element.attrs().filter(([name]) => name === "xmlns" || name.startsWith("xmlns:"));
  }

  get start(): number {
    return this.element.start;
  }

  get end(): number {
    return this.element.end;
  }

  /** The offset after the start tag, or the end of a self-closing element. */
  get openEnd(): number {
    return nextTag(this.xml, this.start)?.end ?? this.end;
  }

  /** The offset of the end tag, or the end of a self-closing element. */
  get closeStart(): number {
    return this.openEnd === this.end ? this.end : this.xml.lastIndexOf("</", this.end - 2);
  }

  /** The decoded character data. */
  get content(): string {
    return this.element.text;
  }

  get innerXml(): string {
    return this.xml.slice(this.openEnd, this.closeStart);
  }

  attr(name: string): string | undefined {
    return this.element.attr(name);
  }

  child(name: string): XmlSpanNode | undefined {
    return this.children.find((child) => child.name === name);
  }

  all(name: string): XmlSpanNode[] {
    return this.children.filter((child) => child.name === name);
  }

  /** All descendants of this name in document order. */
  descendants(name: string, found: XmlSpanNode[] = []): XmlSpanNode[] {
    for (const child of this.children) {
      if (child.name === name) found.push(child);
      child.descendants(name, found);
    }
    return found;
  }
}

/** Parses a text. The root has no name, and its children are the top-level elements. */
export function spans(xml: string): XmlSpanNode {
  const top = tryParseXml(xml);
  if (!top) throw new ChartError("CHART_MALFORMED", "Malformed chart XML.");
  return new XmlSpanNode(xml, top, new Map());
}

export function joinedContent(nodes: readonly XmlSpanNode[]): string {
  return nodes.map((node) => node.content).join("");
}

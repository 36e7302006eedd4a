/** Adds a list of sources to exported documents. On the screen, marks such as [1] open the source instead. */
import type { Element, ElementContent, Root } from "hast";
import { visit } from "unist-util-visit";
import { fileNameOf } from "../../../shared/index.ts";
import { decodeAddress, isWebAddress } from "../addresses.ts";
import { textOf } from "../markdown/html-tree.ts";

/** Titles of sources by their addresses. */
export type SourceTitles = ReadonlyMap<string, string>;

interface Source {
  readonly number: number;
  readonly address: string;
}

/** Empty for a text without marks, or with a list of its own. */
export function sourceList(tree: Root, titles: SourceTitles = new Map()): Element[] {
  const marked = new Map<string, Source>();
  const listed = new Set<string>();
  visit(tree, "element", (node) => {
    if (node.tagName !== "a") return;
    const address = String(node.properties.href);
    const number = /^\[(\d+)\]$/.exec(textOf(node))?.[1];
    if (number) marked.set(`${number} ${address}`, { number: Number(number), address });
    else listed.add(address);
  });
  const sources = [...marked.values()].sort((one, other) => one.number - other.number);
  if (sources.every(({ address }) => listed.has(address))) return [];
  // Addresses of links are escaped by Markdown, but those of the titles aren't.
  const titleOf = new Map([...titles].map(([address, title]) => [decodeAddress(address), title]));
  const entries = sources.map((source) => entry(source, titleOf.get(decodeAddress(source.address))));
  return [element("h6", {}, "来源"), ...entries];
}

function entry({ number, address }: Source, title: string | undefined): Element {
  const place = decodeAddress(address);
  // A local path is useless for other readers, so only the file name is shown.
  if (!isWebAddress(address)) return element("p", {}, `[${number}] ${title || fileNameOf(place)}`);
  return element("p", {}, `[${number}] ${title ? `${title}，` : ""}`, element("a", { href: address }, place));
}

function element(tagName: string, properties: Element["properties"], ...inner: (string | ElementContent)[]): Element {
  const children = inner.map((child) => (typeof child === "string" ? text(child) : child));
  return { type: "element", tagName, properties, children };
}

function text(value: string): ElementContent {
  return { type: "text", value };
}

/** Converts a message to a self-contained document: drawings become pictures, and only links to the web are kept. */
import type { Element, ElementContent, Root } from "hast";
import { visit } from "unist-util-visit";
import { fileNameOf } from "../../../shared/index.ts";
import { decodeAddress, isPortableAddress, isWebAddress, type MediaPlaces, mediaSourceOf } from "../addresses.ts";
import { CHAT_DIALECT } from "../markdown/dialect.ts";
import { withoutHeader } from "../markdown/document-header.ts";
import { codeLanguageOf, textOf } from "../markdown/html-tree.ts";
import { layOutMessage } from "../text/message-layout.ts";
import { markdownWithBlocks } from "./block-text.ts";
import { DRAWERS, loadPicture, type PaperPicture } from "./pictures.ts";
import { type SourceTitles, sourceList } from "./source-list.ts";

export async function readPaperTree(content: string, places: MediaPlaces, titles?: SourceTitles): Promise<Root> {
  const markdown = markdownWithBlocks(layOutMessage(withoutHeader(content), { parseRichContent: true }));
  const tree = CHAT_DIALECT.toHtmlTree(CHAT_DIALECT.parse(markdown));
  tree.children.push(...sourceList(tree, titles));
  const pending: Promise<void>[] = [];
  visit(tree, "element", (node, _, parent) => {
    if (!parent) return;
    const put = (replacement: ElementContent) =>
      void parent.children.splice(parent.children.indexOf(node), 1, replacement);
    if (node.properties.id === "footnote-label") node.tagName = "h6";
    if (node.tagName === "input") put({ type: "text", value: node.properties.checked ? "☑" : "☐" });
    if (node.tagName === "a" && !isPortableAddress(String(node.properties.href)))
      put({ ...node, tagName: "span", properties: {} });
    if (node.tagName === "img") pending.push(embed(node, places).then(put));
    const draw = node.tagName === "pre" ? DRAWERS.get(codeLanguageOf(node) ?? "") : undefined;
    if (draw) pending.push(draw(textOf(node)).then((picture) => picture && put(paragraph(pictureElement(picture)))));
  });
  await Promise.all(pending);
  return tree;
}

/**
 * Embeds a picture. If it can't be loaded, it is replaced by its description and, for a picture from the web, its
 * address.
 */
async function embed({ properties }: Element, places: MediaPlaces): Promise<ElementContent> {
  const [address, alt] = [String(properties.src ?? ""), String(properties.alt ?? "")];
  const source = mediaSourceOf(address, places);
  const picture = source && (await loadPicture(source));
  if (picture) return pictureElement(picture, alt);
  const words = { type: "text", value: `[${alt || fileNameOf(decodeAddress(address))}]` } as const;
  return isWebAddress(address)
    ? { type: "element", tagName: "a", properties: { href: address }, children: [words] }
    : words;
}

function pictureElement({ dataUrl: src, width, height }: PaperPicture, alt = ""): Element {
  return { type: "element", tagName: "img", properties: { src, alt, width, height }, children: [] };
}

function paragraph(child: ElementContent): Element {
  return { type: "element", tagName: "p", properties: {}, children: [child] };
}

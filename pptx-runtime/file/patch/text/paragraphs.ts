/** The paragraphs of an element's text body in its XML. */

import {
  findElement,
  ownChildrenXml,
  replaceChildren,
  rewriteChildren,
  rewriteElement,
  sliceSpan,
} from "../../../../ooxml/index.ts";
import type { ParagraphModel } from "../../model/index.ts";

/** A table cell's text body is a shape's under another prefix, so a cell can be patched like a shape. */
export function textBodyName(elementXml: string): string {
  return elementXml.startsWith("<a:tc") ? "a:txBody" : "p:txBody";
}

export function paragraphsOf(elementXml: string): string[] {
  const body = findElement(elementXml, textBodyName(elementXml));
  return body ? ownChildrenXml(sliceSpan(elementXml, body), ["a:p"]) : [];
}

export function replaceParagraphs(elementXml: string, paragraphs: readonly string[]): string {
  return rewriteElement(elementXml, textBodyName(elementXml), (body) => replaceChildren(body, ["a:p"], paragraphs));
}

/** Rewrites each paragraph with the model paragraph at its place. */
export function rewriteParagraphs(
  elementXml: string,
  paragraphs: readonly ParagraphModel[],
  rewrite: (xml: string, paragraph: ParagraphModel, index: number) => string,
): string {
  return rewriteElement(elementXml, textBodyName(elementXml), (body) =>
    rewriteChildren(body, ["a:p"], (xml, index) => {
      const paragraph = paragraphs[index];
      return paragraph ? rewrite(xml, paragraph, index) : xml;
    }),
  );
}

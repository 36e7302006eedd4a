/** Finds and changes the paragraphs in an element's XML. */

import {
  findElement,
  ownChildrenXml,
  replaceChildren,
  rewriteChildren,
  rewriteElement,
  sliceSpan,
} from "../../../../ooxml/index.ts";
import type { ParagraphModel } from "../../model/index.ts";

/** The name of the text body. That of a table cell only has another prefix, so cells can be changed like shapes. */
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

/** Rewrites each paragraph with the one at the same position in the model. */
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

/** Writes all paragraphs of a shape anew, if its text can't be changed in place. */

import {
  findElement,
  findElements,
  getAttr,
  insertChildAfter,
  insertChildBefore,
  nextTag,
  ownChild,
  ownChildXml,
  patchAttrs,
  replaceElements,
  replaceInner,
  rewriteElement,
  sliceSpan,
  xmlTag,
} from "../../../../ooxml/index.ts";
import type { ParagraphModel, ShapeElement, TextBodyModel } from "../../model/index.ts";
import { paragraphXml } from "./paragraph-xml.ts";
import { textBodyName } from "./paragraphs.ts";
import { restatedRunXml } from "./run-xml.ts";

const ANCHOR_VALUES = { top: undefined, middle: "ctr", bottom: "b" };
const BEFORE_TEXT_BODY = ["p:spPr", "p:style"];

export function isConnectorXml(xml: string): boolean {
  return nextTag(xml, 0)?.name === "p:cxnSp";
}

/**
 * The XML of the paragraphs. Fields keep the ids that they had in `oldXml`, so that writing the same text again gives
 * the same XML.
 */
export function regenerateParagraphs(paragraphs: readonly ParagraphModel[], oldXml: string): string {
  const oldIds = findElements(oldXml, "a:fld").map(({ start }) => getAttr(oldXml, "id", start));
  const xml = paragraphs.map((paragraph) => paragraphXml(paragraph, restatedRunXml)).join("");
  return replaceElements(xml, "a:fld", (field, index) => patchAttrs(field, { id: oldIds[index] }));
}

function injectTxBody({ anchor }: TextBodyModel, xml: string, paragraphs: string): string {
  const bodyPr = xmlTag("a:bodyPr", { anchor: anchor && ANCHOR_VALUES[anchor] });
  const txBody = `<p:txBody>${bodyPr}<a:lstStyle/>${paragraphs}</p:txBody>`;
  return rewriteElement(xml, "p:sp", (shape) =>
    ownChild(shape, BEFORE_TEXT_BODY)
      ? insertChildAfter(shape, BEFORE_TEXT_BODY, txBody)
      : insertChildBefore(shape, ["p:extLst"], txBody),
  );
}

/**
 * Writes the text body, and keeps its properties and list styles. A shape without a text body gets one, except for a
 * connector.
 */
export function rebuildTxBody({ text }: Pick<ShapeElement, "text">, xml: string): string {
  if (!text || isConnectorXml(xml)) return xml;
  const span = findElement(xml, textBodyName(xml));
  const body = span ? sliceSpan(xml, span) : "";
  const paragraphs = regenerateParagraphs(text.paragraphs, body) || "<a:p/>";
  if (!span) return injectTxBody(text, xml, paragraphs);
  const kept = (ownChildXml(body, ["a:bodyPr"]) ?? "<a:bodyPr/>") + (ownChildXml(body, ["a:lstStyle"]) ?? "");
  return replaceInner(xml, span, kept + paragraphs);
}

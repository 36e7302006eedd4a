/** Regenerating all paragraphs of a shape, for when its text can't be patched where it stands. */
import type { RunModel, ShapeElement, TextBodyModel } from "../../model/index.ts";
import {
  findElement,
  findElements,
  getAttr,
  insertChildAfter,
  insertChildBefore,
  nextTag,
  ownChild,
  ownChildXml,
  replaceElements,
  replaceInner,
  rewriteElement,
  setAttr,
  sliceSpan,
  xmlTag,
} from "../../xml/index.ts";
import { paragraphXml } from "./paragraph-xml.ts";
import { textBodyName } from "./paragraphs.ts";
import { emphasisAttributes, runAttributes, runXml } from "./run-xml.ts";

const ANCHOR_VALUES = { top: undefined, middle: "ctr", bottom: "b" };
const BEFORE_TEXT_BODY = ["p:spPr", "p:style"];

export function isConnectorXml(xml: string): boolean {
  return nextTag(xml, 0)?.name === "p:cxnSp";
}

/** Also states "not bold", "not italic" and capitals, which would else fall back to what the shape inherits. */
function restatedRunXml(run: RunModel): string {
  return runXml(run, { ...runAttributes(run), ...emphasisAttributes(run), cap: run.cap });
}

/** Fields take the ids of their predecessors, so that writing the same text twice gives the same XML. */
function keepFieldIds(paragraphs: string, oldBody: string): string {
  const oldIds = findElements(oldBody, "a:fld").map(({ start }) => getAttr(oldBody, "id", start));
  return replaceElements(paragraphs, "a:fld", (field, index) => {
    const id = oldIds[index];
    return id ? setAttr(field, "id", id) : field;
  });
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

/** The body's properties and list styles stay. A shape without a text body gets one; a connector never does. */
export function rebuildTxBody({ text }: Pick<ShapeElement, "text">, xml: string): string {
  if (!text || isConnectorXml(xml)) return xml;
  const paragraphs = text.paragraphs.map((paragraph) => paragraphXml(paragraph, restatedRunXml)).join("") || "<a:p/>";
  const span = findElement(xml, textBodyName(xml));
  if (!span) return injectTxBody(text, xml, paragraphs);
  const body = sliceSpan(xml, span);
  const kept = (ownChildXml(body, ["a:bodyPr"]) ?? "<a:bodyPr/>") + (ownChildXml(body, ["a:lstStyle"]) ?? "");
  return replaceInner(xml, span, kept + keepFieldIds(paragraphs, body));
}

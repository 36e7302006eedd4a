/** Texts are emptied so that what is written there next looks like what was there. */
import {
  attrOfFirst,
  findElements,
  findStartTag,
  getAttr,
  ownChildrenXml,
  ownChildXml,
  removeChildren,
  renameElement,
  replaceElements,
  sliceSpan,
} from "../../../ooxml/index.ts";
import { isFooterType } from "../model/index.ts";

const LINKS = ["a:hlinkClick", "a:hlinkMouseOver"];

/** Those of a slide, in shapes, groups and tables alike. The footer, the date and the number stay, as does any text that writes itself. */
export function withEmptiedTexts(slideXml: string): string {
  return replaceElements(withEmptiedShapes(slideXml), "a:tc", withEmptiedCells);
}

/** Those of the shapes that `elementCNvPrId` names so, or of all. */
export function withEmptiedShapes(slideXml: string, ids?: readonly string[]): string {
  return replaceElements(slideXml, "p:sp", (shape) => {
    const isMeant = !ids || ids.includes(`e_${attrOfFirst(shape, "p:cNvPr", "id")}`);
    return isMeant && !writesItself(shape) ? replaceElements(shape, "p:txBody", emptied) : shape;
  });
}

/** Those of a cell, a row or a table. */
export function withEmptiedCells(xml: string): string {
  return replaceElements(xml, "a:txBody", emptied);
}

function writesItself(shapeXml: string): boolean {
  const ph = findStartTag(shapeXml, "p:ph");
  return (ph && isFooterType(getAttr(shapeXml, "type", ph.start))) || findStartTag(shapeXml, "a:fld") !== undefined;
}

/** One paragraph is left, or two where a heading stands over points that look different. */
function emptied(body: string): string {
  const all = findElements(body, "a:p").map((span) => sliceSpan(body, span));
  const written = all.filter((paragraph) => /<a:t(?: [^>]*)?>\s*[^\s<]/.test(paragraph));
  const [first = emptyParagraph(all[0] ?? "<a:p/>"), ...others] = written.map(emptyParagraph);
  const [next] = others;
  const isHeading = next && !others.includes(first) && levelOf(next) === levelOf(first);
  const kept = isHeading ? [first, next] : [first];
  // Text that once had to shrink says nothing of the next one's length.
  const unshrunk = replaceElements(body, "a:normAutofit", () => "<a:normAutofit/>");
  return replaceElements(unshrunk, "a:p", (_, index) => (index === 0 ? kept.join("") : ""));
}

function textLength(run: string): number {
  return (ownChildXml(run, ["a:t"]) ?? "").length;
}

function levelOf(paragraph: string): string {
  return attrOfFirst(paragraph, "a:pPr", "lvl") ?? "0";
}

/** Programs drop an empty run, and then go by the properties of the paragraph's end. */
function emptyParagraph(paragraph: string): string {
  // A word in another colour doesn't set the tone.
  const run = ownChildrenXml(paragraph, ["a:r"]).sort((a, b) => textLength(b) - textLength(a))[0];
  const ofEnd = ownChildXml(paragraph, ["a:endParaRPr"]);
  const looks = run ? ownChildXml(run, ["a:rPr"]) : ofEnd && renameElement(ofEnd, "a:rPr");
  const properties = looks ? removeChildren(looks, LINKS) : "";
  const end = properties && renameElement(properties, "a:endParaRPr");
  return `<a:p>${ownChildXml(paragraph, ["a:pPr"]) ?? ""}<a:r>${properties}<a:t></a:t></a:r>${end}</a:p>`;
}

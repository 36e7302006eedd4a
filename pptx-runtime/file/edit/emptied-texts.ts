/** Removes texts so that new text in the same place gets their format. */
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
import { removeShapeTimingXml } from "../patch/index.ts";

const LINKS = ["a:hlinkClick", "a:hlinkMouseOver"];
const HOLDERS = ["p:sp", "p:graphicFrame", "p:grpSp"];
const WRITTEN = /<a:t(?: [^>]*)?>\s*[^\s<]/;
const PROOFING = / (?:lang|altLang|dirty|err|noProof|smtClean|bmk)="[^"]*"/g;

/**
 * Removes the texts of a slide, including those in groups and tables. The footer, the date, the number and all other
 * fields are kept.
 */
export function withEmptiedTexts(xml: string): string {
  const emptiedShapes = replaceElements(xml, "p:sp", (shape) =>
    writesItself(shape) ? shape : replaceElements(shape, "p:txBody", emptied),
  );
  return replaceElements(emptiedShapes, "a:tc", withEmptiedCells);
}

/** Removes the texts of the elements with these `elementCNvPrId`s. For a group, this includes all elements in it. */
export function withEmptiedElements(slideXml: string, ids: readonly string[]): string {
  return HOLDERS.reduce(
    (xml, name) =>
      replaceElements(xml, name, (element) =>
        ids.includes(`e_${attrOfFirst(element, "p:cNvPr", "id")}`) ? withEmptiedTexts(element) : element,
      ),
    slideXml,
  );
}

/** Removes the animations of texts that appeared line by line and have no lines any more. */
export function withoutEmptyReveals(slideXml: string): string {
  const revealed = findElements(slideXml, "p:spTgt")
    .map((span) => sliceSpan(slideXml, span))
    .flatMap((target) => (findStartTag(target, "p:txEl") ? (getAttr(target, "spid") ?? []) : []));
  const written = findElements(slideXml, "p:sp")
    .map((span) => sliceSpan(slideXml, span))
    .flatMap((shape) => (WRITTEN.test(shape) ? (attrOfFirst(shape, "p:cNvPr", "id") ?? []) : []));
  return removeShapeTimingXml(slideXml, new Set(revealed.filter((id) => !written.includes(id))));
}

/** Removes the texts of a cell, a row or a table. */
export function withEmptiedCells(xml: string): string {
  return replaceElements(xml, "a:txBody", emptied);
}

/** The format that the text of a cell would have after `withEmptiedCells`, to compare it with that of others. */
export function emptiedLook(cell: string): string {
  const body = ownChildXml(cell, ["a:txBody"]);
  return body ? emptied(body).replace(PROOFING, "") : "";
}

function writesItself(shapeXml: string): boolean {
  const ph = findStartTag(shapeXml, "p:ph");
  return (ph && isFooterType(getAttr(shapeXml, "type", ph.start))) || findStartTag(shapeXml, "a:fld") !== undefined;
}

/**
 * Removes the texts of a body. A single paragraph remains, or two if a heading with another format was above the
 * others.
 */
function emptied(body: string): string {
  const all = findElements(body, "a:p").map((span) => sliceSpan(body, span));
  const written = all.filter((paragraph) => WRITTEN.test(paragraph));
  const [first = emptyParagraph(all[0] ?? "<a:p/>", all), ...others] = written.map((paragraph) =>
    emptyParagraph(paragraph, written),
  );
  const [next] = others;
  const isHeading = next && !others.includes(first) && levelOf(next) === levelOf(first);
  const kept = isHeading ? [first, next] : [first];
  // The old text had to shrink, but the new one may be shorter.
  const unshrunk = replaceElements(body, "a:normAutofit", () => "<a:normAutofit/>");
  return replaceElements(unshrunk, "a:p", (_, index) => (index === 0 ? kept.join("") : ""));
}

function levelOf(paragraph: string): string {
  return attrOfFirst(paragraph, "a:pPr", "lvl") ?? "0";
}

/**
 * Removes the text of a paragraph, but keeps its format. Programs drop an empty run, and then use the properties of the
 * paragraph's end.
 */
function emptyParagraph(paragraph: string, written: readonly string[]): string {
  const run = usualRun(paragraph, written);
  const ofEnd = ownChildXml(paragraph, ["a:endParaRPr"]);
  const looks = run ? ownChildXml(run, ["a:rPr"]) : ofEnd && renameElement(ofEnd, "a:rPr");
  const properties = looks ? removeChildren(looks, LINKS) : "";
  const end = properties && renameElement(properties, "a:endParaRPr");
  return `<a:p>${ownChildXml(paragraph, ["a:pPr"]) ?? ""}<a:r>${properties}<a:t></a:t></a:r>${end}</a:p>`;
}

/**
 * The run with the usual format of a paragraph: the one that most of the text on its level has. Highlighted words don't
 * count.
 */
function usualRun(paragraph: string, written: readonly string[]): string | undefined {
  const lengths = new Map<string, number>();
  const peers = written.filter((other) => levelOf(other) === levelOf(paragraph));
  for (const run of peers.flatMap((peer) => ownChildrenXml(peer, ["a:r"])))
    lengths.set(lookOf(run), (lengths.get(lookOf(run)) ?? 0) + textLength(run));
  const lengthOf = (run: string) => lengths.get(lookOf(run)) ?? 0;
  return ownChildrenXml(paragraph, ["a:r"]).sort((a, b) => lengthOf(b) - lengthOf(a))[0];
}

function textLength(run: string): number {
  const text = ownChildXml(run, ["a:t"]) ?? "";
  return text.slice(text.indexOf(">") + 1, text.lastIndexOf("<")).length;
}

/** The format of a run without the data of spelling checkers, which also split runs of the same format. */
function lookOf(run: string): string {
  const looks = (ownChildXml(run, ["a:rPr"]) ?? "").replace(PROOFING, "");
  return looks.replace(/\s*(?:\/>|><\/a:rPr>)$/, "").replace(/^<a:rPr$/, "");
}

/**
 * Keeps the format of texts that come from another deck. Text outside placeholders uses the presentation's defaults, so
 * where these differ between the decks, the old ones are written at the text.
 */
import {
  findElement,
  findElements,
  findStartTag,
  getAttr,
  insertChildAfter,
  insertChildBefore,
  intOr,
  ownChild,
  ownChildXml,
  patchAttrs,
  replaceElements,
  rewriteChildren,
  rewriteElement,
  sliceSpan,
  xmlTag,
} from "../../../ooxml/index.ts";
import { type PackageArchive, PRESENTATION_PATH } from "../package/index.ts";

type Attributes = Readonly<Record<string, string>>;

/** The format's own defaults. Colours and fonts aren't copied, so that they match the new deck. */
const PARAGRAPH: Attributes = { algn: "l", marL: "0", indent: "0" };
const RUN: Attributes = { sz: "1800", b: "0", i: "0" };

const LEVELS = Array.from({ length: 9 }, (_, level) => `a:lvl${level + 1}pPr`);

/** The text defaults that are copied with elements and slides. Empty if a deck has none. */
export function textDefaults(archive: PackageArchive): string {
  const read = (xml: string) => {
    const span = findElement(xml, "p:defaultTextStyle");
    return span && sliceSpan(xml, span);
  };
  return archive.derive(PRESENTATION_PATH, read) ?? "";
}

/** Applies the `carried` defaults of another deck to a slide or an element. */
export function keepTextDefaults(archive: PackageArchive, xml: string, carried: string | undefined): string {
  const own = textDefaults(archive);
  if (carried === undefined || carried === own) return xml;
  const differing = LEVELS.map((name) => differences(levelOf(carried, name), levelOf(own, name)));
  return replaceElements(xml, "p:sp", (shape) => {
    if (findStartTag(shape, "p:ph")) return shape;
    const paragraphs = findElements(shape, "a:pPr").map((span) => sliceSpan(shape, span));
    const used = new Set([0, ...paragraphs.map((pPr) => intOr(getAttr(pPr, "lvl"), 0))]);
    const stated = [...used].filter((level) => differing[level]).sort();
    if (stated.length === 0) return shape;
    return rewriteElement(shape, "p:txBody", (body) => {
      const listed = ownChild(body, ["a:lstStyle"]) ? body : insertChildAfter(body, ["a:bodyPr"], "<a:lstStyle/>");
      return rewriteChildren(listed, ["a:lstStyle"], (list) =>
        stated.reduce((result, level) => withLevel(result, level, differing[level]), list),
      );
    });
  });
}

type Differences = { readonly paragraph: Attributes; readonly run: Attributes } | undefined;

function levelOf(defaults: string, name: string): string {
  return ownChildXml(defaults, [name]) ?? ownChildXml(defaults, ["a:lvl1pPr"]) ?? "";
}

function differences(carried: string, own: string): Differences {
  const differing = (usual: Attributes, there = "", here = "") =>
    Object.fromEntries(
      Object.entries(usual)
        .map(([name, value]) => [name, getAttr(there, name) ?? value, getAttr(here, name) ?? value] as const)
        .filter(([, before, now]) => before !== now)
        .map(([name, before]) => [name, before]),
    );
  const run = differing(RUN, ownChildXml(carried, ["a:defRPr"]), ownChildXml(own, ["a:defRPr"]));
  const paragraph = differing(PARAGRAPH, carried, own);
  return Object.keys({ ...paragraph, ...run }).length > 0 ? { paragraph, run } : undefined;
}

/** Adds a level to a list style, without replacing what the shape's own style specifies. */
function withLevel(list: string, level: number, differing: Differences): string {
  const name = LEVELS[level];
  if (!name || !differing) return list;
  const listed = ownChild(list, [name]) ? list : insertChildAfter(list, LEVELS.slice(0, level), xmlTag(name, {}));
  return rewriteChildren(listed, [name], (element) => {
    const withRun = ownChild(element, ["a:defRPr"]) ? element : insertChildBefore(element, ["a:extLst"], "<a:defRPr/>");
    const run = rewriteChildren(withRun, ["a:defRPr"], (defRPr) => withMissing(defRPr, differing.run));
    return withMissing(run, differing.paragraph);
  });
}

function withMissing(element: string, attributes: Attributes): string {
  const missing = Object.entries(attributes).filter(([name]) => getAttr(element, name) === undefined);
  return patchAttrs(element, Object.fromEntries(missing));
}

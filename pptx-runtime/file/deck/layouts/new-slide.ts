/**
 * Creates a slide from a layout. It has an empty placeholder for each of the layout's, which inherits everything but
 * its position.
 */

import { findStartTag, xmlTag } from "../../../../ooxml/index.ts";
import type { DeckModel } from "../../model/index.ts";
import { nextSlidePath, type PackageArchive } from "../../package/index.ts";
import { offsetXml } from "../../patch/index.ts";
import { slidePartXml } from "../new-parts.ts";
import { relate } from "../part-relations.ts";
import { registerSlidePart } from "../slide-list.ts";
import { type LayoutPlaceholder, readLayoutPlaceholders } from "./listing.ts";

/**
 * The placeholders whose text shrinks to fit. Slides don't inherit this setting from layouts, so it is written for each
 * text.
 */
const SHRINKING = ["title", "ctrTitle", "subTitle", "body", "obj", ""];

export function placeholderSpXml(slot: Omit<LayoutPlaceholder, "hint">, shapeId: number): string {
  const cNvPr = xmlTag("p:cNvPr", { id: shapeId, name: `ph${slot.idx || "0"}` });
  const ph = xmlTag("p:ph", { type: slot.type || undefined, idx: slot.idx || undefined });
  const bodyPr = xmlTag("a:bodyPr", {}, SHRINKING.includes(slot.type) ? "<a:normAutofit/>" : "");
  return (
    `<p:sp><p:nvSpPr>${cNvPr}<p:cNvSpPr><a:spLocks noGrp="1"/></p:cNvSpPr><p:nvPr>${ph}</p:nvPr></p:nvSpPr>` +
    `<p:spPr><a:xfrm>${offsetXml(slot)}</a:xfrm></p:spPr>` +
    `<p:txBody>${bodyPr}<a:lstStyle/><a:p/></p:txBody></p:sp>`
  );
}

function buildSlideXmlWithPlaceholders(slots: readonly LayoutPlaceholder[]): string {
  return slidePartXml(slots.map((slot, index) => placeholderSpXml(slot, index + 2)).join(""));
}

/** Adds the slide to the package, after the one at `sourceIndex`. Returns its path, and the caller parses it. */
export function prepareInsertSlideWithLayout(
  archive: PackageArchive,
  deck: DeckModel,
  sourceIndex: number,
  layoutPath: string,
): string | null {
  const source = deck.slides[sourceIndex];
  const layoutXml = archive.readText(layoutPath) ?? "";
  if (!source || !findStartTag(layoutXml, "p:sldLayout")) return null;
  const path = nextSlidePath(archive);
  if (!registerSlidePart(archive, path, source.path)) return null;
  archive.writeText(path, buildSlideXmlWithPlaceholders(readLayoutPlaceholders(archive, layoutPath)));
  relate(archive, path, "slideLayout", layoutPath);
  return path;
}

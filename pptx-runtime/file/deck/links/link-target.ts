/**
 * Reads and writes the targets of links. The XML only has a relationship id; the destination is in the slide's
 * relationships.
 */

import { appendRel, relationshipType, resolveTarget } from "../../../../ooxml/index.ts";
import type { OpenedPptx, SlideModel } from "../../model/index.ts";
import { relate } from "../part-relations.ts";
import { spellFarJumps } from "./far-jumps.ts";

export type LinkTarget = { kind: "url"; url: string } | { kind: "slide"; slideIndex: number };

/** The attributes of an `a:hlinkClick`, named like the fields of a run. */
interface LinkReference {
  hyperlinkRId: string;
  hyperlinkAction?: string;
}

const HYPERLINK_REL_TYPE = relationshipType("hyperlink");
const SLIDE_REL_TYPE = relationshipType("slide");
const SLDJUMP_ACTION = "ppaction://hlinksldjump";

/** A link as the text in a run's `hyperlink`. */
export function encodeRunLink(target: LinkTarget): string {
  return target.kind === "slide" ? `slide:${target.slideIndex}` : target.url;
}

export function decodeRunLink(text: string): LinkTarget | null {
  const position = /^slide:(\d+)$/.exec(text)?.[1];
  if (position !== undefined) return { kind: "slide", slideIndex: Number(position) };
  return text ? { kind: "url", url: text } : null;
}

/**
 * Adds the relationship of a link to the slide. Returns null, without writing anything, for a link to a slide that
 * doesn't exist.
 */
export function addLinkRelationship(
  { deck, archive }: OpenedPptx,
  slide: SlideModel,
  target: LinkTarget,
): LinkReference | null {
  if (target.kind === "url") {
    const rel = { type: HYPERLINK_REL_TYPE, target: target.url, external: true };
    return { hyperlinkRId: appendRel(archive, slide.path, rel) };
  }
  const destination = deck.slides[target.slideIndex];
  if (!destination) return null;
  const hyperlinkRId = relate(archive, slide.path, "slide", destination.path);
  spellFarJumps(archive, slide.path, deck.slides.length);
  return { hyperlinkRId, hyperlinkAction: SLDJUMP_ACTION };
}

export function resolveLink({ deck, archive }: OpenedPptx, slide: SlideModel, rId: string): LinkTarget | null {
  const rel = archive.readRels(slide.path).get(rId);
  if (rel?.type === HYPERLINK_REL_TYPE) return { kind: "url", url: rel.target };
  if (rel?.type !== SLIDE_REL_TYPE) return null;
  const destination = resolveTarget(slide.path, rel.target);
  const slideIndex = deck.slides.findIndex(({ path }) => path === destination);
  return slideIndex < 0 ? null : { kind: "slide", slideIndex };
}

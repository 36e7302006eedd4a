/** Updates the `hyperlink` of runs when the slide list changes, since it refers to slides by position. */
import { deepCopy } from "../../../../shared/index.ts";
import { type OpenedPptx, type RunModel, type SlideModel, textBodies } from "../../model/index.ts";
import { relatedParts } from "../part-relations.ts";
import { spellFarJumps } from "./far-jumps.ts";
import { encodeRunLink, resolveLink } from "./link-target.ts";

/** Replaces slides that have outdated links by copies, since earlier states of the deck may share their records. */
export function refreshSlideJumps(opened: OpenedPptx): void {
  const { slides } = opened.deck;
  for (const [index, slide] of slides.entries()) {
    if (relatedParts(opened.archive, slide.path, "slide").length === 0) continue;
    spellFarJumps(opened.archive, slide.path, slides.length);
    if (outdatedLinks(opened, slide).length === 0) continue;
    const copy = { ...slide, elements: deepCopy(slide.elements) };
    for (const { run, hyperlink } of outdatedLinks(opened, copy)) run.hyperlink = hyperlink;
    slides[index] = copy;
  }
}

function outdatedLinks(opened: OpenedPptx, slide: SlideModel): { run: RunModel; hyperlink: string }[] {
  const paragraphs = slide.elements.flatMap(textBodies).flatMap((text) => text.paragraphs);
  return paragraphs
    .flatMap(({ runs }) => runs)
    .flatMap((run) => {
      const target = run.hyperlinkRId && resolveLink(opened, slide, run.hyperlinkRId);
      const hyperlink = target && encodeRunLink(target);
      return hyperlink && hyperlink !== run.hyperlink ? { run, hyperlink } : [];
    });
}

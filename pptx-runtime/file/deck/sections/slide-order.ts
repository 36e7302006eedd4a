/** Moves slides and whole sections. The slide list, the deck's model and the sections are updated together. */
import { clamp } from "../../../../shared/index.ts";
import type { OpenedPptx } from "../../model/index.ts";
import { refreshSlideJumps } from "../links/slide-jumps.ts";
import { reorderSlideEntries } from "../slide-list.ts";
import { sectionLayout, storeSections } from "./section-edits.ts";
import { type SectionInfo, setSections } from "./section-list.ts";
import { range } from "./section-ranges.ts";

/**
 * Exchanges a section and its slides with the neighbouring one. Null, without writing anything, if there is none on
 * that side.
 */
export function moveSection(opened: OpenedPptx, id: string, direction: "up" | "down"): SectionInfo[] | null {
  const { lead, sections } = sectionLayout(opened);
  const from = sections.findIndex((section) => section.id === id);
  const to = direction === "up" ? from - 1 : from + 1;
  if (from < 0 || !sections[to]) return null;
  sections.splice(to, 0, ...sections.splice(from, 1));
  if (!reorderSlides(opened, [...lead, ...sections.flatMap(({ slideIndices }) => slideIndices)])) return null;
  let next = lead.length;
  for (const section of sections) section.slideIndices = section.slideIndices.map(() => next++);
  return storeSections(opened, sections);
}

/** Moves a slide. It becomes part of the section of the slide after it, or of the one before it if it is the last. */
export function moveSlide(opened: OpenedPptx, from: number, toIndex: number): boolean {
  const { slides } = opened.deck;
  const to = clamp(Math.trunc(toIndex), 0, slides.length - 1);
  if (!slides[from] || !slides[to] || to === from) return false;
  const { lead, sections } = sectionLayout(opened);
  if (!reorderSlides(opened, range(0, slides.length).toSpliced(from, 1).toSpliced(to, 0, from))) return false;
  if (sections.length === 0) return true;

  const owners = [
    ...lead.map(() => undefined),
    ...sections.flatMap((section) => section.slideIndices.map(() => section)),
  ];
  owners.splice(from, 1);
  owners.splice(to, 0, owners[Math.min(to, owners.length - 1)]);
  for (const section of sections) section.slideIndices = [];
  owners.forEach((section, index) => {
    section?.slideIndices.push(index);
  });
  setSections(opened, sections);
  return true;
}

/** Reorders the slides. `order` has their old positions. */
function reorderSlides(opened: OpenedPptx, order: readonly number[]): boolean {
  const { deck, archive } = opened;
  if (!reorderSlideEntries(archive, order)) return false;
  deck.slides = order.flatMap((index) => deck.slides[index] ?? []);
  refreshSlideJumps(opened);
  return true;
}

/** Moving slides and whole sections. The slide list, the deck model and the sections stay in step. */
import { clamp } from "../../../../shared/index.ts";
import type { OpenedPptx } from "../../model/index.ts";
import { refreshSlideJumps } from "../links/slide-jumps.ts";
import { reorderSlideEntries } from "../slide-list.ts";
import { sectionLayout, storeSections } from "./section-edits.ts";
import { type SectionInfo, setSections } from "./section-list.ts";
import { range } from "./section-ranges.ts";

/** Swaps a section, with its slides, and its neighbour; null, with nothing written, when it has none on that side. */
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

/** The slide joins the section of the slide that then follows it, or, as the last, of the one before it. */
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

/** `order` holds each slide's old position. */
function reorderSlides(opened: OpenedPptx, order: readonly number[]): boolean {
  const { deck, archive } = opened;
  if (!reorderSlideEntries(archive, order)) return false;
  deck.slides = order.flatMap((index) => deck.slides[index] ?? []);
  refreshSlideJumps(opened);
  return true;
}

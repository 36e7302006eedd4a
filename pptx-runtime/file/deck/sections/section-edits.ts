/** Adds, renames and removes sections. The functions return the new list, or null if nothing was written. */
import type { OpenedPptx } from "../../model/index.ts";
import { getSections, type NewSection, type SectionInfo, setSections } from "./section-list.ts";
import { normalizeSections, type SectionLayout } from "./section-ranges.ts";

export function sectionLayout(opened: OpenedPptx): SectionLayout {
  return normalizeSections(getSections(opened), opened.deck.slides.length);
}

export function storeSections(opened: OpenedPptx, sections: readonly NewSection[]): SectionInfo[] {
  setSections(opened, sections);
  return getSections(opened);
}

/** Starts a section at a slide. It includes all slides up to the next section. */
export function addSection(opened: OpenedPptx, slideIndex: number, name: string): SectionInfo[] | null {
  if (!opened.deck.slides[slideIndex]) return null;
  const { lead, sections } = sectionLayout(opened);
  const before = (indices: number[]) => indices.filter((index) => index < slideIndex);
  const added = (indices: number[]) => ({ name, slideIndices: indices.filter((index) => index >= slideIndex) });

  if (sections.length === 0 && slideIndex > 0) {
    return storeSections(opened, [{ name: "Default Section", slideIndices: before(lead) }, added(lead)]);
  }
  if (lead.includes(slideIndex)) return storeSections(opened, [added(lead), ...sections]);
  const split = (section: SectionInfo): NewSection[] =>
    section.slideIndices.includes(slideIndex)
      ? [{ ...section, slideIndices: before(section.slideIndices) }, added(section.slideIndices)]
      : [section];
  return storeSections(opened, sections.flatMap(split));
}

export function renameSection(opened: OpenedPptx, id: string, name: string): SectionInfo[] | null {
  const sections = getSections(opened);
  const section = sections.find((candidate) => candidate.id === id);
  if (!section) return null;
  section.name = name;
  return storeSections(opened, sections);
}

/** Removes a section. Its slides become part of the previous section, or of the next one if it was the first. */
export function removeSection(opened: OpenedPptx, id: string): SectionInfo[] | null {
  const { sections } = sectionLayout(opened);
  const index = sections.findIndex((section) => section.id === id);
  if (index < 0) return null;
  const orphans = sections.splice(index, 1).flatMap(({ slideIndices }) => slideIndices);
  if (index > 0) sections[index - 1]?.slideIndices.push(...orphans);
  else sections[0]?.slideIndices.unshift(...orphans);
  return storeSections(opened, sections);
}

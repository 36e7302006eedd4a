/** Reads and writes the deck's sections. The presentation part has them in an extension with the slide ids of each. */

import {
  findElement,
  findElements,
  getAttr,
  insertChildBefore,
  ownChild,
  ownChildren,
  PRESENTATION_2010_NS,
  rewriteChildren,
  rewriteElement,
  xmlTag,
} from "../../../../ooxml/index.ts";
import type { OpenedPptx } from "../../model/index.ts";
import { PRESENTATION_PATH } from "../../package/index.ts";
import { newGuid } from "../../xml/index.ts";
import { readSlideEntries } from "../slide-list.ts";

export interface SectionInfo {
  id: string;
  name: string;
  /** Positions in the deck, from 0. */
  slideIndices: number[];
}

/** A section without an id is given a new one. */
export type NewSection = Omit<SectionInfo, "id"> & { id?: string };

const SECTION_EXT_URI = "{521415D9-36F7-43E2-AB2F-B90AF26B5E84}";

/** The entries of the slide list that name a slide of the deck. */
function deckEntries({ deck, archive }: OpenedPptx): { sldId: string; rId: string; deckIndex: number }[] {
  const positions = new Map(deck.slides.map((slide, index) => [slide.path, index]));
  return readSlideEntries(archive).flatMap(({ sldId, rId, path }) => {
    const deckIndex = path === undefined ? undefined : positions.get(path);
    return deckIndex === undefined || !sldId ? [] : [{ sldId, rId, deckIndex }];
  });
}

/** Reads the sections as they are stored, without slides that are no longer in the deck. */
export function getSections(opened: OpenedPptx): SectionInfo[] {
  const xml = opened.archive.readText(PRESENTATION_PATH) ?? "";
  const list = findElement(xml, "p14:sectionLst");
  if (!list) return [];
  const entries = deckEntries(opened);
  // Some programs refer to slides by relationship id. If both match, the slide id counts.
  const positions = new Map([
    ...entries.map(({ rId, deckIndex }) => [rId, deckIndex] as const),
    ...entries.map(({ sldId, deckIndex }) => [sldId, deckIndex] as const),
  ]);
  return findElements(xml, "p14:section", list.innerStart, list.innerEnd).map((section) => ({
    id: getAttr(xml, "id", section.start) ?? newGuid(),
    name: getAttr(xml, "name", section.start) ?? "",
    slideIndices: findElements(xml, "p14:sldId", section.innerStart, section.innerEnd).flatMap(
      ({ start }) => positions.get(getAttr(xml, "id", start) ?? "") ?? [],
    ),
  }));
}

/** Replaces the stored list. An empty one removes it. Indexes without a slide are ignored. */
export function setSections(opened: OpenedPptx, sections: readonly NewSection[]): void {
  const xml = opened.archive.readText(PRESENTATION_PATH);
  if (!xml) return;
  const extension = sections.length > 0 ? sectionExtensionXml(opened, sections) : "";
  const written = rewriteElement(xml, "p:presentation", (root) => withSectionExtension(root, extension));
  opened.archive.writeText(PRESENTATION_PATH, written);
}

function sectionExtensionXml(opened: OpenedPptx, sections: readonly NewSection[]): string {
  const slideIds = new Map(deckEntries(opened).map(({ deckIndex, sldId }) => [deckIndex, sldId]));
  const sectionXml = ({ id, name, slideIndices }: NewSection) => {
    const members = slideIndices.flatMap((index) => slideIds.get(index) ?? []);
    const list = xmlTag("p14:sldIdLst", {}, members.map((sldId) => xmlTag("p14:sldId", { id: sldId })).join(""));
    return xmlTag("p14:section", { name, id: id || newGuid() }, list);
  };
  const list = xmlTag("p14:sectionLst", { "xmlns:p14": PRESENTATION_2010_NS }, sections.map(sectionXml).join(""));
  return xmlTag("p:ext", { uri: SECTION_EXT_URI }, list);
}

/**
 * Writes the section extension. Only the root's own extension list counts: a slide's or a master's entry may have one
 * too.
 */
function withSectionExtension(root: string, extension: string): string {
  if (!ownChild(root, ["p:extLst"]))
    return extension ? insertChildBefore(root, [], xmlTag("p:extLst", {}, extension)) : root;
  return rewriteChildren(root, ["p:extLst"], (list) => {
    const others = rewriteChildren(list, ["p:ext"], (ext) => (ownChild(ext, ["p14:sectionLst"]) ? "" : ext));
    const rewritten = insertChildBefore(others, [], extension);
    return ownChildren(rewritten).length > 0 ? rewritten : "";
  });
}

/**
 * Restores the links to a slide, such as those of buttons and tables of contents. They are removed when the slide is
 * deleted, so its copy in the clipboard has them too.
 */
import {
  findElement,
  findElements,
  getAttr,
  innerXml,
  insertAt,
  insertChildAfter,
  insertChildBefore,
  ownChild,
  ownChildren,
  relsLeadingTo,
  removeChildren,
  rewriteChildren,
  rewriteSpans,
  type Span,
  setAttr,
  sliceSpan,
  sourcePartForRels,
} from "../../../../ooxml/index.ts";
import { groupBy } from "../../../../shared/index.ts";
import { cleanupSupersededSlideResources, partXml } from "../../document/index.ts";
import type { OpenedPptx } from "../../model/index.ts";
import { parseSlideFromArchive } from "../../slides/index.ts";
import { relate } from "../part-relations.ts";
import { presentSlide, slideName } from "../slide-list.ts";
import { refreshSlideJumps } from "./slide-jumps.ts";

/** The original path of a copied slide, and the links to it from other slides. */
export interface SlidePlace {
  readonly path: string;
  readonly jumps: readonly Jump[];
}

interface Jump {
  readonly partPath: string;
  /** The name of the `Holder` that has the link. */
  readonly holder: string;
  readonly tag: JumpTag;
  readonly xml: string;
  /** The position among the holder's elements of this kind. */
  readonly position: number;
}

/** An element that can contain links to slides: an object, a text run, or the list of a custom show. */
interface Holder extends Span {
  /** Identifies an object, or a text by its content and the object that has it, even if it was moved. */
  readonly name: string;
}

const LIST_ENTRY = "p:sld";
const JUMP_TAGS = ["a:hlinkClick", "a:hlinkHover", "a:hlinkMouseOver", LIST_ENTRY] as const;
type JumpTag = (typeof JUMP_TAGS)[number];

const OBJECT = "p:cNvPr";
const HOLDER_TAGS = [OBJECT, "a:r", "a:fld", "p:sldLst"];

export function placeOf(opened: OpenedPptx, path: string): SlidePlace {
  const others = [...opened.archive.entries.keys()]
    .flatMap((entry) => sourcePartForRels(entry) ?? [])
    .filter((part) => part !== path);
  return { path, jumps: others.flatMap((partPath) => jumpsFrom(opened, partPath, path)) };
}

function jumpsFrom(opened: OpenedPptx, partPath: string, slidePath: string): Jump[] {
  const ids = relsLeadingTo(opened.archive, partPath, slidePath).map(({ id }) => id);
  const xml = ids.length > 0 ? partXml(opened, partPath) : "";
  return holdersIn(xml).flatMap((span) => {
    const holder = sliceSpan(xml, span);
    return JUMP_TAGS.flatMap((tag) =>
      findElements(holder, tag)
        .map((jump, position) => ({ partPath, holder: span.name, tag, xml: sliceSpan(holder, jump), position }))
        .filter((jump) => ids.includes(getAttr(jump.xml, "r:id") ?? "")),
    );
  });
}

function holdersIn(xml: string): Holder[] {
  const alike = new Map<string, number>();
  let object = "";
  return HOLDER_TAGS.flatMap((tag) => findElements(xml, tag))
    .sort((a, b) => a.start - b.start)
    .map(({ name: tag, start, end }) => {
      const isObject = tag === OBJECT;
      const looks = isObject ? `#${getAttr(xml, "id", start)}` : `${object} ${wordsOf(xml.slice(start, end))}`;
      alike.set(looks, (alike.get(looks) ?? 0) + 1);
      const name = `${looks} ${alike.get(looks)}`;
      if (isObject) object = name;
      return { name, start, end };
    });
}

function wordsOf(run: string): string {
  const text = findElement(run, "a:t");
  return text ? innerXml(run, text) : "";
}

/**
 * Lets a pasted slide replace the copied one, unless this deck still has that. Its links are restored, except in texts
 * that were changed and at objects that have another link now.
 */
export function takePlace(
  opened: OpenedPptx,
  { path, jumps }: SlidePlace,
  slidePath: string,
  openingId: string | undefined,
): void {
  const { archive } = opened;
  if (presentSlide(archive, path, openingId)) return;
  archive.movedSlides = new Map([...archive.movedSlides, [slideName(archive, path, openingId), slidePath]]);
  for (const [partPath, own] of groupBy(jumps, (jump) => jump.partPath)) {
    // In the same deck, all parts can have links to the slide. In another one, only slides that were copied together
    // with it can.
    const present = presentSlide(archive, partPath, openingId) ?? slideName(archive, partPath, openingId);
    if (archive.has(present)) restoreJumps(opened, present, own, slidePath);
  }
  refreshSlideJumps(opened);
}

function restoreJumps(opened: OpenedPptx, partPath: string, jumps: readonly Jump[], slidePath: string): void {
  const { archive, deck } = opened;
  const xml = partXml(opened, partPath);
  // If a slide is pasted before the one to which it is linked, the link refers to the slide itself until then.
  const waiting = relsLeadingTo(archive, partPath, partPath).map(({ id }) => id);
  const isFree = (holder: string, tag: JumpTag) =>
    tag === LIST_ENTRY ||
    findElements(holder, tag).every(({ start }) => waiting.includes(getAttr(holder, "r:id", start) ?? ""));
  const leadingThere = () =>
    relsLeadingTo(archive, partPath, slidePath)[0]?.id ?? relate(archive, partPath, "slide", slidePath);

  const holders = holdersIn(xml);
  const restored = rewriteSpans(xml, holders, (text, index) =>
    jumps
      .filter(({ holder, tag }) => holder === holders[index]?.name && isFree(text, tag))
      .reduce((holder, jump) => withJump(holder, { ...jump, xml: setAttr(jump.xml, "r:id", leadingThere()) }), text),
  );
  if (restored === xml) return;
  const index = deck.slides.findIndex(({ path }) => path === partPath);
  const slide = deck.slides[index];
  if (slide) cleanupSupersededSlideResources(opened, slide, xml, restored);
  archive.writeText(partPath, restored);
  if (slide) deck.slides[index] = parseSlideFromArchive(archive, partPath) ?? slide;
}

function withJump(holder: string, { tag, xml, position }: Jump): string {
  if (tag === LIST_ENTRY) {
    const next = ownChildren(holder)[position];
    return next ? insertAt(holder, next.start, xml) : insertChildBefore(holder, [], xml);
  }
  const later = [...JUMP_TAGS.slice(JUMP_TAGS.indexOf(tag) + 1), "a:rtl", "a:extLst"];
  const link = (parent: string) => insertChildBefore(removeChildren(parent, [tag]), later, xml);
  if (holder.startsWith(`<${OBJECT}`)) return link(holder);
  const run = ownChild(holder, ["a:rPr"]) ? holder : insertChildAfter(holder, [], "<a:rPr/>");
  return rewriteChildren(run, ["a:rPr"], link);
}

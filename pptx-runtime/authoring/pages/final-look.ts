/**
 * Checks how a new page looks beside the deck's others. The findings don't break the rules of the layout audit, but a
 * careful reader would notice them.
 */
import { roundTo } from "../../../shared/index.ts";
import {
  bottomOf,
  collectNodeInfos,
  hasText,
  latinLength,
  median,
  type NodeInfo,
  nodeIndex,
  rightOf,
} from "../../analysis/index.ts";
import { HEADING_TYPES } from "../../file/portable.ts";
import type { PxRect, RenderNode, RenderSlide } from "../../render/index.ts";
import { isShapeNode, textFrameBounds } from "../../text-fit/portable.ts";
import { drawnTitle } from "../habits/model-page.ts";
import { isAtMargin, placeholderOf, sharedElements, usualPlaces } from "../habits/page-frame.ts";
import { textNodes } from "../node-ops.ts";

/**
 * The limits below which a text is reported as hard to read, both of which apply: its size relative to the deck's
 * running text, and its size in points.
 */
const SMALL = { share: 0.6, pt: 12 };
/** In Latin letters: the minimum length of running text. */
const RUNNING_LENGTH = 20;
/** The upper edge of the area for sources and notes, whose text is small, relative to the page's height. */
const NOTES = 0.8;
/** The minimum distance between a text and the page's edge, relative to the page's width. */
const MIN_MARGIN = 0.015;
/**
 * The limits for the gap between the title and an element below it. If the gap is smaller, the element seems to belong
 * to the title.
 */
const GLUED = { share: 0.4, px: 10 };
const PREVIEW_LENGTH = 18;

/** Returns the findings as lines of the layout audit. */
export function strikingTexts(slides: readonly RenderSlide[], slideIndex: number): string[] {
  const slide = slides[slideIndex];
  if (!slide) return [];
  const others = slides.filter((page) => page !== slide);
  const usualPt = median(others.flatMap(runningSizes)) ?? 0;
  const minPt = Math.min(SMALL.pt, SMALL.share * usualPt);
  const usualGap = median(others.flatMap((page) => gapBelowTitle(page)?.px ?? [])) ?? 0;
  const below = gapBelowTitle(slide);
  const nodes = nodeIndex(slide);
  const shared = sharedElements(slides, slideIndex).map(({ id }) => id);
  const inPlace = usualPlaces(slides, slideIndex);
  const texts = textNodes(slide).filter(({ id, groupId }) => !shared.includes(groupId ?? id));
  const findings = texts.flatMap((info) => {
    const { fontSizePt: pt = usualPt, y } = info;
    const isNote = y >= NOTES * slide.heightPx || isAtMargin(info, slide);
    const node = nodes.get(info.id);
    // The position of a title in its template is always accepted. If a single one was moved, titles would jump from
    // page to page.
    const isPlaced = isHeading(node) || inPlace.includes(info.id);
    const distance = isPlaced ? Number.POSITIVE_INFINITY : distanceToEdge(node, info, slide);
    return [
      pt < minPt && !isNote
        ? `Small text: ${named(info)} is set at ${roundTo(pt, 0)} pt, while this deck's running text has ${roundTo(usualPt, 0)} pt`
        : [],
      distance < MIN_MARGIN * slide.widthPx
        ? `Page edge: ${named(info)} comes within ${Math.max(0, roundTo(distance, 0))}px of the page's edge`
        : [],
    ].flat();
  });
  const isGlued = below && below.px < Math.min(GLUED.px, GLUED.share * usualGap);
  const glued = isGlued
    ? [
        `Glued: ${named(below.info)} begins ${Math.max(0, roundTo(below.px, 0))}px below the title, on the deck's other pages ${roundTo(usualGap, 0)}px`,
      ]
    : [];
  return [...findings, ...glued];
}

/** The minimum share of the other pages that have an element, for a new page to need it as well. */
const USUAL = 0.6;
const GROUND = "picture behind it";

/**
 * Lists what a page lacks that most others of the deck have. If it has a title and the usual background, it isn't a
 * blank page, and nothing is reported.
 */
export function missingOfDeck(slides: readonly RenderSlide[], slideIndex: number): string[] {
  const has = (type: string) => (page: RenderSlide) =>
    page.nodes.some((node) => !node.decoration && placeholderOf(node) === type);
  const parts: Record<string, (page: RenderSlide) => boolean> = {
    title: (page) => has("title")(page) || has("ctrTitle")(page),
    "page number": has("sldNum"),
    footer: has("ftr"),
    [GROUND]: ({ background }) => background.kind === "image",
  };
  const slide = slides[slideIndex];
  const others = slides.filter((page) => page !== slide);
  const missing = Object.entries(parts).flatMap(([name, isOn]) =>
    slide && !isOn(slide) && others.length > 0 && others.filter(isOn).length >= USUAL * others.length ? name : [],
  );
  return missing.some((name) => name === "title" || name === GROUND) ? missing : [];
}

export function named({ id, text, type }: NodeInfo): string {
  const words = text.replace(/\s+/g, " ").trim();
  if (!words) return `${id}(${type})`;
  return `${id}"${words.length > PREVIEW_LENGTH ? `${words.slice(0, PREVIEW_LENGTH - 1)}…` : words}"`;
}

function runningSizes(slide: RenderSlide): number[] {
  const nodes = nodeIndex(slide);
  return textNodes(slide)
    .filter(({ id, text }) => latinLength(text) >= RUNNING_LENGTH && !isHeading(nodes.get(id)))
    .flatMap(({ fontSizePt }) => fontSizePt ?? []);
}

function isHeading(node: RenderNode | undefined): boolean {
  return HEADING_TYPES.has(placeholderOf(node) ?? "");
}

/**
 * The distance between a text's words and the nearer side of the page. Members of groups aren't measured: their
 * position is the group's.
 */
function distanceToEdge(node: RenderNode | undefined, { inGroup }: NodeInfo, { widthPx }: RenderSlide): number {
  const words = node && !inGroup && textFrameBounds(node);
  return words ? Math.min(words.x, widthPx - rightOf(words)) : Number.POSITIVE_INFINITY;
}

/**
 * The nearest element below the title, and its distance. With `orDrawn`, the likely title counts on a page without a
 * placeholder for it.
 */
export function gapBelowTitle(slide: RenderSlide, orDrawn = false): { px: number; info: NodeInfo } | undefined {
  const nodes = nodeIndex(slide);
  const infos = collectNodeInfos(slide).filter(({ locked, inGroup }) => !locked && !inGroup);
  const placed = infos.find(({ id }) => placeholderOf(nodes.get(id)) === "title");
  const title = placed ?? (orDrawn ? drawnTitle(slide, infos.filter(hasText)) : undefined);
  const words = title && textFrameBounds(nodes.get(title.id) as RenderNode);
  if (!title || !words) return undefined;
  const gaps = infos
    .filter((info) => info !== title && info.x < rightOf(words) && rightOf(info) > words.x)
    .map((info) => ({ info, px: topOf(nodes.get(info.id), info) - bottomOf(words) }))
    .filter(({ px }) => px > -words.h / 2);
  return gaps.sort((a, b) => a.px - b.px)[0];
}

function topOf(node: RenderNode | undefined, box: PxRect): number {
  const isPlain = node && isShapeNode(node) && node.fill.kind === "none";
  return (isPlain && textFrameBounds(node)?.y) || box.y;
}

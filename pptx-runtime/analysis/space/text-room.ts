/**
 * Calculates how far a text may grow before it runs over something: a visible element around it, or the edge of its
 * card.
 */
import { clamp } from "../../../shared/index.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { collectEntries, decorationLayers, type RunRect, wordRects } from "../audit/entries.ts";
import { THIN_PX, wordCrossed } from "../audit/stray-words.ts";
import {
  areaOf,
  bottomOf,
  intersectionArea,
  liesWithin,
  pageRect,
  rightOf,
  turnedAbout,
  unionRect,
} from "../rectangles.ts";
import { bestBy } from "../tally.ts";
import { isBackdrop } from "./free-region.ts";

/** An element with its visible area: that of a text without a frame is its words. */
interface Thing extends PxRect {
  readonly id: string;
  readonly isPainted: boolean;
  readonly frame: PxRect;
  /** The boxes of single runs. */
  readonly words: readonly RunRect[];
}

/** The elements of a page by their ids for the session. */
export interface Surroundings {
  readonly slide: RenderSlide;
  readonly page: PxRect;
  readonly things: readonly Thing[];
}

/** An element behind at least this share of a text's words is their background. */
const GROUND_SHARE = 0.9;
/** The minimum area of an overlap in square pixels. Less is only the edge of a letter. */
export const TOUCH = 40;
const ESCAPE_PX = 3;
const GAP_PX = 6;
/**
 * The maximum distance between words that are beside each other, in pixels. For smaller text, it is the height of a
 * line.
 */
const MAX_GAP_PX = 32;
/**
 * The share of a line's height that an element has to overlap. With less, it isn't beside the line but beside the next
 * one.
 */
const EDGE_SHARE = 0.25;
/** A text comes no nearer to its card's upper and lower edge than to its sides, or than this. */
const CARD_MARGIN_PX = 8;
/** The usual margin, relative to the page. */
const MARGIN = 0.04;

export function surroundings(slide: RenderSlide): Surroundings {
  const template = decorationLayers(slide).map((layer) => ({ ...layer, text: undefined }));
  const things = [...template, ...collectEntries(slide)].flatMap((layer): Thing[] => {
    const { node, shape, text } = layer;
    if (node.type === "group" || isBackdrop(layer, slide)) return [];
    const isPainted = shape === undefined || shape.fill.kind !== "none" || shape.stroke !== undefined;
    const { x, y, w, h } = layer;
    const turned = (rect: PxRect) => turnedAbout(rect, layer, node.box.rotationDeg);
    const frame = turned({ x, y, w, h });
    const words = text ? wordRects(layer, text).map((word) => ({ ...word, ...turned(word) })) : [];
    const seen = isPainted ? frame : unionRect(words);
    return seen ? [{ ...seen, id: node.sourceId, isPainted, frame, words }] : [];
  });
  return { slide, page: pageRect(slide), things };
}

/** The page turned back about the middle of a turned text's frame, in which its lines run level. */
export function facing(around: Surroundings, frame: PxRect, degrees: number): Surroundings {
  if (degrees === 0) return around;
  const back = (rect: PxRect) => turnedAbout(rect, frame, -degrees);
  const things = around.things.map((thing) => ({
    ...back(thing),
    id: thing.id,
    isPainted: thing.isPainted,
    frame: back(thing.frame),
    words: thing.words.map((word) => ({ ...word, ...back(word) })),
  }));
  return { ...around, page: back(around.page), things };
}

export function wordsBox({ things }: Surroundings, id: string): PxRect | undefined {
  return unionRect(things.find((thing) => thing.id === id)?.words ?? []);
}

/** The elements that a text's words run over, and their card if they leave it. `core` is the area of the old words. */
export function overrunBy({ things }: Surroundings, id: string, core: PxRect, touch = TOUCH): ReadonlySet<string> {
  const words = things.find((thing) => thing.id === id)?.words ?? [];
  const others = things.filter((thing) => thing.id !== id);
  const ground = groundOf(others, core);
  const isMet = (thing: Thing) =>
    isThin(thing)
      ? wordCrossed(thing, words) !== undefined
      : words.some((word) => intersectionArea(word, thing) > touch);
  const met = others.filter((thing) => !bears(thing, core) && isMet(thing));
  const inner = ground && withMargins(ground, core);
  const isOut = inner && words.some((word) => !liesWithin(word, inner, ESCAPE_PX));
  return new Set([...met, ...(isOut ? [ground] : [])].map((thing) => thing.id));
}

/** A card without the margins that `core` kept, as far as these matter. */
function withMargins(card: PxRect, core: PxRect): PxRect {
  const margin = (distance: number) => clamp(distance, 0, CARD_MARGIN_PX);
  const [left, top] = [margin(core.x - card.x), margin(core.y - card.y)];
  const [right, bottom] = [margin(rightOf(card) - rightOf(core)), margin(bottomOf(card) - bottomOf(core))];
  return { x: card.x + left, y: card.y + top, w: card.w - left - right, h: card.h - top - bottom };
}

/** The free room around a text: to the sides that beside `core`, and above and below that of the whole frame. */
export function textRoom({ page, things }: Surroundings, id: string, frame: PxRect, core: PxRect): PxRect {
  const others = things.filter((thing) => thing.id !== id);
  const ground = groundOf(others, core);
  const inTheWay = others.filter((thing) => !bears(thing, core));
  const across = ground ? Math.max(0, Math.min(frame.x - ground.x, rightOf(ground) - rightOf(frame))) : 0;
  const down = ground
    ? Math.max(0, Math.min(frame.y - ground.y, bottomOf(ground) - bottomOf(frame), Math.max(across, CARD_MARGIN_PX)))
    : 0;
  const area = ground
    ? { x: ground.x + across, y: ground.y + down, w: ground.w - 2 * across, h: ground.h - 2 * down }
    : withinMargins(frame, page);
  const wideGap = Math.min(core.h, MAX_GAP_PX);
  const [from, to] = [core.y + EDGE_SHARE * core.h, bottomOf(core) - EDGE_SHARE * core.h];
  const level = inTheWay.filter((thing) => thing.y < to && bottomOf(thing) > from);
  const inColumn = inTheWay.filter((thing) => thing.x < rightOf(frame) && rightOf(thing) > frame.x);
  const left = Math.max(area.x, ...level.flatMap((thing) => (thing.x < core.x ? rightOf(thing) + wideGap : [])));
  const right = Math.min(rightOf(area), ...level.flatMap((thing) => (thing.x > core.x ? thing.x - wideGap : [])));
  const top = Math.max(area.y, ...inColumn.flatMap((thing) => (thing.y < core.y ? endAbove(thing, frame) : [])));
  const bottom = Math.min(
    bottomOf(area),
    ...inColumn.flatMap((thing) => (thing.y > core.y ? endBelow(thing, frame) : [])),
  );
  return { x: left, y: top, w: right - left, h: bottom - top };
}

/** The page without its margins. These are as wide as the usual ones, or as that of the frame if it is narrower. */
function withinMargins(frame: PxRect, page: PxRect): PxRect {
  const margin = (before: number, after: number, length: number) =>
    Math.max(0, Math.min(before, after, MARGIN * length));
  const across = margin(frame.x - page.x, rightOf(page) - rightOf(frame), page.w);
  const down = margin(frame.y - page.y, bottomOf(page) - bottomOf(frame), page.h);
  return { x: page.x + across, y: page.y + down, w: page.w - 2 * across, h: page.h - 2 * down };
}

/**
 * The end of the space above another text. Two texts share the space between their frames, since both of them may grow.
 */
function endBelow({ y, isPainted, frame: other, ...thing }: Thing, frame: PxRect): number {
  const end = bottomOf(frame);
  return isPainted || other.y < end ? y - gapTo(thing) : (other.y + end) / 2;
}

function endAbove({ isPainted, frame: other, ...thing }: Thing, frame: PxRect): number {
  return isPainted || bottomOf(other) > frame.y ? bottomOf(thing) + gapTo(thing) : (bottomOf(other) + frame.y) / 2;
}

function gapTo({ w, h }: Pick<PxRect, "w" | "h">): number {
  return isThin({ w, h }) ? 1 : GAP_PX;
}

function isThin({ w, h }: Pick<PxRect, "w" | "h">): boolean {
  return Math.min(w, h) < THIN_PX;
}

function bears(thing: Thing, core: PxRect): boolean {
  return thing.isPainted && intersectionArea(thing, core) >= GROUND_SHARE * areaOf(core);
}

function groundOf(things: readonly Thing[], core: PxRect): Thing | undefined {
  return bestBy(
    things.filter((thing) => bears(thing, core)),
    (thing) => -areaOf(thing),
  );
}

/**
 * Measures the content area of a deck's pages on their painted images. They show what the file doesn't: a side column
 * in a background picture isn't free, but text may cover a pale watermark.
 */
import { getOrCreate, maxOf } from "../../../shared/index.ts";
import {
  areaOf,
  type BlockRegion,
  bottomOf,
  collectNodeInfos,
  isVacant,
  largestFreeRegion,
  type NodeInfo,
  nodeIndex,
  type PaintPage,
  rightOf,
  unionRect,
} from "../../analysis/index.ts";
import { isFooterType, TITLE_TYPES } from "../../file/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { isShapeNode, textFrameBounds } from "../../text-fit/portable.ts";
import { pictureBeside, reachesEdge } from "./beside-pictures.ts";
import { belongsToTitle, coversOf } from "./model-page.ts";
import { type DeckFrame, deckFrame, placeholderOf, withoutFrame } from "./page-frame.ts";

/** Painted pages are compared in a grid of this many cells, each of a few pixels. */
export const CELLS = { columns: 96, rows: 54 };
/** The minimum number of pages from which a deck's habits can be derived. */
const MIN_PAGES = 4;
/** In a long deck, only the nearest pages are measured. */
const MAX_PAGES = 12;
/**
 * The shares of outliers that are ignored: pages whose content extends further than that of the others, and text on
 * rarely used background colours.
 */
const [FEW, SELDOM] = [0.2, 0.02];
/**
 * The maximum distances between RGB colours: `color` for two that look alike, and `page` for the average difference
 * between two pages with the same background.
 */
const ALIKE = { color: 48, page: 12 };
/** The minimum size of the content area, relative to the page. */
const MIN_ROOM = { w: 0.3, h: 0.25 };

/** The margin that new content keeps, relative to the page, even if the deck's frames extend closer to the edge. */
const MARGIN = 0.03;
/** The distance between the top of a frame and its text, relative to the page's height. */
const INSET = 0.015;

interface MeasuredPage {
  readonly ground: readonly Color[];
  /** A box around all content below the title. Undefined if a large picture takes up part of the page's width. */
  readonly place?: PxRect | undefined;
  /** The cells that this content covers. */
  readonly used: ReadonlySet<number>;
}

export type Color = readonly [red: number, green: number, blue: number];

const grounds = new WeakMap<RenderSlide, { readonly key: string; readonly cells: readonly Color[] }>();

/** The measured content of slides, with the ids of its elements. */
const contents = new WeakMap<RenderSlide, { readonly key: string; readonly page: MeasuredPage }>();

const rooms = new WeakMap<readonly RenderSlide[], Map<number, BlockRegion | undefined>>();

/**
 * The deck's content area on one page. Undefined if too few pages have that page's background, or if pages can't be
 * painted. The result is kept for each state of a deck.
 */
export function paintedContentArea(
  slides: readonly RenderSlide[],
  slideIndex: number,
  paint: PaintPage,
): BlockRegion | undefined {
  const known = getOrCreate(rooms, slides, () => new Map());
  if (!known.has(slideIndex)) known.set(slideIndex, measuredRoom(slides, slideIndex, paint));
  return known.get(slideIndex);
}

function measuredRoom(slides: readonly RenderSlide[], slideIndex: number, paint: PaintPage): BlockRegion | undefined {
  const frame = deckFrame(slides);
  const covers = coversOf(slides);
  const slide = slides[slideIndex];
  const own = slide && measured(slide, frame, paint);
  if (!own) return undefined;
  const distance = (page: RenderSlide) => Math.abs(slides.indexOf(page) - slideIndex);
  const nearest = slides
    .filter((page) => !page.hidden && !covers.has(page))
    .sort((a, b) => distance(a) - distance(b))
    .slice(0, MAX_PAGES);
  const pages = nearest.flatMap((page) => {
    const one = measured(page, frame, paint);
    return one?.place && looksAlike(one.ground, own.ground) ? { ...one, place: one.place } : [];
  });
  if (pages.length < MIN_PAGES) return undefined;

  const places = pages.map(({ place }) => place);
  const at = (edge: (place: PxRect) => number, share: number) => quantile(places.map(edge), share);
  const { widthPx: w, heightPx: h } = slide;
  // New content keeps the margin, even if the deck has content at the page's edge.
  const [left, top] = [at(({ x }) => Math.max(x, MARGIN * w), FEW), at(({ y }) => y, FEW)];
  const right = at((place) => Math.min(rightOf(place), (1 - MARGIN) * w), 1 - FEW);
  const bottom = at(bottomOf, 1 - FEW);
  // Each strip is a pixel smaller, so that it doesn't reach into the next cell.
  const around = [
    { x: 0, y: 0, w: left - 1, h },
    { x: 0, y: 0, w, h: top - 1 },
    { x: right + 1, y: 0, w: w - right - 1, h },
    { x: 0, y: bottom + 1, w, h: h - bottom - 1 },
  ].filter((strip) => strip.w > 0 && strip.h > 0);
  const room = largestFreeRegion(slide, MIN_ROOM, [...around, ...cellsKeptFree(own.ground, pages, slide)]);
  return areaOf(room) > 0 ? room : undefined;
}

/**
 * The cells that the deck keeps free: few pages have content there, and there is hardly any text on backgrounds of
 * their colour.
 */
function cellsKeptFree(ground: readonly Color[], pages: readonly MeasuredPage[], slide: RenderSlide): PxRect[] {
  const uses = new Map<number, number>();
  const behind = new Map<string, { color: Color; count: number }>();
  let all = 0;
  for (const page of pages) {
    for (const cell of page.used) {
      uses.set(cell, (uses.get(cell) ?? 0) + 1);
      const color = page.ground[cell];
      if (!color) continue;
      getOrCreate(behind, color.map((value) => value >> 4).join(), () => ({ color, count: 0 })).count++;
      all++;
    }
  }
  const usual = [...behind.values()].flatMap(({ color, count }) => (count >= SELDOM * all ? [color] : []));
  const [w, h] = [slide.widthPx / CELLS.columns, slide.heightPx / CELLS.rows];
  return ground.flatMap((color, cell) => {
    const isUsed = (uses.get(cell) ?? 0) > FEW * pages.length;
    if (isUsed || usual.some((other) => colorDistance(color, other) <= ALIKE.color)) return [];
    const [column, row] = [cell % CELLS.columns, Math.floor(cell / CELLS.columns)];
    // The boxes are smaller than the cells, so that they don't touch neighbouring cells.
    return { x: (column + 0.25) * w, y: (row + 0.25) * h, w: w / 2, h: h / 2 };
  });
}

function measured(slide: RenderSlide, frame: DeckFrame, paint: PaintPage): MeasuredPage | undefined {
  const nodes = nodeIndex(slide);
  const own = collectNodeInfos(slide).filter(({ locked, inGroup }) => !locked && !inGroup);
  const infos = withoutFrame(slide, own, frame, []).filter(({ id }) => {
    const node = nodes.get(id);
    return node && !isVacant(node) && !node.background;
  });
  const key = infos.map(({ id }) => id).join();
  const known = contents.get(slide);
  if (known?.key === key) return known.page;
  const page = measuredContent(slide, infos, paint);
  if (page) contents.set(slide, { key, page });
  return page;
}

function measuredContent(slide: RenderSlide, infos: readonly NodeInfo[], paint: PaintPage): MeasuredPage | undefined {
  const nodes = nodeIndex(slide);
  const isHeading = ({ id }: { readonly id: string }) => TITLE_TYPES.has(placeholderOf(nodes.get(id)) ?? "");
  const title = infos.find(isHeading) ?? drawnHeading(infos, slide);
  const others = infos.filter(
    (info) =>
      info !== title && !(title && belongsToTitle(info, title)) && !isFooterType(placeholderOf(nodes.get(info.id))),
  );
  // A photograph that extends to the edge of the page doesn't show where text, tables and charts may be.
  const below = others.filter((info) => info.type !== "picture" || !reachesEdge(info, slide));
  const gone = new Set(infos.map(({ id }) => nodes.get(id)));
  const ground = paintedCells({ ...slide, nodes: slide.nodes.filter((node) => !gone.has(node)) }, slide, paint);
  if (!ground) return undefined;
  const seen = below.map((info) => {
    const node = nodes.get(info.id);
    const isBare = node && isShapeNode(node) && node.fill.kind === "none" && !node.stroke;
    const words = isBare ? textFrameBounds(node) : undefined;
    return { ink: words ?? info, reach: words ? reachOf(words, info, slide) : info };
  });
  return {
    ground,
    place: title && !pictureBeside(title, others, slide) ? unionRect(seen.map(({ reach }) => reach)) : undefined,
    used: new Set(seen.flatMap(({ ink }) => cellsUnder(ink, slide))),
  };
}

/** The area that a text can use: from the beginning of its first line to the end of its frame. */
function reachOf(words: PxRect, frame: PxRect, { widthPx, heightPx }: RenderSlide): PxRect {
  const [right, bottom] = [
    Math.min(rightOf(frame), (1 - MARGIN) * widthPx),
    Math.min(bottomOf(frame), (1 - MARGIN) * heightPx),
  ];
  const x = Math.max(frame.x, Math.min(words.x, MARGIN * widthPx));
  const y = Math.max(frame.y, words.y - INSET * heightPx);
  return { x, y, w: Math.max(rightOf(words), right) - x, h: Math.max(bottomOf(words), bottom) - y };
}

function drawnHeading<Info extends PxRect & { readonly text: string; readonly fontSizePt?: number | undefined }>(
  infos: readonly Info[],
  { heightPx }: RenderSlide,
): Info | undefined {
  const largest = maxOf(
    infos.map(({ fontSizePt = 0 }) => fontSizePt),
    0,
  );
  return infos.find(({ text, fontSizePt, y, h }) => text.trim() && fontSizePt === largest && y + h / 2 < heightPx / 4);
}

/** The page's colours in a grid, row by row. `ground` is the slide with only the elements that are painted. */
export function paintedCells(ground: RenderSlide, slide: RenderSlide, paint: PaintPage): readonly Color[] | undefined {
  const key = ground.nodes.map(({ id }) => id).join();
  const known = grounds.get(slide);
  if (known?.key === key) return known.cells;
  const picture = paint(ground, 2 * CELLS.columns);
  if (!picture) return undefined;
  const { width, height, rgba } = picture;
  const cells = Array.from({ length: CELLS.columns * CELLS.rows }, (_, cell): Color => {
    const x = 2 * (cell % CELLS.columns);
    const y = Math.floor((Math.floor(cell / CELLS.columns) * height) / CELLS.rows);
    const spots = [y * width + x, y * width + x + 1, Math.min(y + 1, height - 1) * width + x + 1];
    const mean = (channel: number) => spots.reduce((sum, at) => sum + (rgba[4 * at + channel] ?? 0), 0) / spots.length;
    return [mean(0), mean(1), mean(2)];
  });
  grounds.set(slide, { key, cells });
  return cells;
}

function looksAlike(one: readonly Color[], other: readonly Color[]): boolean {
  const sum = one.reduce((total, color, at) => total + colorDistance(color, other[at] ?? color), 0);
  return sum <= ALIKE.page * one.length;
}

/** The value below which the given share of all values is. */
function quantile(values: readonly number[], share: number): number {
  return values.toSorted((a, b) => a - b)[Math.floor((values.length - 1) * share)] ?? 0;
}

export function colorDistance([r, g, b]: Color, other: Color): number {
  return Math.hypot(r - other[0], g - other[1], b - other[2]);
}

function cellsUnder({ x, y, w, h }: PxRect, { widthPx, heightPx }: RenderSlide): number[] {
  const span = (from: number, length: number, extent: number, count: number) => {
    const first = Math.max(0, Math.floor((from / extent) * count));
    const end = Math.min(count, Math.ceil(((from + length) / extent) * count));
    return Array.from({ length: Math.max(0, end - first) }, (_, at) => first + at);
  };
  const columns = span(x, w, widthPx, CELLS.columns);
  return span(y, h, heightPx, CELLS.rows).flatMap((row) => columns.map((column) => row * CELLS.columns + column));
}

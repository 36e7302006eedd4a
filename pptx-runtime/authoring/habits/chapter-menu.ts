/**
 * Finds menus of the deck's chapters that are typed on each page. The page's own chapter is highlighted: by its
 * letters, by its fill, or by a shape that only this chapter has.
 */
import { getOrCreate } from "../../../shared/index.ts";
import {
  bestBy,
  collectNodeInfos,
  hasText,
  intersectionArea,
  isMostlyBold,
  layoutOf,
  type NodeInfo,
  nodeIndex,
} from "../../analysis/index.ts";
import type { RenderSlide } from "../../render/index.ts";

const MIN_CHAPTERS = 3;
const MAX_NAME_LENGTH = 24;
const SAME_PLACE_PX = 4;
/** The maximum distance between a menu and the edge of the page, relative to the page. */
const MARGIN = 0.16;

export interface Chapter {
  readonly info: NodeInfo;
  readonly name: string;
  readonly isBold: boolean;
  /** The shapes that only this chapter has behind or beside its name, such as a bar. */
  readonly marks: readonly NodeInfo[];
}

/** The chapters of a menu in their order, and the one that is highlighted. */
export interface Menu {
  readonly chapters: readonly Chapter[];
  readonly current: Chapter;
}

const found = new WeakMap<readonly RenderSlide[], readonly (Menu | undefined)[]>();

/** The menu of each page. The result is kept for each state of a deck, like its frame. */
export function chapterMenus(slides: readonly RenderSlide[]): readonly (Menu | undefined)[] {
  return getOrCreate(found, slides, () => {
    const menus = slides.map(menuOf);
    // If the same name is highlighted on every page, it isn't the page's chapter.
    const names = new Set(menus.flatMap((menu) => menu?.current.name ?? []));
    return names.size < 2 ? [] : menus;
  });
}

/** Finds the page's menu: names of the same size in a line along an edge, of which exactly one looks different. */
function menuOf(slide: RenderSlide): Menu | undefined {
  const nodes = nodeIndex(slide);
  const infos = collectNodeInfos(slide).filter(({ locked }) => !locked);
  const texts = infos.flatMap((info) => {
    const name = info.text.trim();
    const layout = layoutOf(nodes.get(info.id));
    const isName = layout && /\p{L}/u.test(name) && !name.includes("\n") && name.length <= MAX_NAME_LENGTH;
    return isName && isAtEdge(info, slide) ? [{ info, name, isBold: isMostlyBold(layout) }] : [];
  });
  const shapes = infos.filter((info) => info.type === "shape" && !hasText(info) && !info.inGroup);
  const menus = texts.flatMap((first) => {
    const names = texts.filter(({ info }) => isSameLine(info, first.info));
    if (names.length < MIN_CHAPTERS) return [];
    const marks = shapes.flatMap((mark) => {
      const [marked, another] = names.filter(({ info }) => isAt(mark, info));
      return marked && !another ? [{ mark, marked }] : [];
    });
    const chapters = names.map((text) => ({
      ...text,
      marks: marks.flatMap(({ mark, marked }) => (marked === text ? mark : [])),
    }));
    const looks = chapters.map(lookOf);
    const [current, another] = chapters.filter((_, at) => looks.filter((look) => look === looks[at]).length === 1);
    return current && !another && new Set(looks).size === 2 ? [{ chapters, current }] : [];
  });
  return bestBy(menus, ({ chapters }) => chapters.length);
}

function lookOf({ info, isBold, marks }: Chapter): string {
  const shapes = marks.map(({ x, y, fill }) => [Math.round(x - info.x), Math.round(y - info.y), fill]);
  return JSON.stringify([info.fill, info.textColor, isBold, shapes]);
}

/** Tells whether a shape is behind a name, or touches it, like a line below. */
function isAt(mark: NodeInfo, { x, y, w, h }: NodeInfo): boolean {
  const around = { x: x - SAME_PLACE_PX, y: y - SAME_PLACE_PX, w: w + 2 * SAME_PLACE_PX, h: h + 2 * SAME_PLACE_PX };
  return intersectionArea(mark, around) > 0;
}

function isSameLine(one: NodeInfo, other: NodeInfo): boolean {
  const isNear = (a: number, b: number) => Math.abs(a - b) <= SAME_PLACE_PX;
  return isNear(one.h, other.h) && (isNear(one.y, other.y) || (isNear(one.x, other.x) && isNear(one.w, other.w)));
}

function isAtEdge({ x, y, w, h }: NodeInfo, { widthPx, heightPx }: RenderSlide): boolean {
  const [across, down] = [(x + w / 2) / widthPx, (y + h / 2) / heightPx];
  return Math.min(across, 1 - across, down, 1 - down) <= MARGIN;
}

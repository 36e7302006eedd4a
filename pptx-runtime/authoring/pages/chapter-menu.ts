/** Updates menus of the deck's chapters that are typed on each page, with the page's own chapter highlighted. */
import { bestBy, collectNodeInfos, isMostlyBold, layoutOf, type NodeInfo, nodeIndex } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { RenderSlide } from "../../render/index.ts";
import { nodeOp } from "../node-ops.ts";

const MIN_CHAPTERS = 3;
const MAX_NAME_LENGTH = 24;
const SAME_PLACE_PX = 4;
/** In shares of the page: the greatest distance of a menu from the page's edge. */
const MARGIN = 0.16;

interface Chapter {
  readonly info: NodeInfo;
  readonly name: string;
  readonly isBold: boolean;
  readonly look: string;
}

/** A menu's chapters in their order, and the highlighted one. */
interface Menu {
  readonly chapters: readonly Chapter[];
  readonly current: Chapter;
}

/** The ops that highlight the new page's chapter in a copied menu, and a notice if the chapter can't be determined. */
export function withChapterHighlighted(
  slides: readonly RenderSlide[],
  { copied, place, title }: { readonly copied: number; readonly place: number; readonly title: string },
): { readonly ops: OpRecord[]; readonly notices: string[] } {
  const menus = slides.map(menuOf);
  const menu = menus[copied];
  // If the same name is highlighted on every page, it isn't the page's chapter.
  const names = new Set(menus.flatMap((each) => each?.current.name ?? []));
  if (!menu || names.size < 2) return { ops: [], notices: [] };
  const before = menus.slice(0, place).findLast((each) => each)?.current.name;
  const after = menus.slice(place).find((each) => each)?.current.name;
  const titled = menu.chapters.filter(({ name }) => title.includes(name) || (title && name.includes(title)));
  const known = titled.length === 1 ? titled[0]?.name : before === after ? before : undefined;
  const name = known ?? before ?? menu.current.name;
  const chapter = menu.chapters.find((each) => each.name === name);
  const notices =
    known === undefined
      ? [
          `The menu sets off "${name}", as on the page before. If the new page begins another chapter, set that off instead.`,
        ]
      : [];
  // Chapters may have colours of their own.
  const like = menus.find((each) => each?.current.name === name)?.current ?? menu.current;
  const ops =
    !chapter || chapter === menu.current ? [] : [...dressed(menu.current, chapter), ...dressed(chapter, like)];
  return { ops, notices };
}

/** Finds the page's menu: names of the same size in a line along an edge, of which exactly one looks different. */
function menuOf(slide: RenderSlide): Menu | undefined {
  const nodes = nodeIndex(slide);
  const texts = collectNodeInfos(slide).flatMap((info): Chapter[] => {
    const { text, fill, textColor, locked } = info;
    const name = text.trim();
    const layout = layoutOf(nodes.get(info.id));
    if (locked || !layout || !/\p{L}/u.test(name) || name.includes("\n") || name.length > MAX_NAME_LENGTH) return [];
    const isBold = isMostlyBold(layout);
    return [{ info, name, isBold, look: [fill, textColor, isBold].join(" ") }];
  });
  const menus = texts.flatMap((first) => {
    const isInLine = ({ info }: Chapter) => isSameLine(info, first.info) && isAtEdge(info, slide);
    const chapters = texts.filter(isInLine);
    const setOff = chapters.filter(({ look }) => chapters.filter((other) => other.look === look).length === 1);
    const [current, another] = setOff;
    const looks = new Set(chapters.map(({ look }) => look));
    return current && !another && looks.size === 2 && chapters.length >= MIN_CHAPTERS ? [{ chapters, current }] : [];
  });
  return bestBy(menus, ({ chapters }) => chapters.length);
}

function isSameLine(one: NodeInfo, other: NodeInfo): boolean {
  const isNear = (a: number, b: number) => Math.abs(a - b) <= SAME_PLACE_PX;
  return isNear(one.h, other.h) && (isNear(one.y, other.y) || (isNear(one.x, other.x) && isNear(one.w, other.w)));
}

function isAtEdge({ x, y, w, h }: NodeInfo, { widthPx, heightPx }: RenderSlide): boolean {
  const [across, down] = [(x + w / 2) / widthPx, (y + h / 2) / heightPx];
  return Math.min(across, 1 - across, down, 1 - down) <= MARGIN;
}

function dressed({ info }: Chapter, like: Chapter): OpRecord[] {
  const { textColor: color, fontSizePt, fill } = like.info;
  const font = {
    ...(color && { color }),
    ...(fontSizePt !== info.fontSizePt && fontSizePt && { fontSizePt }),
    bold: like.isBold,
  };
  return [
    nodeOp("setFont", 0, info, { font }),
    ...(fill === info.fill ? [] : [nodeOp("setFill", 0, info, { fill: fill ?? "none" })]),
  ];
}

/** The looks that texts need in a layout's placeholders to match those of the deck's pages. */
import { contrastRatio, luminance } from "../../../ooxml/drawing/portable.ts";
import {
  centreInside,
  collectNodeInfos,
  hasText,
  hex6,
  isReadableIn,
  layoutOf,
  type NodeInfo,
  nodeIndex,
} from "../../analysis/index.ts";
import type { RenderSlide } from "../../render/index.ts";
import type { PageLook } from "../drawn/open-looks.ts";
import type { RunLooks } from "../drawn/sent-texts.ts";
import { placeholderOf } from "../habits/page-frame.ts";
import { isTitle, TEXT_TYPES } from "../habits/text-places.ts";
import type { NewPageDeck } from "./starting-page.ts";

/** The contrast at which large letters can be read. */
const READABLE = 3;
/** How much larger a title is than running text, in a deck that shows none. */
export const TITLE_SCALE = 1.4;
/** In shares of the deck's running text. A layout with smaller type names no size, and shows the program's default. */
const MIN_SHARE = 0.75;

/** The deck's pages may give their texts other looks than the layout does, whose own may not even be readable there. */
export function looksOn(
  empty: RenderSlide | undefined,
  role: "title" | "body",
  house: PageLook,
  likeTitle?: NodeInfo,
): RunLooks {
  const samples = empty ? collectNodeInfos(empty).filter(({ locked }) => !locked) : [];
  const nodes = empty && nodeIndex(empty);
  const isFor = ({ id }: NodeInfo) => {
    const type = placeholderOf(nodes?.get(id));
    return type !== undefined && (role === "title" ? isTitle(type) : TEXT_TYPES.includes(type));
  };
  const sample = samples.find((info) => isFor(info) && hasText(info));
  const { textColor, fontSizePx } = sample ?? {};
  const least = Math.round(TITLE_SCALE * house.bodyPx);
  // Some programs write layouts without sample texts, which then tell no looks.
  if (!empty || !sample || !textColor || !fontSizePx) {
    const color = empty && hasOwnInk(empty, samples.find(isFor), house) ? undefined : house.detail.color;
    return role === "title"
      ? { color: likeTitle?.textColor ?? color, fontSize: likeTitle?.fontSizePx ?? least }
      : { color, fontSize: Math.round(house.bodyPx) };
  }
  // The text may stand on a band, and not on the page's background.
  const isReadable = isReadableIn(empty, sample.id, textColor);
  if (role === "body")
    return {
      color: isReadable ? undefined : house.detail.color,
      fontSize: fontSizePx < MIN_SHARE * house.bodyPx ? Math.round(house.bodyPx) : undefined,
    };
  return {
    color:
      likeTitle?.textColor === textColor || (!likeTitle && isReadable)
        ? undefined
        : (likeTitle?.textColor ?? house.detail.color),
    fontSize: fontSizePx < house.bodyPx ? (likeTitle?.fontSizePx ?? least) : undefined,
  };
}

/** Some programs write a template's bullets only into the master's sample text, from which pages don't inherit them. */
export function hasBulletsInMasterOnly({ layouts, layoutPage }: NewPageDeck, layoutPath: string | undefined): boolean {
  const master = layouts.find(({ path }) => path === layoutPath)?.masterPath;
  const firstLineOn = (path: string | undefined) => {
    const nodes = (path && layoutPage?.(path)?.nodes) || [];
    return layoutOf(nodes.find((node) => TEXT_TYPES.includes(placeholderOf(node) ?? "none")))?.lines[0];
  };
  const line = firstLineOn(layoutPath);
  const isBare = line?.runs.every(({ text }) => !text) && !line.indentPx && !line.marLPx;
  return isBare === true && firstLineOn(master)?.runs.some(({ isBullet }) => isBullet) === true;
}

/** Tells whether an empty placeholder has a text colour of its own that can be seen there. Black is only the default. */
function hasOwnInk(empty: RenderSlide, place: NodeInfo | undefined, { background }: PageLook): boolean {
  const color = place && hex6(layoutOf(nodeIndex(empty).get(place.id))?.lines[0]?.emptyLook?.color);
  if (!color || color === "#000000") return false;
  return isSeenAt(place, color, empty, background);
}

/** Titles often stand on a band of their own. */
export function isSeenAt(place: NodeInfo, color: string, page: RenderSlide, background: string): boolean {
  const band = collectNodeInfos(page).findLast(
    ({ id, fill, ...box }) => id !== place.id && fill && centreInside(place, box),
  );
  return contrastRatio(color, luminance(band?.fill ?? background) ?? 1) >= READABLE;
}

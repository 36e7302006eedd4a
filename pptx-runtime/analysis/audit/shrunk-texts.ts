/**
 * Finds texts that have become noticeably smaller than before, compared with other texts and with the following pages,
 * and texts that should have become larger, but didn't.
 */
import { maxOf, sumOf } from "../../../shared/index.ts";
import type { RenderSlide } from "../../render/index.ts";
import { nodeIndex } from "../reading/node-ids.ts";
import { collectNodeInfos, editable, hasText, type NodeInfo } from "../reading/node-infos.ts";
import { layoutOf } from "../reading/node-text.ts";
import { likeliestTitle } from "../style/title.ts";
import { widestWord } from "./text-overflow.ts";

/**
 * The minimum font size at which texts aren't noticeably smaller, relative to their full size. The limit for titles is
 * higher, because they are compared from page to page.
 */
const SEEN = { title: 0.92, others: 0.8 };
/** The lowest position of a title, relative to the page. */
const TITLE_ZONE = 0.3;
const PREVIEW_CHARS = 18;
/** The minimum size of a text, relative to the requested one, at which nobody notices the difference. */
const AS_ASKED = 0.95;
/** The maximum difference between sizes that is only due to rounding to whole points. */
const ROUNDING_PX = 1;

export function shrunkTextIssues(before: RenderSlide, after: RenderSlide): string[] {
  const earlier = new Map(collectNodeInfos(before).map((info) => [info.id, info]));
  const texts = collectNodeInfos(after).filter((info) => editable(info) && hasText(info));
  const title = likeliestTitle(
    texts.filter(({ y }) => y <= TITLE_ZONE * after.heightPx),
    after,
  );
  return texts.flatMap((info) => {
    const { id, text, fontScale = 1, fontSizePx = 0 } = info;
    const old = earlier.get(id);
    const least = (info === title ? SEEN.title : SEEN.others) * (old?.fontScale ?? 1);
    if (!old) return [];
    const preview = text.replace(/\s+/g, " ").slice(0, PREVIEW_CHARS);
    if (old.text === text) {
      if (!isHeldBack(old, info)) return [];
      const [was, now] = [old.fontSizePx ?? 0, fontSizePx].map(Math.round);
      return `Text not as large as asked: ${id}"${preview}" is set at ${now}px (before: ${was}px), since there is no more room; make room for it first`;
    }
    if (fontScale >= least || fitsAtFullSize(after, info)) return [];
    const isFollowed = texts.some((other) => {
      const was = earlier.get(other.id);
      return was?.text === other.text && other.fontScale === fontScale && fontScale < (was.fontScale ?? 1);
    });
    const alike = isFollowed ? ", and so are the texts like it" : "";
    const [room, word] = [fullSizeRoom(after, info), tooLongWord(after, info)];
    const fitting = room ? `; about ${room} characters fit at full size` : "";
    const advice = word ? `; at full size, its box is too narrow for "${word}"` : fitting;
    return `Text shrunk: ${id}"${preview}" is now set at ${Math.round(100 * fontScale)}% of its size to fit its box${alike}${advice}`;
  });
}

/** Tells whether a text got larger type, but had to shrink again. */
function isHeldBack(old: NodeInfo, { fontSizePx = 0, fontScale = 1 }: NodeInfo): boolean {
  const oldFullPx = (old.fontSizePx ?? 0) / (old.fontScale ?? 1);
  return fontScale < AS_ASKED && fontSizePx > fontScale * oldFullPx + ROUNDING_PX;
}

/** Tells whether a text would fit at its full size, and is only smaller because its peers are. */
function fitsAtFullSize(slide: RenderSlide, { id, w, h, fontScale = 1 }: NodeInfo): boolean {
  const layout = layoutOf(nodeIndex(slide).get(id));
  if (!layout) return false;
  const { lines, insets, contentHeight, lnSpcReduction = 0 } = layout;
  const widths = lines.map(({ runs }) => sumOf(runs.map(({ widthPx }) => widthPx)) / fontScale);
  const height = contentHeight / fontScale / (1 - lnSpcReduction);
  return maxOf(widths, 0) <= w - insets.l - insets.r && height <= h - insets.t - insets.b;
}

/** The longest word, if its line can't hold it at full size. */
function tooLongWord(slide: RenderSlide, { id, w, fontScale = 1 }: NodeInfo): string | undefined {
  const layout = layoutOf(nodeIndex(slide).get(id));
  const widest = layout && widestWord(layout);
  return widest && widest.width > fontScale * (w - layout.insets.l - layout.insets.r) ? widest.word : undefined;
}

function fullSizeRoom(slide: RenderSlide, { id, h, fontScale = 1 }: NodeInfo): number | undefined {
  const layout = layoutOf(nodeIndex(slide).get(id));
  if (!layout?.lines.length) return undefined;
  const { lines, insets, contentHeight, lnSpcReduction = 0 } = layout;
  const lineHeight = contentHeight / lines.length / fontScale / (1 - lnSpcReduction);
  const lengths = lines.map(({ runs }) =>
    runs.reduce((sum, { text, isBullet }) => sum + (isBullet ? 0 : text.length), 0),
  );
  // Only complete lines are counted.
  const rows = Math.max(1, Math.floor((h - insets.t - insets.b) / lineHeight));
  return Math.floor(maxOf(lengths, 0) * fontScale * rows);
}

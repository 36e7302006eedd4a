/**
 * Finds new texts that are smaller than the old ones, which is noticeable beside other texts and on the following
 * pages, and texts that should have become larger.
 */
import { maxOf, sumOf } from "../../../shared/index.ts";
import type { RenderSlide } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { nodeIndex } from "../reading/node-ids.ts";
import { collectNodeInfos, editable, hasText, type NodeInfo } from "../reading/node-infos.ts";
import { likeliestTitle } from "../style/title.ts";

/**
 * The minimum font size at which texts aren't noticeably smaller, relative to their full size. The limit for titles is
 * higher, because they are compared from page to page.
 */
const SEEN = { title: 0.92, others: 0.8 };
/** The lowest position of a title, relative to the page. */
const TITLE_ZONE = 0.3;
const PREVIEW_CHARS = 18;

export function shrunkTextIssues(before: RenderSlide, after: RenderSlide): string[] {
  const earlier = new Map(collectNodeInfos(before).map((info) => [info.id, info]));
  const texts = collectNodeInfos(after).filter((info) => editable(info) && hasText(info));
  const title = likeliestTitle(
    texts.filter(({ y }) => y <= TITLE_ZONE * after.heightPx),
    after,
  );
  return texts.flatMap((info) => {
    const { id, text, fontScale = 1 } = info;
    const old = earlier.get(id);
    const least = (info === title ? SEEN.title : SEEN.others) * (old?.fontScale ?? 1);
    if (!old) return [];
    const preview = text.replace(/\s+/g, " ").slice(0, PREVIEW_CHARS);
    if (old.text === text && isHeldBack(old, info))
      return `Text not enlarged: ${id}"${preview}" has no room for larger type, so it is shrunk to fit its box; make room for it first`;
    if (old.text === text || fontScale >= least || fitsAtFullSize(after, info)) return [];
    const room = fullSizeRoom(after, info);
    const advice = room ? `; about ${room} characters fit at full size` : "";
    return `Text shrunk: ${id}"${preview}" is now set at ${Math.round(100 * fontScale)}% of its size to fit its box${advice}`;
  });
}

/** Tells whether a text was given larger type, but shrinks back to its old size or below. */
function isHeldBack(old: NodeInfo, now: NodeInfo): boolean {
  const [before, after] = [old, now].map(({ fontSizePx = 0, fontScale = 1 }) => ({
    drawn: fontSizePx,
    full: fontSizePx / fontScale,
  }));
  return before !== undefined && after !== undefined && after.full > before.full && after.drawn <= before.drawn;
}

/** Tells whether a text would fit at its full size, and is only small to match its peers, one of which is named. */
function fitsAtFullSize(slide: RenderSlide, { id, w, h, fontScale = 1 }: NodeInfo): boolean {
  const node = nodeIndex(slide).get(id);
  if (!node || !isShapeNode(node) || !node.text) return false;
  const { lines, insets, contentHeight, lnSpcReduction = 0 } = node.text;
  const widths = lines.map(({ runs }) => sumOf(runs.map(({ widthPx }) => widthPx)) / fontScale);
  const height = contentHeight / fontScale / (1 - lnSpcReduction);
  return maxOf(widths, 0) <= w - insets.l - insets.r && height <= h - insets.t - insets.b;
}

function fullSizeRoom(slide: RenderSlide, { id, h, fontScale = 1 }: NodeInfo): number | undefined {
  const node = nodeIndex(slide).get(id);
  const layout = node && isShapeNode(node) ? node.text : undefined;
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

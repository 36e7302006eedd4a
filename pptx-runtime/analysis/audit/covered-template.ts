/** Finds elements that hide bars, lines or logos of the layout or master, or are written across its texts. */
import { shortened } from "../../../shared/index.ts";
import type { PxRect, RenderNode, RenderSlide } from "../../render/index.ts";
import { lineText } from "../../render/portable.ts";
import { layoutOf } from "../reading/node-text.ts";
import {
  areaOf,
  bottomOf,
  intersectionRect,
  liesWithin,
  pageRect,
  rightOf,
  turnedBounds,
  unionRect,
} from "../rectangles.ts";
import { contentArea, withoutGround } from "../space/content-area.ts";
import { sizeInPx } from "../wording.ts";
import { type AuditEntry, decorationLayers, type Layer, wordRects } from "./entries.ts";
import { type AuditIssue, normalIssue } from "./issue.ts";
import { isFreeform, opaqueColor } from "./paint.ts";

/**
 * The maximum size of such a drawing, relative to the page. Larger ones are backgrounds, and larger pictures may be
 * mostly transparent.
 */
const MAX_SHARE = { shape: 0.25, picture: 0.05 };
/**
 * The minimum overlap for hiding a drawing. With less, an element only touches it, or crosses it like a badge on a
 * line.
 */
const MIN_COVERED = { depthPx: 8, lengthPx: 48 };
/** The minimum overlap with a word that makes it hard to read: the share of its height, and the width. */
const ON_WORD = { share: 0.3, px: 4 };
const PREVIEW_MAX = 18;
const SMALL = 0.04;
/** The size of a bar along the side of the page, relative to the page. */
const SIDE_BAR = { w: 0.2, h: 0.95 };
const OPAQUE_MEDIA = ["picture", "table", "chart"];

export function coveredTemplateIssues(slide: RenderSlide, entries: readonly AuditEntry[]): AuditIssue[] {
  const page = pageRect(slide);
  const aboveGround = withoutGround(slide, contentArea(slide)).nodes;
  const standing = slide.nodes.filter((node) => aboveGround.includes(node) || isSideBar(node, page));
  const parts = aboveGround.filter((node) => !slide.nodes.includes(node));
  const marks = visibleMarks(decorationLayers({ ...slide, nodes: [...standing, ...parts] }), areaOf(page));
  const covers = marks.length > 0 ? entries.filter((entry) => isCover(entry, page)) : [];
  return covers.flatMap((entry) =>
    marks.flatMap((mark) => {
      const common = intersectionRect(entry, mark);
      // An element completely on a bar was placed there intentionally.
      if (!common || !isPlain(common, mark) || liesWithin(entry, mark, MIN_COVERED.depthPx)) return [];
      const [left, right, top, bottom] = [mark.x, rightOf(mark), mark.y, bottomOf(mark)].map(Math.round);
      const place = `x ${left}–${right}, y ${top}–${bottom}`;
      return normalIssue(
        "overlap",
        `Covered: ${entry.label} hides ${sizeInPx(common)} of the template's own ${mark.node.type} at ${place}`,
      );
    }),
  );
}

/** Finds words and filled shapes on words of the template, such as the company's name at the foot of the page. */
export function coveredWordIssues(slide: RenderSlide, entries: readonly AuditEntry[]): AuditIssue[] {
  const page = pageRect(slide);
  const texts = decorationLayers(slide).flatMap((layer) => {
    const layout = layer.node.box.rotationDeg === 0 ? layoutOf(layer.node) : undefined;
    const words = layout ? wordRects(layer, layout) : [];
    const box = unionRect(words);
    return layout && box
      ? [{ words, box, preview: shortened(layout.lines.map(lineText).join(" ").trim(), PREVIEW_MAX) }]
      : [];
  });
  if (texts.length === 0) return [];
  return entries.flatMap((entry) => {
    const isFilled = isCover(entry, page);
    return texts.flatMap(({ words, box, preview }) => {
      // What hides a text as a whole is meant to.
      const isHidden = isFilled && liesWithin(box, entry, 1);
      const parts = isFilled ? [entry] : entry.textRuns;
      const isMet = !isHidden && parts.some((part) => words.some((word) => isOnWord(part, word)));
      const place = `y ${Math.round(box.y)}–${Math.round(bottomOf(box))}`;
      return isMet
        ? normalIssue("overlap", `Covered: ${entry.label} lies on the template's own text "${preview}" at ${place}`)
        : [];
    });
  });
}

function isOnWord(part: PxRect, word: PxRect): boolean {
  const common = intersectionRect(part, word);
  return common !== undefined && common.h >= ON_WORD.share * word.h && common.w >= ON_WORD.px;
}

/**
 * Whether a drawing is a bar along the side of the page. Content can be partly on other panels, but not partly on such
 * a bar.
 */
export function isSideBar({ box }: RenderNode, page: PxRect): boolean {
  const isAtEdge = box.x <= 1 || rightOf(box) >= page.w - 1;
  return isAtEdge && box.w <= SIDE_BAR.w * page.w && box.h >= SIDE_BAR.h * page.h;
}

function visibleMarks(layers: readonly Layer[], pageArea: number): Layer[] {
  const marks = layers.map((layer) => {
    const { x, y, w, h } = turnedBounds(layer, layer.node.box.rotationDeg);
    return { ...layer, x, y, w: Math.max(1, w), h: Math.max(1, h) };
  });
  return marks.filter((mark, index) => {
    const { node, shape } = mark;
    if (node.background || node.box.rotationDeg % 90 !== 0 || isFreeform(mark)) return false;
    const isPainted = shape && (opaqueColor(shape.fill) !== undefined || Math.min(mark.w, mark.h) <= 1);
    const largest = node.type === "picture" ? MAX_SHARE.picture : isPainted ? MAX_SHARE.shape : 0;
    if (areaOf(mark) > largest * pageArea) return false;
    return !marks
      .slice(index + 1)
      .some((later) => later.shape && opaqueColor(later.shape.fill) && liesWithin(mark, later, 0));
  });
}

/**
 * Tells whether an element is meant to cover the template: it is large and runs to the page's edge, like a picture or a
 * band.
 */
function isCover(entry: AuditEntry, page: PxRect): boolean {
  const { node, shape, isBackground } = entry;
  const isLarge = areaOf(entry) > SMALL * areaOf(page);
  if (isBackground || (isLarge && !liesWithin(entry, page, -1))) return false;
  return (
    OPAQUE_MEDIA.includes(node.type) ||
    (shape !== undefined && !isFreeform(entry) && opaqueColor(shape.fill) !== undefined)
  );
}

function isPlain(common: PxRect, mark: PxRect): boolean {
  const [depth, length] = [Math.min(common.w, common.h), Math.max(common.w, common.h)];
  return depth >= Math.min(MIN_COVERED.depthPx, 0.9 * Math.min(mark.w, mark.h)) && length >= MIN_COVERED.lengthPx;
}

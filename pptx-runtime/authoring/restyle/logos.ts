/**
 * Finds logos that don't fit a page in another colour: the edges of those that have its old colour for their background
 * become visible, and transparent ones in its new colour can't be seen.
 */
import { contrastRatio, hexToRgb } from "../../../ooxml/drawing/portable.ts";
import { type PictureColors, solidHex6 } from "../../analysis/index.ts";
import type { RenderNode, RenderSlide } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";

/**
 * The maximum difference in a colour channel between a picture's edge and the page, if the edge is meant to be
 * invisible.
 */
const BLENDED = 12;
/** The minimum difference in a colour channel that makes the edge visible. */
const SEEN = 4;
/** The contrast below which a picture can't be seen. */
const LOST = 1.3;

/** The pages on which the edges of such pictures become visible because of new colours. */
export function pagesWithPatches(
  before: readonly RenderSlide[],
  after: readonly RenderSlide[],
  pictureColors: PictureColors,
): number[] {
  return pagesWithPictures(before, after, ({ dataUrl, was, is }) => {
    const edge = edgeOf(pictureColors(dataUrl));
    return edge !== undefined && distance(edge, was) <= BLENDED && distance(was, is) >= SEEN;
  });
}

/** The pages with pictures that can't be seen any more because of new colours. */
export function pagesWithLostPictures(
  before: readonly RenderSlide[],
  after: readonly RenderSlide[],
  pictureColors: PictureColors,
): number[] {
  return pagesWithPictures(before, after, ({ dataUrl, was, is, isCovered }) => {
    if (was === is || isCovered()) return false;
    const colors = pictureColors(dataUrl)?.flat().filter(Boolean) ?? [];
    const isHiddenOn = (ground: string) => colors.every((color) => contrastRatio(color, ground) < LOST);
    return colors.length > 0 && isHiddenOn(is) && !isHiddenOn(was);
  });
}

interface PlacedPicture {
  readonly dataUrl: string;
  /** The colour below the picture, before and after the change. */
  readonly was: string;
  readonly is: string;
  /** Whether something lies on the picture. */
  isCovered(): boolean;
}

/** The pages that have a picture of a certain kind on a plain colour. */
function pagesWithPictures(
  before: readonly RenderSlide[],
  after: readonly RenderSlide[],
  isMeant: (picture: PlacedPicture) => boolean,
): number[] {
  return after.flatMap((slide, index) => {
    const earlier = before[index];
    const hasOne = slide.nodes.some((picture, at) => {
      if (picture.type !== "picture" || !picture.dataUrl) return false;
      const [was, is] = [earlier && groundBelow(earlier, at), groundBelow(slide, at)];
      const isCovered = () => slide.nodes.slice(at + 1).some(isPaintedOver(picture));
      return Boolean(was && is && isMeant({ dataUrl: picture.dataUrl, was, is, isCovered }));
    });
    return hasOne ? index : [];
  });
}

/** The colour of the picture's corners, if they all have the same. */
function edgeOf(cells: ReturnType<PictureColors>): string | undefined {
  const corners = [cells?.at(0), cells?.at(-1)].flatMap((row) => [row?.at(0), row?.at(-1)]);
  const [first] = corners;
  return first && corners.every((color) => color && distance(color, first) <= BLENDED) ? first : undefined;
}

function groundBelow({ nodes, background }: RenderSlide, at: number): string | undefined {
  const picture = nodes[at];
  if (!picture) return undefined;
  const below = nodes.slice(0, at).findLast(isPaintedOver(picture));
  if (!below) return background.kind === "none" ? "#FFFFFF" : solidHex6(background);
  return isShapeNode(below) ? solidHex6(below.fill) : undefined;
}

/** Tests whether an element covers the middle of a picture. */
function isPaintedOver({ box: picture }: RenderNode): (node: RenderNode) => boolean {
  const [x, y] = [picture.x + picture.w / 2, picture.y + picture.h / 2];
  return (node) => {
    const { box } = node;
    const isPainted = node.type === "picture" || (isShapeNode(node) && node.fill.kind !== "none");
    return isPainted && x >= box.x && x <= box.x + box.w && y >= box.y && y <= box.y + box.h;
  };
}

function distance(one: string, other: string): number {
  const channels = hexToRgb(other);
  return Math.max(...hexToRgb(one).map((value, at) => Math.abs(value - (channels[at] ?? 0))));
}

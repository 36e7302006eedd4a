/**
 * Finds what a new theme would spoil: pages with pictures in the template that clash with its colours, and texts that
 * are too wide in its fonts.
 */
import { hslOf, luminance, rgbToHex, rgbToHsl } from "../../../ooxml/drawing/portable.ts";
import {
  collectNodeInfos,
  hasPictureGround,
  isBackdrop,
  layoutOf,
  nodeIndex,
  type PaintPage,
  pagesWithPictureBackground,
} from "../../analysis/index.ts";
import type { RenderNode, RenderSlide } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import type { ThemePreset } from "./themes.ts";

const PICTURE_PX = 96;
/**
 * The conditions for a picture to clash with a theme: the minimum share of the page that it covers, the minimum
 * strength of its colour out of 255, and the minimum distance from the theme's hue in turns.
 */
const CLASH = { area: 0.1, strength: 48, turns: 0.2 };
/** The luminance above which pictures are light, and below which they are dark. Others fit both kinds of pages. */
const [LIGHT, DARK] = [0.45, 0.1];
/** The minimum share of pages with clashing pictures for which the theme is reported. */
const MANY_CLASHING = 0.3;

/** The pages with pictures whose colour differs from the theme's. Empty if these are few. */
export function clashingPages(slides: readonly RenderSlide[], { colors }: ThemePreset, paint: PaintPage): number[] {
  const [accent] = hslOf(colors.accent1 ?? "");
  const clashing = pagesWithPictureBackground(slides).filter((index) => {
    const slide = slides[index];
    const hue = slide && hueOfPictures(slide, paint);
    return hue !== undefined && 0.5 - Math.abs(0.5 - Math.abs(hue - accent)) > CLASH.turns;
  });
  return clashing.length > MANY_CLASHING * slides.length ? clashing : [];
}

function hueOfPictures(slide: RenderSlide, paint: PaintPage): number | undefined {
  const background = slide.background.kind === "image" ? slide.background : ({ kind: "none" } as const);
  const picture = paint({ ...slide, background, nodes: slide.nodes.filter(isPicture) }, PICTURE_PX);
  if (!picture) return undefined;
  const { width, height, rgba } = picture;
  let [count, x, y] = [0, 0, 0];
  for (let at = 0; at < rgba.length; at += 4) {
    const [r = 0, g = 0, b = 0] = rgba.subarray(at, at + 3);
    if (Math.max(r, g, b) - Math.min(r, g, b) < CLASH.strength) continue;
    const angle = 2 * Math.PI * rgbToHsl(r, g, b)[0];
    [count, x, y] = [count + 1, x + Math.cos(angle), y + Math.sin(angle)];
  }
  if (count < CLASH.area * width * height) return undefined;
  return (Math.atan2(y, x) / (2 * Math.PI) + 1) % 1;
}

/** The pages with a light picture for their background though they should be dark, or the other way round. */
export function pagesOnOtherSide(slides: readonly RenderSlide[], shouldBeDark: boolean, paint: PaintPage): number[] {
  const isOther = (light: number) => (shouldBeDark ? light > LIGHT : light < DARK);
  return slides.flatMap((slide, index) => {
    if (!hasPictureGround(slide)) return [];
    const nodes = slide.nodes.filter((node) => isPicture(node) && isBackdrop(node.box, slide));
    const { rgba = [] } = paint({ ...slide, nodes }, PICTURE_PX) ?? {};
    let others = 0;
    for (let at = 0; at < rgba.length; at += 4) {
      const [r = 0, g = 0, b = 0] = rgba.slice(at, at + 3);
      if (isOther(luminance(rgbToHex(r, g, b)) ?? 0)) others++;
    }
    return 8 * others > rgba.length ? index : [];
  });
}

function isPicture(node: RenderNode): boolean {
  return node.type === "picture" || (isShapeNode(node) && node.fill.kind === "image");
}

/** Tells whether a theme's fonts are too wide: texts overflow their frames, the frames grow, or the letters shrink. */
export function outgrowsFrames(before: readonly RenderSlide[], after: readonly RenderSlide[]): boolean {
  return after.some((slide, index) => {
    const earlier = before[index];
    return collectNodeInfos(slide).some(({ id }) => {
      const [old, now] = [earlier, slide].map((page) => page && measuresOf(page, id));
      if (!old || !now) return false;
      return now.spill > Math.max(0, old.spill) + 1 || now.height > old.height + 1 || now.letters < old.letters - 1;
    });
  });
}

/** In pixels: a text's overflow, the height of its frame, and the size of its letters. */
function measuresOf(slide: RenderSlide, id: string) {
  const node = nodeIndex(slide).get(id);
  const text = layoutOf(node);
  if (!node || !text || text.vert) return undefined;
  const { contentHeight, insets, lines } = text;
  const height = node.box.h;
  const letters = lines[0]?.runs[0]?.fontSizePx ?? 0;
  return { spill: contentHeight + insets.t + insets.b - height, height, letters };
}

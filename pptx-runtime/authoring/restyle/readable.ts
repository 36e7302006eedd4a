/**
 * Keeps a deck readable under a new theme. Texts and table cells without a colour of their own get one from the theme,
 * which may have too little contrast with a background that doesn't change. The slices of a pie may become lighter or
 * darker, so that their labels can't be read.
 */
import { ACCENTS, chromaOf, contrastRatio, isVivid, luminance } from "../../../ooxml/drawing/portable.ts";
import { groupBy, isOneOf } from "../../../shared/index.ts";
import {
  collectNodeInfos,
  colorBehind,
  editable,
  isFainter,
  nodeIndex,
  type PaintPage,
  solidHex6,
  textsThatFaded,
} from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import type { ChartLabel, ChartWedge, RenderSlide } from "../../render/index.ts";
import { nodeOp } from "../node-ops.ts";
import { readableOn, readableShade, type ThemePreset } from "./themes.ts";

/** The usual width of a letter, in ems. */
const HALF_EM = 0.5;
const READABLE = 4.5;
/** The minimum contrast of large letters. */
const READABLE_LARGE = 3;
/** The maximum luminance of black text, and the minimum of white text. */
const [BLACK, WHITE] = [0.01, 0.9];
/** The minimum luminance of a light background. */
const LIGHT = 0.18;
/** The new colours follow the theme, and make way for the old ones when the pages are as they were made again. */
const ADAPTING = { themed: true, adapting: true };
/** The minimum chroma of a colour that isn't grey. */
const GREY_CHROMA = 26;

/**
 * Finds texts that have become harder to read, and gives them a colour that is readable on their background. If
 * possible, it is a shade of one of the theme's colours. `before` has the previous version of each page.
 */
export function buildReadableOps(
  before: readonly (RenderSlide | undefined)[],
  after: readonly RenderSlide[],
  { colors }: Pick<ThemePreset, "colors">,
  paint?: PaintPage,
): OpRecord[] {
  return after.flatMap((slide, slideIndex) => {
    const earlier = before[slideIndex];
    if (!earlier) return [];
    const infos = collectNodeInfos(slide).filter(editable);
    const texts = textsThatFaded(earlier, slide, paint).flatMap(({ id, color, oldColor, grounds, isPart, isLarge }) => {
      const info = infos.find((each) => each.id === id);
      // The old colour can only stay if it is grey, which fits every theme. Any other colour would be that of the old
      // theme.
      const isStillRight =
        color !== oldColor &&
        chromaOf(oldColor) < GREY_CHROMA &&
        grounds.every((ground) => contrastRatio(oldColor, ground) >= READABLE);
      const plain = isStillRight ? asInTheme(oldColor, grounds, colors) : readableOn(grounds, colors);
      // On dark backgrounds, large letters need as much contrast as others.
      const isEasy = isLarge && grounds.every((ground) => (luminance(ground) ?? 0) > LIGHT);
      const font = {
        color: themedShade(color, oldColor, grounds, colors, isEasy ? READABLE_LARGE : READABLE) ?? plain,
      };
      return info ? nodeOp("setFont", slideIndex, info, { font, ...ADAPTING, ...(isPart && { ofColor: color }) }) : [];
    });
    const tables = infos.flatMap((info) => {
      const faded = fadedCells(earlier, slide, info.id, colors);
      return [...groupBy(faded, ({ textColor }) => textColor)].flatMap(([textColor, cells]) => {
        const edit = { textColor, cells: cells.map(({ cell }) => cell) };
        return nodeOp("setTableStyle", slideIndex, info, { edit, ...ADAPTING });
      });
    });
    const charts = infos.flatMap((info) => {
      const labelColors = fadedSlices(earlier, slide, info.id, colors);
      return labelColors.some(Boolean)
        ? nodeOp("setChart", slideIndex, info, { patch: { labelColors }, inPlace: true })
        : [];
    });
    return [...texts, ...tables, ...charts];
  });
}

/**
 * A readable shade of the text's new colour, or else of one of the theme's accents. Undefined for texts that were grey
 * or black, since these colours fit every theme.
 */
function themedShade(
  color: string,
  oldColor: string,
  grounds: readonly string[],
  colors: ThemePreset["colors"],
  contrast = READABLE,
): string | undefined {
  if (!isVivid(oldColor)) return undefined;
  const accents = ACCENTS.flatMap((name) => colors[name] ?? []);
  return [color, ...accents].map((each) => readableShade(each, grounds, contrast)).find(Boolean);
}

/** The theme's dark colour instead of black, and its light one instead of white, if these can be read as well. */
function asInTheme(color: string, grounds: readonly string[], { dk1, lt1 }: ThemePreset["colors"]): string {
  const light = luminance(color) ?? 0;
  const own = light < BLACK ? dk1 : light > WHITE ? lt1 : undefined;
  return own && grounds.every((ground) => contrastRatio(own, ground) >= READABLE) ? own : color;
}

/** The table cells whose text was easier to read before, each with a readable colour. */
function fadedCells(before: RenderSlide, after: RenderSlide, id: string, colors: ThemePreset["colors"]) {
  const cellsOf = (slide: RenderSlide) => {
    const table = nodeIndex(slide).get(id);
    const behind = table?.type === "table" ? colorBehind(slide, id) : undefined;
    return (table?.type === "table" ? table.cells : []).map(({ row, col, fill, text }) => {
      return { row, col, ground: solidHex6(fill) ?? behind ?? "", color: text?.lines[0]?.runs[0]?.color };
    });
  };
  const old = cellsOf(before);
  return cellsOf(after).flatMap(({ row, col, ground, color }, at) => {
    const was = old[at];
    if (!color || !was?.color) return [];
    const before = contrastRatio(was.color, was.ground);
    const isHarderIn = (ink: string) => isFainter(before, contrastRatio(ink, ground), ink);
    if (!isHarderIn(color)) return [];
    return {
      cell: { row, col },
      textColor: isHarderIn(was.color)
        ? (themedShade(color, was.color, [ground], colors) ?? readableOn([ground], colors))
        : asInTheme(was.color, [ground], colors),
    };
  });
}

/** Readable colours for the labels of a pie's or ring's slices that were easier to read before, by slice. */
function fadedSlices(
  before: RenderSlide,
  after: RenderSlide,
  id: string,
  colors: ThemePreset["colors"],
): (string | null)[] {
  const slicesOf = (slide: RenderSlide) => {
    const chart = nodeIndex(slide).get(id);
    const { wedges = [], labels = [], styleInfo } = chart?.type === "chart" ? chart : {};
    // The labels of several rings can't be coloured one by one.
    const isOneRing =
      isOneOf(styleInfo?.kind, ["pie", "doughnut"]) &&
      new Set(wedges.map(({ outerR }) => Math.round(outerR))).size === 1;
    return (isOneRing ? wedges : []).map((wedge) => ({
      ground: (wedge.fill && solidHex6(wedge.fill)) ?? wedge.color,
      ink: labels.find((label) => isOnSlice(label, wedge))?.color,
    }));
  };
  const old = slicesOf(before);
  return slicesOf(after).map(({ ground, ink }, at) => {
    const was = old[at];
    if (!ink || !was?.ink) return null;
    const isFaded = isFainter(contrastRatio(was.ink, was.ground), contrastRatio(ink, ground), ink);
    return isFaded ? readableOn([ground], colors) : null;
  });
}

function isOnSlice({ text, x, y, fontSizePx }: ChartLabel, { cx, cy, innerR, outerR, ...arc }: ChartWedge): boolean {
  const [dx, dy] = [x + (HALF_EM * text.length * fontSizePx) / 2 - cx, y + fontSizePx / 2 - cy];
  const turned = ((Math.atan2(dy, dx) * 180) / Math.PI - arc.startDeg + 720) % 360;
  const distance = Math.hypot(dx, dy);
  return distance >= innerR && distance <= outerR && turned <= arc.sweepDeg;
}

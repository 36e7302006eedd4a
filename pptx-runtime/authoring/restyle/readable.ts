/**
 * Keeps a deck readable under a new theme. Texts and table cells without a colour of their own get one from the theme,
 * which may have too little contrast with a background that stays.
 */
import { contrastRatio } from "../../../ooxml/drawing/portable.ts";
import { groupBy } from "../../../shared/index.ts";
import {
  collectNodeInfos,
  colorBehind,
  editable,
  isFainter,
  nodeIndex,
  type PaintPage,
  renderedPt,
  solidHex6,
  textsThatFaded,
} from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import type { RenderSlide } from "../../render/index.ts";
import { nodeOp } from "../node-ops.ts";
import { readableOn, type ThemePreset } from "./themes.ts";

/** The sizes in points from which on bold and other letters count as large. */
const LARGE_PT = { bold: 14, others: 18 };

/**
 * Restores the old colour of texts that have become harder to read. Table cells get a colour that is readable on their
 * fill.
 */
export function buildReadableOps(
  before: readonly RenderSlide[],
  after: readonly RenderSlide[],
  { colors }: ThemePreset,
  paint?: PaintPage,
): OpRecord[] {
  return after.flatMap((slide, slideIndex) => {
    const earlier = before[slideIndex];
    if (!earlier) return [];
    const infos = collectNodeInfos(slide).filter(editable);
    const texts = textsThatFaded(earlier, slide, paint).flatMap(({ id, color, oldColor, isPart }) => {
      const info = infos.find((each) => each.id === id);
      const font = { color: oldColor };
      return info ? nodeOp("setFont", slideIndex, info, { font, ...(isPart && { ofColor: color }) }) : [];
    });
    const tables = infos.flatMap((info) => {
      const faded = fadedCells(earlier, slide, info.id, colors);
      return [...groupBy(faded, ({ textColor }) => textColor)].flatMap(([textColor, cells]) => {
        const edit = { textColor, cells: cells.map(({ cell }) => cell) };
        return nodeOp("setTableStyle", slideIndex, info, { edit, themed: true });
      });
    });
    return [...texts, ...tables];
  });
}

/** The table cells whose text was easier to read before, each with a readable colour. */
function fadedCells(before: RenderSlide, after: RenderSlide, id: string, colors: ThemePreset["colors"]) {
  const cellsOf = (slide: RenderSlide) => {
    const table = nodeIndex(slide).get(id);
    const behind = table?.type === "table" ? colorBehind(slide, id) : undefined;
    return (table?.type === "table" ? table.cells : []).map(({ row, col, fill, text }) => {
      const { color, bold, fontSizePx = 0 } = text?.lines[0]?.runs[0] ?? {};
      const isLarge = renderedPt(fontSizePx, slide.scale) >= (bold ? LARGE_PT.bold : LARGE_PT.others);
      return { row, col, ground: solidHex6(fill) ?? behind ?? "", color, isLarge };
    });
  };
  const old = cellsOf(before);
  return cellsOf(after).flatMap(({ row, col, ground, color, isLarge }, at) => {
    const was = old[at];
    if (!color || !was?.color) return [];
    const before = contrastRatio(was.color, was.ground);
    const isHarderIn = (ink: string) => isFainter(before, contrastRatio(ink, ground), { isLarge });
    if (!isHarderIn(color)) return [];
    return { cell: { row, col }, textColor: isHarderIn(was.color) ? readableOn([ground], colors) : was.color };
  });
}

/** What keeps a deck readable under a new theme. */
import { groupBy } from "../../../shared/index.ts";
import { collectNodeInfos, editable, nodeIndex, solidHex6, textsThatFaded } from "../../analysis/index.ts";
import { contrastRatio, luminance } from "../../file/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import type { RenderSlide } from "../../render/index.ts";
import { nodeOp } from "../node-ops.ts";
import { chartChange } from "./chart-marks.ts";
import { readableOn, type ThemePreset } from "./themes.ts";

/** From here on, small letters can be read at ease. */
const EASY_CONTRAST = 4.5;

/**
 * Text in one colour of the scheme on a shape in another may stand out under one theme and sink under the next. What
 * could be read before the change takes the theme's dark or light colour, whichever stands out more. What fitted its frame
 * in the old font shrinks where it doesn't in the new one. Of a theme whose accents are much alike, charts take those that
 * aren't.
 */
export function buildReadableOps(
  before: readonly RenderSlide[],
  after: readonly RenderSlide[],
  { colors }: ThemePreset,
): OpRecord[] {
  return after.flatMap((slide, slideIndex) => {
    const earlier = before[slideIndex];
    if (!earlier) return [];
    const infos = collectNodeInfos(slide).filter(editable);
    const outgrown = infos.filter(({ id }) => spillOf(slide, id) > Math.max(0, spillOf(earlier, id)) + 1);
    const shrinking = outgrown.map((info) => {
      return nodeOp("setTextBodyProps", slideIndex, info, { props: { autofit: "shrink" } });
    });
    const recoloured = textsThatFaded(earlier, slide).flatMap(({ id, grounds }) => {
      const info = infos.find((each) => each.id === id);
      return info
        ? nodeOp("setFont", slideIndex, info, { font: { color: readableOn(grounds, colors) }, themed: true })
        : [];
    });
    const inTables = infos.flatMap((info) => {
      const cells = groupBy(fadedCells(earlier, slide, info.id), ({ ground }) => readableOn([ground], colors));
      return [...cells].map(([textColor, faded]) => {
        const edit = { textColor, cells: faded.map(({ row, col }) => ({ row, col })) };
        return nodeOp("setTableStyle", slideIndex, info, { edit, themed: true });
      });
    });
    const charts = infos.flatMap((info) => {
      const change = chartChange([earlier, slide], info.id, colors);
      return change ? nodeOp("setChart", slideIndex, info, { ...change, themed: true }) : [];
    });
    return [...shrinking, ...recoloured, ...inTables, ...charts];
  });
}

/** Cells of a table whose words were easier to read before, each with what they stand on. */
function fadedCells(before: RenderSlide, after: RenderSlide, id: string) {
  const cellsOf = (slide: RenderSlide) => {
    const table = nodeIndex(slide).get(id);
    return (table?.type === "table" ? table.cells : []).map(({ row, col, fill, text }) => {
      const ground = solidHex6(fill) ?? solidHex6(slide.background) ?? "";
      const color = text?.lines[0]?.runs[0]?.color;
      const contrast = color ? contrastRatio(color, luminance(ground) ?? 1) : EASY_CONTRAST;
      return { row, col, ground, contrast };
    });
  };
  const old = cellsOf(before);
  return cellsOf(after).flatMap(({ contrast, ...cell }, at) =>
    contrast < Math.min(EASY_CONTRAST, old[at]?.contrast ?? 0) ? cell : [],
  );
}

/** How far a text runs out of a frame that is to stay as it is. */
function spillOf(slide: RenderSlide, id: string): number {
  const node = nodeIndex(slide).get(id);
  if ((node?.type !== "text" && node?.type !== "shape") || !node.text) return 0;
  const { autofit, vert, contentHeight, insets } = node.text;
  return autofit === "none" && !vert ? contentHeight + insets.t + insets.b - node.box.h : 0;
}

/**
 * Lays out text that is rotated by a quarter turn as a whole. The text is laid out in a frame with exchanged sides, and
 * then moved to the real one.
 */
import { DEFAULT_BODY_INSETS } from "../../../file/index.ts";
import { type GlyphRun, type TextLayout, TURN_PIVOT_EM } from "../../tree/index.ts";
import { contentArea, type TextLayoutInput } from "./content-area.ts";
import { layoutTextHorizontal } from "./horizontal.ts";

export function layoutTextRotated(input: TextLayoutInput, vert: "vert" | "vert270"): TextLayout {
  const { l, t, r, b } = { ...DEFAULT_BODY_INSETS, ...input.body.insets };
  const { margins } = input;
  const { inkBottom: _, ...turned } = layoutTextHorizontal({
    ...input,
    ...(margins && { margins: { l: margins.t, r: margins.b, t: margins.l, b: margins.r } }),
    body: { ...input.body, insets: { l: t, r: b, t: l, b: r } },
    boxWidthPx: input.boxHeightPx,
    boxHeightPx: input.boxWidthPx,
  });
  const { insets, width, height } = contentArea(input);
  const turn = (run: GlyphRun): GlyphRun => {
    const pivot = TURN_PIVOT_EM * run.fontSizePx;
    const top = run.baselineY - pivot;
    return vert === "vert"
      ? { ...run, x: width - top, baselineY: run.x + pivot, rotate90: true }
      : { ...run, x: top, baselineY: height - run.x + pivot, rotate270: true };
  };
  return {
    ...turned,
    lines: turned.lines.map(({ inkBottomOffset: _, ...line }) => ({ ...line, runs: line.runs.map(turn) })),
    insets,
    vert,
    contentWidth: turned.contentHeight,
    contentHeight: turned.lines.flatMap(({ runs }) => runs).reduce((end, run) => Math.max(end, run.x + run.widthPx), 0),
  };
}

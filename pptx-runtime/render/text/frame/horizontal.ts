/** A frame of horizontal text: shrunk to fit, flowed into columns and anchored. */
import { compact, RADIANS_PER_DEGREE } from "../../../../shared/index.ts";
import type { TextExtrusion } from "../../../file/index.ts";
import { emuToPx, type TextLayout } from "../../tree/index.ts";
import { alignOffset } from "../paragraph/alignment.ts";
import { anchorShift } from "./anchor.ts";
import { contentArea, type TextLayoutInput } from "./content-area.ts";
import { shrinkToFit } from "./shrink.ts";
import { bottomOf, moveLine, stackParagraphs, type TextStack } from "./stack.ts";

export function layoutTextHorizontal(input: TextLayoutInput): TextLayout {
  const { body, metrics, media } = input;
  const { scale } = input.vp;
  const { anchor = "top", wrap = true, autofit = "none", extrusion3d } = body;
  const { insets, width, height, lack } = contentArea(input);
  const columns = Math.max(Math.floor(body.numCol ?? 1), 1);
  const gap = emuToPx(body.spcCol ?? 0, scale);
  const columnWidth = Math.max((width - (columns - 1) * gap) / columns, 1);

  const options = { trimEdgeSpacing: input.trimEdgeSpacing, isCentered: body.isCentered && columns === 1 };
  const { stack, shrinkage } = shrinkToFit(body, height * columns, (tried) =>
    stackParagraphs(body.paragraphs, columnWidth, { metrics, media, scale, wrap, ...tried }, options),
  );
  const { lines, contentHeight, inkBottom } =
    columns > 1 ? flowIntoColumns(stack, height, columns, columnWidth + gap) : stack;
  const shift = anchorShift(anchor, height + lack.y - (inkBottom || contentHeight));
  return compact<TextLayout>({
    lines: lines.map((line) => moveLine(line, alignOffset(line.align, lack.x), shift)),
    insets,
    anchor,
    fontScale: shrinkage.fontScale,
    lnSpcReduction: shrinkage.lnSpcReduction || undefined,
    contentHeight,
    inkBottom: inkBottom || undefined,
    wrap,
    autofit,
    isCentered: options.isCentered || undefined,
    extrusion: extrusion3d && extrusionOffset(extrusion3d, scale),
  });
}

/** Distributes the lines to columns. The last column gets all that remain. */
function flowIntoColumns(stack: TextStack, height: number, columns: number, stride: number): TextStack {
  let column = 0;
  let columnTop = 0;
  const lines = stack.lines.map((line) => {
    const top = line.top - columnTop;
    if (column < columns - 1 && top > 0 && top + line.height > height) {
      column++;
      columnTop = line.top;
    }
    return moveLine(line, column * stride, -columnTop);
  });
  return { lines, contentHeight: bottomOf(lines) };
}

function extrusionOffset({ color, depthEmu, latDeg, lonDeg }: TextExtrusion, scale: number): TextLayout["extrusion"] {
  const depth = emuToPx(depthEmu, scale);
  const [lat, lon] = [latDeg * RADIANS_PER_DEGREE, lonDeg * RADIANS_PER_DEGREE];
  return { color, dx: -depth * Math.sin(lon), dy: depth * Math.sin(lat) * Math.cos(lon) };
}

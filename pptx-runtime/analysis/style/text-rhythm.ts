/** Measures the distances between a page's lines, paragraphs and stacked text boxes. */
import { compact, groupBy, maxOf, roundTo } from "../../../shared/index.ts";
import type { RenderSlide } from "../../render/index.ts";
import type { NodeIndex } from "../reading/node-ids.ts";
import { hasText, type NodeInfo } from "../reading/node-infos.ts";
import { layoutOf } from "../reading/node-text.ts";
import { bottomOf } from "../rectangles.ts";
import { median, neighbours } from "../tally.ts";

/** The height of a single-spaced line, in units of its font size. */
export const PPT_SINGLE = 1.2;
const MIN_PARAGRAPH_GAP_PX = 0.5;
const COLUMN_BUCKET_PX = 8;
/** The maximum distance and width of stacked text boxes, relative to the page. */
const STACKED = { maxGap: 0.09, maxWidth: 0.9 };

/** Medians; each is absent where the page has no example of it. */
export interface TextRhythm {
  readonly linePct?: number;
  readonly gapPx?: number;
  readonly blockGapPx?: number;
}

export function textRhythm(slide: RenderSlide, nodes: NodeIndex, infos: readonly NodeInfo[]): TextRhythm {
  const linePcts: number[] = [];
  const paragraphGaps: number[] = [];
  for (const [previous, line] of [...nodes.values()].flatMap((node) => neighbours(layoutOf(node)?.lines ?? []))) {
    const size = maxOf(
      line.runs.map(({ fontSizePx }) => fontSizePx),
      0,
    );
    const advance = line.top - previous.top;
    if (size <= 0 || advance <= 0) continue;
    if (!line.paraStart) linePcts.push((advance / (size * PPT_SINGLE)) * 100);
    else if (advance - previous.height > MIN_PARAGRAPH_GAP_PX) paragraphGaps.push(advance - previous.height);
  }
  const typical = (values: readonly number[], decimals: number) =>
    median(values.map((value) => roundTo(value, decimals)));
  return compact({
    linePct: typical(linePcts, 0),
    gapPx: typical(paragraphGaps, 1),
    blockGapPx: median(boxGaps(slide, infos)),
  });
}

function boxGaps({ widthPx, heightPx }: RenderSlide, infos: readonly NodeInfo[]): number[] {
  const boxes = infos.filter((info) => hasText(info) && info.fontSizePx && info.w < STACKED.maxWidth * widthPx);
  return [...groupBy(boxes, ({ x }) => Math.round(x / COLUMN_BUCKET_PX)).values()]
    .flatMap((column) => neighbours(column.sort((a, b) => a.y - b.y)))
    .map(([upper, lower]) => lower.y - bottomOf(upper))
    .filter((gap) => gap >= 0 && gap <= STACKED.maxGap * heightPx);
}

/** Finds the size and the colour of most text on a page. */
import { contrastRatio, luminance } from "../../../ooxml/drawing/portable.ts";
import { compact, roundTo } from "../../../shared/index.ts";
import type { RenderNode, RenderSlide } from "../../render/index.ts";
import { hex6 } from "../reading/node-colors.ts";
import { nodeIndex } from "../reading/node-ids.ts";
import type { NodeInfo } from "../reading/node-infos.ts";
import { layoutOf, nonSpaceLength, runsOf } from "../reading/node-text.ts";
import { renderedPt } from "../reading/units.ts";
import { tally } from "../tally.ts";

const MIN_BODY_CONTRAST = 3;

export interface TextRole {
  /** The font size in points. */
  readonly fontSize: number;
  readonly fontSizePx: number;
  readonly color?: string;
}

/** The looks of running text by whole elements. The colour is the most frequent one that can be read on the background. */
export function ladderRole(infos: readonly NodeInfo[], background?: string): Omit<TextRole, "fontSizePx"> | undefined {
  const fontSize = tally(infos.map(({ fontSizePt, text }) => [fontSizePt, nonSpaceLength(text)]))[0]?.[0];
  if (fontSize === undefined) return undefined;
  const sized = infos.filter(({ fontSizePt }) => fontSizePt === fontSize);
  const ground = background === undefined ? undefined : luminance(background);
  const color = tally(sized.map(({ textColor, text }) => [textColor, nonSpaceLength(text)]))
    .map(([used]) => used)
    .find((used) => ground === undefined || contrastRatio(used, ground) >= MIN_BODY_CONTRAST);
  return compact({ fontSize, color });
}

/** The most frequent looks of text by runs, including those of tables. */
export function measureDominantText(slide: RenderSlide, infos: readonly NodeInfo[]): TextRole | undefined {
  const ids = new Set(infos.map(({ id }) => id));
  const runs = [...nodeIndex(slide)]
    .flatMap(([id, node]) => (ids.has(id) ? layoutsOf(node).flatMap(runsOf) : []))
    .map(({ text, isBullet, color, fontSizePx }) => ({
      chars: isBullet ? 0 : nonSpaceLength(text),
      pt: roundTo(renderedPt(fontSizePx, slide.scale), 1),
      px: roundTo(fontSizePx, 1),
      color: hex6(color),
    }))
    .filter(({ chars, pt }) => chars > 0 && pt > 0);
  const fontSize = tally(runs.map(({ pt, chars }) => [pt, chars]))[0]?.[0];
  const sized = runs.filter(({ pt }) => pt === fontSize);
  const last = sized.at(-1);
  return (
    last &&
    compact({
      fontSize: last.pt,
      fontSizePx: last.px,
      color: tally(sized.map(({ color, chars }) => [color, chars]))[0]?.[0],
    })
  );
}

function layoutsOf(node: RenderNode) {
  return node.type === "table" ? node.cells.map(({ text }) => text) : [layoutOf(node)];
}

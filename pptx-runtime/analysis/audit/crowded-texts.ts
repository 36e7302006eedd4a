/** Finds texts that have grown until they touch the one below them, which had some distance from them before. */
import type { RenderNode, RenderSlide } from "../../render/index.ts";
import { nodeIndex } from "../reading/node-ids.ts";
import { collectNodeInfos, editable, hasText, type NodeInfo } from "../reading/node-infos.ts";
import { layoutOf } from "../reading/node-text.ts";
import { rightOf } from "../rectangles.ts";

/** In ems: two texts with less space between their lines seem to be one. Those that overlap by more are found as such. */
const CLOSE = 0.6;
/** By which factor the space must have become smaller to be noticed. */
const NOTICED = 2;
const PREVIEW_CHARS = 18;

export function crowdedTextIssues(before: RenderSlide, after: RenderSlide): string[] {
  const [earlier, texts] = [linesOn(before), linesOn(after)];
  return [...texts.values()].flatMap((text) => {
    const old = earlier.get(text.info.id);
    if (!old || old.info.text === text.info.text) return [];
    const close = CLOSE * (text.info.fontSizePx ?? 0);
    return [...texts.values()].flatMap((below) => {
      const wasBelow = earlier.get(below.info.id);
      const isUnder = below.info.x < rightOf(text.info) && text.info.x < rightOf(below.info);
      if (!wasBelow || !isUnder) return [];
      const [gap, was] = [below.top - text.bottom, wasBelow.top - old.bottom];
      if (was <= Math.max(0, NOTICED * gap) || Math.abs(gap) >= close) return [];
      return `Too close: ${labelOf(text.info)} now ends right above ${labelOf(below.info)} (before, ${Math.round(was)}px were between them); shorten it, or move what is below it`;
    });
  });
}

function labelOf({ id, text }: NodeInfo): string {
  return `${id}"${text.replace(/\s+/g, " ").slice(0, PREVIEW_CHARS)}"`;
}

/** The texts of a page by their ids, with the upper edge of the first line and the lower edge of the last one. */
function linesOn(slide: RenderSlide) {
  const nodes = nodeIndex(slide);
  const texts = collectNodeInfos(slide).filter((info) => editable(info) && hasText(info) && info.rotation === 0);
  return new Map(
    texts.flatMap((info) => {
      const edges = edgesOf(info, nodes.get(info.id));
      return edges ? [[info.id, { info, ...edges }] as const] : [];
    }),
  );
}

function edgesOf({ y }: NodeInfo, node: RenderNode | undefined) {
  const { lines = [], insets } = layoutOf(node) ?? {};
  const [first, last] = [lines[0], lines.at(-1)];
  if (!first || !last || !insets) return undefined;
  return { top: y + insets.t + first.top, bottom: y + insets.t + last.top + last.height };
}

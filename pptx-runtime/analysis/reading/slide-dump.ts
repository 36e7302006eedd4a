/** Lists all elements of a page with their ids, boxes, colours and texts. */

import { roundTo } from "../../../shared/index.ts";
import type { ChartTextItem } from "../../file/index.ts";
import type { RenderNode, RenderSlide } from "../../render/index.ts";
import { statedSizePx } from "../../render/portable.ts";
import { joinPresent } from "../wording.ts";
import { nodeIndex } from "./node-ids.ts";
import { collectNodeInfos, type NodeInfo } from "./node-infos.ts";
import { layoutOf, wordsOf } from "./node-text.ts";

/** An element of the slide state, as far as it tells a chart's texts. */
interface ChartTextState {
  readonly id: string;
  readonly aliases: readonly string[];
  readonly chartText?: readonly ChartTextItem[];
}

export function formatSlideDump(slide: RenderSlide, charts: readonly ChartTextState[] = []): string {
  const infos = collectNodeInfos(slide);
  const nodes = nodeIndex(slide);
  const blocks = infos.map(
    (info) =>
      headLine(info, smallerSizes(info, nodes.get(info.id))) +
      (info.type === "chart" ? chartTexts(info, charts) : ownText(info)),
  );
  const colorless = infos.filter(({ type, strokeColor }) => (type === "picture" || type === "chart") && !strokeColor);
  const colorlessTypes = [...new Set(colorless.map(({ type }) => type))].join("/");
  return joinPresent("\n", [
    `Canvas ${slide.widthPx}×${slide.heightPx}px`,
    blocks.join("\n---\n") || "(no elements on this page)",
    colorlessTypes && `(${colorlessTypes} colors not available)`,
  ]);
}

/** The sizes of letters that are smaller than the largest ones of their text, such as those of sub-points. */
function smallerSizes({ fontSizePx = 0 }: NodeInfo, node: RenderNode | undefined): number[] {
  const layout = layoutOf(node);
  const sizes = new Set((layout ? wordsOf(layout) : []).map((run) => roundTo(statedSizePx(run), 1)));
  return [...sizes].filter((size) => size < fontSizePx).sort((a, b) => b - a);
}

function headLine(info: NodeInfo, smaller: readonly number[]): string {
  const { x, y, w, h, rotation, fontSizePx, fill, textColor, strokeColor } = info;
  return joinPresent(" | ", [
    info.id,
    info.type,
    editability(info),
    joinPresent(" ", [
      `pos(${x},${y}) size ${w}×${h}`,
      rotation !== 0 && `rotation ${Math.round(rotation)}°`,
      fontSizePx !== undefined && `font ${[fontSizePx, ...smaller].map((size) => `${size}px`).join(", ")}`,
    ]),
    joinPresent(" ", [fill && `fill${fill}`, textColor && `text${textColor}`, strokeColor && `stroke${strokeColor}`]),
  ]);
}

/** Tells whether an element can be edited, unless it simply can. */
function editability({ locked, diagram, groupId, inGroup }: NodeInfo): string | undefined {
  if (locked) return "layout decoration (read-only)";
  if (diagram && !groupId)
    return inGroup ? "part of a SmartArt diagram (read-only)" : "SmartArt (edit only as a whole)";
  if (groupId) return `in group ${groupId} (directly editable)`;
  return inGroup && "nested in a sub-group (read-only; ungroup the outer group to edit)";
}

function ownText({ text }: NodeInfo): string {
  return text ? `\n${text}` : " | (no text)";
}

function chartTexts({ id }: NodeInfo, charts: readonly ChartTextState[]): string {
  const items = charts.find((chart) => chart.id === id || chart.aliases.includes(id))?.chartText ?? [];
  if (items.length === 0) return " | (chart text unavailable; do not assume this chart has no text)";
  const lines = items.map(({ text, editable, reason, warning, ...target }) =>
    joinPresent(" | ", [JSON.stringify(target), JSON.stringify(text), !editable && `read-only: ${reason}`, warning]),
  );
  const usage = `batch_replace_text: elementId=${JSON.stringify(id)}, chartText=<target>, replace=<translation>`;
  return `\nChart text (${usage}):\n${lines.join("\n")}`;
}

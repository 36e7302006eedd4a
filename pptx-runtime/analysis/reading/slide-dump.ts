/** Lists all elements of a page with their ids, boxes, colours and texts. */

import type { ChartTextItem } from "../../file/index.ts";
import type { RenderNode, RenderSlide } from "../../render/index.ts";
import { joinPresent } from "../wording.ts";
import { collectLetteredInfos, formatLetters, formatSizes } from "./letters.ts";
import { nodeIndex } from "./node-ids.ts";
import type { NodeInfo } from "./node-infos.ts";

/** An element of the slide state, as far as it tells a chart's texts. */
interface ChartTextState {
  readonly id: string;
  readonly aliases: readonly string[];
  readonly chartText?: readonly ChartTextItem[];
}

/** Without `charts`, the caller tells the texts of charts itself. */
export function formatSlideDump(slide: RenderSlide, charts?: readonly ChartTextState[]): string {
  const infos = collectLetteredInfos(slide);
  const nodes = nodeIndex(slide);
  const blocks = infos.map(
    (info) => headLine(info, nodes.get(info.id)) + (info.type === "chart" ? chartTexts(info, charts) : ownText(info)),
  );
  const hasUnknownColors = infos.some(({ type, strokeColor }) => type === "picture" && !strokeColor);
  return joinPresent("\n", [
    `Canvas ${slide.widthPx}×${slide.heightPx}px`,
    blocks.join("\n---\n") || "(no elements on this page)",
    hasUnknownColors && "(picture colors not available)",
  ]);
}

function headLine(info: NodeInfo, node: RenderNode | undefined): string {
  const { x, y, w, h, rotation, fill, textColor, strokeColor } = info;
  return joinPresent(" | ", [
    info.id,
    info.type,
    editability(info),
    !info.locked && node && "placeholder" in node && node.placeholder && `${node.placeholder} placeholder`,
    joinPresent(" ", [
      `pos(${x},${y}) size ${w}×${h}`,
      rotation !== 0 && `rotation ${Math.round(rotation)}°`,
      formatSizes(info, node),
    ]),
    joinPresent(" ", [fill && `fill${fill}`, textColor && `text${textColor}`, strokeColor && `stroke${strokeColor}`]),
    formatLetters(node),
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

function chartTexts({ id }: NodeInfo, charts?: readonly ChartTextState[]): string {
  if (!charts) return "";
  const items = charts.find((chart) => chart.id === id || chart.aliases.includes(id))?.chartText ?? [];
  if (items.length === 0) return " | (chart text unavailable; do not assume this chart has no text)";
  const lines = items.map(({ text, editable, reason, warning, ...target }) =>
    joinPresent(" | ", [JSON.stringify(target), JSON.stringify(text), !editable && `read-only: ${reason}`, warning]),
  );
  const usage = `batch_replace_text: elementId=${JSON.stringify(id)}, chartText=<target>, replace=<translation>`;
  return `\nChart text (${usage}):\n${lines.join("\n")}`;
}

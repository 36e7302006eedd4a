/** Describes pages and elements in one or two lines each. */
import { maxOf } from "../../../shared/index.ts";
import type { RenderFill, RenderSlide } from "../../render/index.ts";
import { orderedUnique } from "../tally.ts";
import { joinPresent, pageRef, percent } from "../wording.ts";
import { collectLetteredInfos } from "./letters.ts";
import { hasText, type NodeInfo } from "./node-infos.ts";
import type { OutlineElement, OutlineFill } from "./outline-slide.ts";
import { emuToPx, ptToPx } from "./units.ts";

const SUMMARY_CHARS = 240;
const PREVIEW_CHARS = 60;
const SUMMARY_SIZES = 4;

export function fillTag(fill: RenderFill): string {
  if (fill.kind === "solid") return fill.color;
  return modelFillTag({ type: fill.kind, stops: fill.kind === "gradient" ? fill.stops.length : undefined });
}

export function modelFillTag({ type, color = "?", stops = 0 }: OutlineFill): string {
  if (type === "solid") return color;
  if (type === "gradient") return `grad(${stops})`;
  return type === "image" ? "img" : type;
}

export function pageHeader(index: number, slideId: string | undefined, facts: readonly (string | false)[]): string {
  return `— ${joinPresent(" | ", [pageRef(index), slideId && `slideId ${slideId}`, ...facts])} —`;
}

export function compactSlideSummary(slide: RenderSlide, index: number, slideId?: string): string {
  const infos = collectLetteredInfos(slide);
  const fills = orderedUnique(infos.map(({ fill }) => fill)).join(",");
  const textColors = orderedUnique(infos.map(({ textColor }) => textColor)).join(",");
  const sizes = [...new Set(infos.flatMap(({ fontSizePx }) => fontSizePx ?? []))].sort((a, b) => b - a);
  const excerpt = quoted(
    infos
      .filter(hasText)
      .map(({ text }) => text)
      .join(" / "),
    SUMMARY_CHARS,
  );
  const header = pageHeader(index, slideId, [
    `${infos.length} elements`,
    `bg ${fillTag(slide.background)}`,
    fills && `fills ${fills}`,
    textColors && `txc ${textColors}`,
    sizes.length > 0 && `fonts ${sizes.slice(0, SUMMARY_SIZES).join(",")}px`,
  ]);
  return excerpt ? `${header}\n  text ${excerpt}` : header;
}

export function elementPreview(info: NodeInfo): string {
  const { x, y, w, h, autofit, fontSizePx, fill, strokeColor, textColor, groupId } = info;
  const outOfReach = info.diagram ? "smartart-part" : "nested-group";
  return joinPresent(" | ", [
    info.id,
    info.type,
    `box ${x},${y},${w},${h}`,
    autofit && fitTag(autofit, info.fontScale),
    fontSizePx !== undefined && `${fontSizePx}px`,
    fill && `fill ${fill}`,
    strokeColor && `stroke ${strokeColor}`,
    textColor && `txc ${textColor}`,
    joinPresent(" ", [groupId ? `group ${groupId}` : info.inGroup && outOfReach, info.locked && "locked"]),
    quoted(info.text, PREVIEW_CHARS),
  ]);
}

export function modelElementPreview({ id, type, box, fill, stroke, text }: OutlineElement, factor: number): string {
  const paragraphs = text?.paragraphs ?? [];
  const allRuns = paragraphs.flatMap(({ runs }) => runs);
  const largestPt = maxOf(
    allRuns.map(({ fontSize = 0 }) => fontSize),
    0,
  );
  const [textColor] = orderedUnique(allRuns.map(({ color }) => color));
  return joinPresent(" | ", [
    id,
    type,
    `box ${[box.x, box.y, box.cx, box.cy].map((emu) => emuToPx(emu, factor)).join(",")}`,
    text && fitTag(text.autofit, text.fontScale),
    largestPt > 0 && `${ptToPx(largestPt, factor)}px`,
    fill && `fill ${modelFillTag(fill)}`,
    stroke && `stroke ${modelFillTag(stroke.fill)}/${emuToPx(stroke.width, factor)}`,
    textColor && `txc ${textColor}`,
    quoted(paragraphs.map(({ runs }) => runs.map((run) => run.text).join("")).join(" / "), PREVIEW_CHARS),
  ]);
}

function fitTag(autofit: string, fontScale = 1): string {
  return fontScale === 1 ? `fit ${autofit}` : `fit ${autofit}@${percent(fontScale)}`;
}

/** The beginning of a text without line breaks. Empty if it is blank. */
function quoted(text: string, limit: number): string {
  const line = text.replace(/\s+/g, " ").trim();
  return line && `"${line.slice(0, limit)}"`;
}

/** Gives charts that agents draw the deck's looks, as `buildChartBlockOps` does, where the agent left these open. */
import { contrastRatio, luminance } from "../../../ooxml/drawing/portable.ts";
import { compact, EMU_PER_PX, isRecord, mapValues } from "../../../shared/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { RenderSlide } from "../../render/index.ts";
import { ptToPx } from "../../render/portable.ts";
import { buildChartBlockOps } from "../blocks/data-blocks.ts";
import { emuBox } from "../node-ops.ts";
import { cardBelow, type PageLook } from "./open-looks.ts";
import { boxOf } from "./sent-texts.ts";

const READABLE = 4.5;
/** Matches the unit at the end of a series's name, as in "Revenue ($M)". */
const UNIT = /[(（]([^()（）]+)[)）]\s*$/;

/**
 * Returns the chart, in pixels of the page like `op`, and on a busy page the ops of a card behind it. `below` are the
 * ops that were drawn before the chart. `captions` are ops that run after it, if its unit would be seen nowhere: `texts`
 * is what the page says.
 */
export function inDeckChart(
  op: OpRecord,
  below: readonly OpRecord[],
  { card: _, ...house }: PageLook,
  page: RenderSlide,
  slideIndex: number,
  texts: readonly string[],
): { chart: OpRecord; cards: OpRecord[]; captions: OpRecord[] } {
  const box = boxOf(op);
  const { kind, categories, series } = op;
  const asSent = { chart: op, cards: [], captions: [] };
  if (op.op !== "addChart" || !box || typeof kind !== "string" || !areTexts(categories) || !areSeries(series))
    return asSent;
  const sentCard = cardBelow(op, below);
  const fill = sentCard ? sentCard.fill : house.isBusy ? house.paper : house.background;
  const level = typeof fill === "string" ? luminance(fill) : undefined;
  if (typeof fill !== "string" || level === undefined) return asSent;

  const { widthPx, heightPx, scale } = page;
  const region = { x: box.x / widthPx, y: box.y / heightPx, w: box.w / widthPx, h: box.h / heightPx };
  const size = emuBox(page, { x: 0, y: 0, w: widthPx, h: heightPx });
  const style = sentCard ? { ...house, card: { fill } } : house;
  // Agents that draw a chart write its caption themselves. Only a unit is added if it was in the name of the series,
  // since there is no legend.
  const [, unit] = UNIT.exec(String(series[0]?.name ?? "")) ?? [];
  const hasLegend = op.legendPos !== undefined && op.legendPos !== "none";
  const isUnitSeen = !unit || hasLegend || [op.title, ...texts].some((text) => String(text ?? "").includes(unit));
  const block = { chartKind: kind, categories, series, ...(isUnitSeen && { caption: "" }) };
  const built = buildChartBlockOps(size, slideIndex, region, block, style);
  const chart = built.at(-1);
  if (!chart) return asSent;
  const { dataLabels, gridlines, gapWidthPct, seriesColors, pointColors, legendPos, textColor, textFont } = chart;
  const fontSize = ptToPx(Number(chart.fontSize), scale);
  const captions = built.filter((each) => each.kind === "textbox");
  const cards = sentCard ? [] : built.slice(0, -1 - captions.length);
  const hasMarks = op.seriesColors !== undefined || op.pointColors !== undefined;
  const isReadable = typeof op.textColor === "string" && contrastRatio(op.textColor, level) >= READABLE;
  const dressed = compact({
    legendPos,
    textFont,
    fontSize,
    // Horizontal bars always have enough room for their labels, so they keep the defaults.
    ...(op.barDir !== "bar" && { dataLabels, gridlines, gapWidthPct }),
    ...(!hasMarks && { seriesColors, pointColors }),
    ...op,
    ...(cards.length + captions.length > 0 &&
      isRecord(chart.offset) && { offset: mapValues(chart.offset, (emu) => (Number(emu) * scale) / EMU_PER_PX) }),
    textColor: isReadable ? op.textColor : textColor,
  });
  return { chart: dressed, cards, captions };
}

function areTexts(sent: unknown): sent is string[] {
  return Array.isArray(sent) && sent.every((text) => typeof text === "string");
}

function areSeries(sent: unknown): sent is { name: string; values: number[] }[] {
  return (
    Array.isArray(sent) &&
    sent.every(
      (one) => isRecord(one) && Array.isArray(one.values) && one.values.every((value) => typeof value === "number"),
    )
  );
}

/** The ops that make and change charts. */
import { z } from "zod";
import { compact, isOneOf, isRecord } from "../../../../shared/index.ts";
import {
  CHART_TEXT_FIELDS,
  type ChartElement,
  type ChartModel,
  type ChartTextEdit,
  describeChart,
  editChartElement,
  editChartInPlace,
  editChartText,
  type GroupElement,
  markChartEditable,
  type OpenedPptx,
  PIE_KINDS,
  patchGroupChildXml,
  type SlideModel,
  writtenKind,
} from "../../../file/index.ts";
import { nullAsAbsent, readField } from "../../fields.ts";
import { GuidedError, needs, refusal } from "../../guided-error.ts";
import { defineOp, type OpContext, type OpRecord } from "../../op.ts";
import { childOf, resolveElement, resolveElementOrChild } from "../../targets.ts";
import { rereadElement } from "../reread.ts";
import { addChartOp } from "./add-chart.ts";
import { CHART_PATCH, type ChartPatch } from "./chart-fields.ts";
import { colorsOnMarks } from "./label-colors.ts";
import { editedLabelPlaces, labelPlaces } from "./line-labels.ts";
import { expandMarks } from "./mark-colors.ts";
import { chartMarksFor, colorsBesideOwn } from "./marks.ts";
import { chartTextColorFor, validateChartText } from "./text-options.ts";

const TEXT_EDITS: z.ZodType<ChartTextEdit[]> = z
  .array(
    z
      .object({
        field: z.enum(CHART_TEXT_FIELDS),
        seriesIndex: nullAsAbsent(z.number()),
        pointIndex: nullAsAbsent(z.number()),
        axisId: nullAsAbsent(z.string()),
        replace: z.string(),
      })
      .transform(compact),
  )
  .min(1);

/** Changes the texts of a chart in place. Its formats and numbers stay as they are. */
const setChartTextOp = defineOp({
  scope: "slide",
  buildsOnContent: true,
  validate(op, ctx) {
    const target = chartTextElement(op, ctx);
    const edits = TEXT_EDITS.safeParse(op.edits);
    if (edits.success) return { ...target, edits: edits.data };
    throw new GuidedError(
      "setChartText needs edits:[{field,seriesIndex?,pointIndex?,axisId?,replace}]; use targets from read_slide.",
    );
  },
  apply({ slide, el, group, edits }, { opened }) {
    const { affectedText, warnings } = editChartText(opened, slide, el, edits);
    // If other frames use the same chart part, this one now refers to a copy of it.
    if (group && affectedText.length > 0 && !patchGroupChildXml(group, el, () => el.anchor.originalXml))
      throw new GuidedError("Could not update the chart frame in its group.");
    return { after: compact({ elementId: el.id, affectedText, warnings: warnings.length > 0 ? warnings : undefined }) };
  },
});

function chartTextElement(op: OpRecord, ctx: OpContext): { slide: SlideModel; el: ChartElement; group?: GroupElement } {
  const target = resolveElementOrChild(ctx, op, { types: ["chart"] });
  if ("el" in target) return target;
  const el = childOf(target);
  if (el?.type === "chart") return { slide: target.slide, el, group: target.group };
  throw new GuidedError("setChartText requires a directly editable chart in the specified group.");
}

/**
 * Changes data and looks in place. A new kind requires writing the whole chart again, which loses formats that the
 * model doesn't have. An op with `inPlace` fails instead.
 */
const setChartOp = defineOp({
  scope: "slide",
  buildsOnContent: true,
  setsColors: true,
  validate(op, ctx) {
    const target = resolveElement(ctx, op, { types: ["chart"] });
    if (!isRecord(op.patch)) throw needs(op, '"patch": a chart edit object');
    validateChartText(op.patch, 'op "setChart" patch.', { nullable: true });
    const patch = withoutSameKind(compact(readField(op, "patch", CHART_PATCH)), target.el.chart);
    return { ...target, patch: patch.kind ? patch : withXValues(patch, target.el.chart) };
  },
  apply({ patch, ...target }, { opened }, op) {
    const { index, slide, el } = target;
    if (editChartInPlace(opened, slide, el, patch)) {
      const edited = rereadElement(opened, target);
      if (edited.type !== "chart") return { after: { elementId: edited.id } };
      const places = editedLabelPlaces(el.chart, edited.chart);
      const labelColors = patch.labelColors ? [] : colorsOnMarks(el.chart, edited.chart, places.labelsAtFoot);
      const looks = compact({
        ...looksOfAdded(opened, index, el.chart, patch),
        ...places,
        labelColors: labelColors.some(Boolean) ? labelColors : undefined,
      });
      if (Object.keys(looks).length === 0) return { after: { elementId: edited.id } };
      const reread = { ...target, slide: opened.deck.slides[index] ?? slide, el: edited };
      editChartInPlace(opened, reread.slide, edited, looks);
      return { after: { elementId: rereadElement(opened, reread).id } };
    }
    if (op.inPlace === true) throw refusal(op, `chart "${el.id}" would have to be written anew`);
    const { descr } = el;
    markChartEditable(slide, el.id);
    const completed = compact({
      ...fallbackStyles(opened, index, el.chart, patch),
      ...patch,
      ...newSlices(opened, index, el.chart, patch),
      ...(patch.switchRowCol ? {} : labelPlaces({ ...el.chart, kind: writtenKind(el.chart), ...patch })),
    });
    const isWritten = editChartElement(opened, index, el.id, completed);
    if (descr) describeChart(slide, el.id, descr);
    const edited = isWritten ? rereadElement(opened, target) : undefined;
    // A chart without any values isn't read as a chart, and could never be edited again.
    if (edited?.type !== "chart") throw refusal(op, `chart "${el.id}" rejected the edit`);
    return { after: { elementId: edited.id } };
  },
});

/** Drops the kind if it stays the same. Agents that change a chart's data often name its kind as well. */
function withoutSameKind(patch: ChartPatch, chart: ChartModel): ChartPatch {
  const { kind, barDir, ...others } = patch;
  const before = { kind: writtenKind(chart), barDir: chart.barDir ?? "col" };
  const after = { kind: kind ?? before.kind, barDir: barDir ?? (kind ? "col" : before.barDir) };
  return after.kind === before.kind && after.barDir === before.barDir ? others : patch;
}

/** Chooses looks for added series that differ from those of the existing ones. */
function looksOfAdded(opened: OpenedPptx, index: number, chart: ChartModel, patch: ChartPatch): ChartPatch {
  const { series, categories, legendPos } = chart;
  const count = (patch.series?.length ?? 0) - series.length;
  const [first, another] = series;
  if (count <= 0 || patch.colorScheme || !first) return {};
  const others = first.pointColors?.flatMap((color) => (color && color !== first.color ? color : [])) ?? [];
  const colors = colorsBesideOwn(opened, index, { own: series.flatMap(({ color = "" }) => color), others, count });
  const colorScheme = colors.length > 0 ? [...series.map(() => undefined), ...colors] : undefined;
  if (another) return compact({ colorScheme });
  // A single bar can be highlighted. Bars in several colours would look like different series.
  const points = others.length > 1 ? (patch.categories ?? categories).map(() => null) : undefined;
  return compact({
    colorScheme,
    pointColors: points && { 0: byIndex(points) },
    legendPos: legendPos || patch.legendPos ? undefined : "b",
  });
}

/**
 * Restores the X values of a scatter chart. It is read with empty categories, and these are sent back with the new
 * numbers.
 */
function withXValues(patch: ChartPatch, { series }: ChartModel): ChartPatch {
  const { categories, ...others } = patch;
  if (!categories || !series[0]?.xValues) return patch;
  if (categories.every((text) => text.trim() === "")) return others;
  if (categories.every((text) => Number.isFinite(Number.parseFloat(text)))) return patch;
  throw new GuidedError(
    'The categories of a scatter chart are its X values: send numbers, such as ["0.7","1.8"], or leave them out.',
  );
}

/**
 * The looks of a new chart on this slide, for a chart without colours of its own. A chart with a theme of its own keeps
 * the colours that it takes from there.
 */
function fallbackStyles(opened: OpenedPptx, index: number, chart: ChartModel, patch: ChartPatch): ChartPatch {
  const ownTextColor = chart.defaultTextColor ?? chart.catAxis?.labelColor ?? chart.legendColor;
  const textColor = ownTextColor ? undefined : chartTextColorFor(opened, index);
  if (patch.colorScheme || hasColors(chart)) return compact({ textColor });

  const { kind = chart.kind, categories = chart.categories, series = chart.series } = patch;
  const data = patch.switchRowCol ? { categories: series, series: categories } : { categories, series };
  const marks = chartMarksFor(opened, index, { kind, ...data }, chart.hasOwnTheme && chart.themePalette);
  const pointColors = marks.pointColors && byIndex(marks.pointColors.map(byIndex));
  return compact({ textColor, colorScheme: marks.seriesColors, pointColors });
}

function hasColors({ series }: ChartModel): boolean {
  return series.some(({ color, pointColors }) => color || pointColors?.some(Boolean));
}

/**
 * The colours of the slices if a chart with colours becomes a pie. Its bars usually have the same colour, in which
 * slices couldn't be told apart.
 */
function newSlices(opened: OpenedPptx, index: number, chart: ChartModel, patch: ChartPatch): ChartPatch {
  const { kind, colorScheme, categories = chart.categories, series = chart.series } = patch;
  const [first, ...others] = chart.series;
  if (!first || chart.kind === "pie" || !isOneOf(kind, PIE_KINDS) || colorScheme || !hasColors(chart)) return {};
  const count = (patch.switchRowCol ? series : categories).length || first.values.length;
  const points = first.pointColors?.filter(Boolean) ?? [];
  if (!patch.switchRowCol && new Set(points).size >= count) return {};
  const own = [first.color ?? points[0] ?? ""].filter(Boolean);
  const further = colorsBesideOwn(opened, index, {
    own,
    others: [...points, ...others.map(({ color }) => color)].flatMap((color = "") => color || []),
    count: count - own.length,
  });
  const slices = expandMarks([...own, ...(further.length > 0 ? further : (chart.themePalette ?? []))], count);
  const rings = patch.switchRowCol ? categories : series;
  return { pointColors: byIndex(rings.map((_, ring) => ({ ...byIndex(slices), ...patch.pointColors?.[ring] }))) };
}

function byIndex<T>(list: readonly T[]): Record<string, T> {
  return Object.fromEntries(list.entries());
}

export const CHART_OPS = { addChart: addChartOp, setChartText: setChartTextOp, setChart: setChartOp };

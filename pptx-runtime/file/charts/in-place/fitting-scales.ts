/** Adapts the fixed scales of value axes to data that has changed. */
import { isDeepStrictEqual } from "node:util";
import { maxOf, minOf, sumOf } from "../../../../shared/index.ts";
import { BUILT_IN_UNITS } from "../parse/axes.ts";
import { placePoints } from "../parse/point-caches.ts";
import { patchXml, type SpanPatch } from "../text/span-patches.ts";
import { spans, type XmlSpanNode } from "../text/span-tree.ts";
import { settingsXml } from "../write/fragments.ts";
import { adding, removing, setting } from "./elements.ts";

/** The smallest and the largest number that is drawn along an axis. */
interface Extent {
  readonly low: number;
  readonly high: number;
}

interface ValueAxis {
  readonly node: XmlSpanNode;
  /** The kinds and directions of the plots along the axis, on which the number of its automatic steps depends. */
  readonly plots: readonly (string | undefined)[];
  /** Undefined for shares of 100%, and without any data. */
  readonly extent: Extent | undefined;
}

/** The plots whose first axis has values as well. */
const OF_POINTS = ["c:scatterChart", "c:bubbleChart"];
/** The share of a fixed scale below which data can no longer be read from it. */
const READABLE = 0.2;
const MAX_STEPS = 20;
const AFTER_STEP = ["minorUnit", "dispUnits", "extLst"];
/** An automatic scale up to five can have steps of a half. */
const FEW_STEPS = 5;
/** The part of a number format that tells its precision, for positive numbers. */
const PRECISION = /^[^;0]*0+(?:\.(?<decimals>[0#]+))?(?<thousands>,*)(?<rest>[^;]*)/;

/**
 * Moves the ends of fixed scales so that no data is cut off. If the numbers are now of another magnitude, the scale
 * becomes automatic, and so does its display unit. `before` is the part before the change: a scale stays as it is if its
 * data does.
 */
export function withFittingScales(xml: string, before: string): string {
  const earlier = valueAxes(before);
  const patches = valueAxes(xml).flatMap(({ node, extent, plots }, at) => {
    const old = earlier[at];
    if (!extent) return [];
    const hasSameData = isDeepStrictEqual(extent, old?.extent);
    return [
      ...(hasSameData ? [] : scalePatches(node, extent, old?.extent)),
      ...(hasSameData && isDeepStrictEqual(plots, old?.plots) ? [] : stepPatches(node, extent)),
    ];
  });
  return patches.length > 0 ? patchXml(xml, patches) : xml;
}

function valueAxes(xml: string): ValueAxis[] {
  const plotArea = spans(xml).child("c:chartSpace")?.child("c:chart")?.child("c:plotArea");
  const plots = plotArea?.children.filter((child) => child.child("c:ser")) ?? [];
  return (plotArea?.all("c:valAx") ?? []).map((node) => {
    const id = node.child("c:axId")?.attr("val");
    const own = plots.flatMap((plot) => {
      const place = plot.all("c:axId").findIndex((axis) => axis.attr("val") === id);
      return place < 0 ? [] : { plot, place };
    });
    const numbers = own.flatMap(({ plot, place }) => drawnAlong(plot, place));
    const extent = { low: minOf(numbers, Number.POSITIVE_INFINITY), high: maxOf(numbers, Number.NEGATIVE_INFINITY) };
    return {
      node,
      plots: own.flatMap(({ plot }) => [plot.name, plot.child("c:barDir")?.attr("val")]),
      extent: numbers.length > 0 ? extent : undefined,
    };
  });
}

/** The numbers of a plot along one of its axes. Those of stacked series are added up. */
function drawnAlong(plot: XmlSpanNode, axis: number): number[] {
  const grouping = plot.child("c:grouping")?.attr("val");
  if (grouping === "percentStacked") return [];
  const source = !OF_POINTS.includes(plot.name) ? "c:val" : axis === 0 ? "c:xVal" : "c:yVal";
  const series = plot.all("c:ser").map((one) => {
    const points = one.child(source)?.descendants("c:pt") ?? [];
    return placePoints(points.map((point) => [Number(point.attr("idx")), Number(point.child("c:v")?.content)]));
  });
  if (grouping !== "stacked") return series.flat().filter((value): value is number => Number.isFinite(value));
  const [longest = []] = series.toSorted((a, b) => b.length - a.length);
  return [...longest.keys()].flatMap((at) => {
    const values = series.map((one) => one[at] || 0);
    return [values.filter((value) => value > 0), values.filter((value) => value < 0)].map(sumOf);
  });
}

function scalePatches(axis: XmlSpanNode, extent: Extent, old: Extent | undefined): SpanPatch[] {
  const scaling = axis.child("c:scaling");
  const numberIn = (owner: XmlSpanNode | undefined, name: string) => {
    const val = owner?.child(name)?.attr("val");
    return val === undefined ? undefined : Number(val);
  };
  const [min, max] = [numberIn(scaling, "c:min"), numberIn(scaling, "c:max")];
  const step = scaling?.child("c:logBase") ? undefined : numberIn(axis, "c:majorUnit");
  const units = axis.child("c:dispUnits");
  const [unit = numberIn(units, "c:custUnit")] = BUILT_IN_UNITS[units?.child("c:builtInUnit")?.attr("val") ?? ""] ?? [];
  const isBelow = (limit: number) => sizeOf(extent) < limit && !(old && sizeOf(old) < limit);
  const unitPatches = unit && isBelow(unit) ? removing(units) : [];

  const isCut = { min: min !== undefined && extent.low < min, max: max !== undefined && extent.high > max };
  const moved = {
    min: step && isCut.min ? atStep(Math.floor(extent.low / step), step) : min,
    max: step && isCut.max ? atStep(Math.ceil(extent.high / step), step) : max,
  };
  const steps = step ? ((moved.max ?? extent.high) - (moved.min ?? Math.min(extent.low, 0))) / step : 0;
  if (steps > MAX_STEPS || (max !== undefined && isBelow(READABLE * max))) {
    const ends = [min === 0 && !isCut.min ? [] : ["c:min"], "c:max"].flat();
    const fixed = [...ends.map((end) => scaling?.child(end)), axis.child("c:majorUnit"), axis.child("c:minorUnit")];
    return [...fixed.flatMap(removing), ...unitPatches];
  }
  const endPatches = (["max", "min"] as const).flatMap((end) => {
    if (!scaling || !isCut[end]) return [];
    return step ? setting(scaling, end, moved[end] ?? 0, ["extLst"]) : removing(scaling.child(`c:${end}`));
  });
  return [...endPatches, ...unitPatches];
}

/** Fixes steps that would otherwise be finer than the axis's number format, which would then write numbers twice. */
function stepPatches(axis: XmlSpanNode, extent: Extent): SpanPatch[] {
  const {
    decimals = "",
    thousands = "",
    rest,
  } = PRECISION.exec(axis.child("c:numFmt")?.attr("formatCode") ?? "")?.groups ?? {};
  if (rest === undefined || ["c:majorUnit", "c:dispUnits"].some((name) => axis.child(name))) return [];
  const finest = atStep(10 ** (3 * thousands.length - decimals.length), rest.includes("%") ? 0.01 : 1);
  const steps = sizeOf(extent) / finest;
  return steps >= 1 && steps <= FEW_STEPS ? adding(axis, settingsXml({ majorUnit: finest }), AFTER_STEP) : [];
}

function sizeOf({ low, high }: Extent): number {
  return Math.max(Math.abs(low), Math.abs(high));
}

/** A multiple of a step, without the rounding errors of fractions such as 0.05. */
function atStep(count: number, step: number): number {
  return Number((count * step).toPrecision(12));
}

/** Reads data labels, which can be set for a plot, a series or a point. */

import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact } from "../../../../shared/index.ts";
import type {
  ChartLabelField,
  ChartLabelLook,
  ChartLabelPlace,
  ChartLabelPoint,
  ChartModel,
  ChartSeriesModel,
} from "../../model/index.ts";
import type { Plots } from "./plots.ts";
import { readCacheFormat } from "./point-caches.ts";
import {
  borderOf,
  extensionsOf,
  flag,
  formatCodeOf,
  intVal,
  isOn,
  type MaybeElement,
  type MaybeTheme,
  nonEmpty,
  placeOf,
  solidColor,
  strokeOf,
  unlessGeneral,
  val,
} from "./settings.ts";
import { textLook } from "./text-look.ts";
import { richParagraphs, textOfPiece } from "./titles.ts";

const PLACES: readonly ChartLabelPlace[] = ["bestFit", "ctr", "inBase", "inEnd", "outEnd", "l", "r", "t", "b"];
const FIELDS: readonly ChartLabelField[] = [
  "BUBBLESIZE",
  "CATEGORYNAME",
  "CELLRANGE",
  "PERCENTAGE",
  "SERIESNAME",
  "VALUE",
  "XVALUE",
  "YVALUE",
];
const CONTENTS = ["c:showVal", "c:showPercent", "c:showSerName", "c:showCatName"];

export function readDataLabels(plots: Plots, theme: MaybeTheme): Pick<ChartModel, "dataLabels" | "dataLabelPoints"> {
  const owners = plots.all.flatMap(({ element }) => [
    { labels: labelsOf(element) },
    ...element.all("c:ser").map((ser, position) => ({
      labels: labelsOf(ser),
      serIdx: intVal(ser, "c:idx") ?? position,
      source: valuesOf(ser),
    })),
  ]);
  const points = owners.flatMap(({ labels, ...owner }) => (labels ? pointLabels(labels, theme, owner) : []));
  return {
    dataLabels: flag(owners.some(({ labels }) => showsContent(labels)) || points.some(({ on }) => on)),
    dataLabelPoints: nonEmpty(points),
  };
}

/**
 * Reads the labels of a series. Without any of its own, it has those of its plot. If each of its `count` points has its
 * own label, what these have in common applies: some programs then leave defaults for the series, which show nowhere.
 */
export function readSeriesLabels(
  ser: XmlElement,
  plot: XmlElement,
  theme: MaybeTheme,
  count: number,
): Pick<ChartSeriesModel, "dataLabels" | "labelLook"> {
  const labels = ser.given("c:dLbls") ?? plot.given("c:dLbls");
  if (!labels) return { dataLabels: false };
  const lookOf = (label: XmlElement) => compact(labelLook(label, labels, theme, valuesOf(ser)));
  const points = labels.all("c:dLbl").filter((label) => !isOn(label, "c:delete"));
  const [first, ...others] = points.length >= count ? points.map(lookOf) : [];
  const shared = Object.entries(first ?? {}).filter(([key, value]) =>
    others.every((other) => other[key as keyof ChartLabelLook] === value),
  );
  return {
    dataLabels: showsContent(labels) && !isOn(labels, "c:delete"),
    labelLook: { ...lookOf(labels), ...Object.fromEntries(shared) },
  };
}

/** The labels of a plot, series or point. Undefined if it has none or has deleted them. */
function labelsOf(owner: XmlElement): MaybeElement {
  const labels = owner.given("c:dLbls");
  return isOn(labels, "c:delete") ? undefined : labels;
}

function valuesOf(ser: XmlElement): MaybeElement {
  return ser.child("c:val") ?? ser.child("c:yVal");
}

function showsContent(labels: MaybeElement): boolean {
  return CONTENTS.some((content) => isOn(labels, content)) || showsCell(labels) === true;
}

function showsCell(labels: MaybeElement): boolean | undefined {
  const extension = extensionsOf(labels).find((ext) => ext.child("c15:showDataLabelsRange"));
  return extension && isOn(extension, "c15:showDataLabelsRange");
}

function pointLabels(
  labels: XmlElement,
  theme: MaybeTheme,
  { serIdx, source }: { serIdx?: number; source?: MaybeElement },
): ChartLabelPoint[] {
  return labels.all("c:dLbl").flatMap((label): ChartLabelPoint[] => {
    const idx = intVal(label, "c:idx");
    if (idx === undefined) return [];
    if (isOn(label, "c:delete"))
      return [compact({ idx, on: false, pct: false, ser: false, cat: false, val: false, serIdx })];
    const look = labelLook(label, labels, theme, source);
    const on = look.val || look.pct || look.ser || look.cat || look.cell === true;
    return [compact({ idx, on, ...look, text: ownText(label), movedBy: movedBy(label), serIdx })];
  });
}

function movedBy(label: XmlElement): ChartLabelPoint["movedBy"] {
  const { x = 0, y = 0, xMode, yMode } = placeOf(label) ?? {};
  return (x === 0 && y === 0) || xMode === "edge" || yMode === "edge" ? undefined : { x, y };
}

/** The text of a label. The text of a field is only a placeholder for its value. */
function ownText(label: XmlElement): ChartLabelPoint["text"] {
  const paragraphs = richParagraphs(label).map(({ children }) =>
    children.flatMap((piece) => {
      const field = piece.name === "a:fld" ? FIELDS.find((one) => one === piece.attr("type")) : undefined;
      return field ? { field } : textOfPiece(piece) || [];
    }),
  );
  const pieces = paragraphs
    .filter((paragraph) => paragraph.length > 0)
    .flatMap((paragraph, at) => (at > 0 ? ["\n", ...paragraph] : paragraph));
  return pieces.some((piece) => typeof piece !== "string" || piece.trim()) ? pieces : undefined;
}

/** The format of `label`. What it doesn't specify is taken from its `group`. */
function labelLook(label: XmlElement, group: XmlElement, theme: MaybeTheme, source: MaybeElement): ChartLabelLook {
  const shows = (name: string) => isOn(label.given(name) ? label : group, name);
  return {
    ...textLook(group, theme),
    ...textLook(label, theme),
    cell: flag(showsCell(label) ?? showsCell(group) ?? false),
    val: shows("c:showVal"),
    pct: shows("c:showPercent"),
    ser: shows("c:showSerName"),
    cat: shows("c:showCatName"),
    fmt: labelFormat(label.child("c:numFmt") ? label : group, source),
    separator: (label.child("c:separator") ?? group.child("c:separator"))?.text,
    place: labelPlace(label) ?? labelPlace(group),
    fill: solidColor((label.child("c:spPr") ? label : group).child("c:spPr"), theme),
    border: borderOf(label.child("c:spPr") ? label : group, theme),
    leaderLine: isOn(group, "c:showLeaderLines") ? strokeOf(group.child("c:leaderLines"), theme) : undefined,
  };
}

function labelPlace(labels: XmlElement): ChartLabelPlace | undefined {
  return PLACES.find((place) => place === val(labels, "c:dLblPos"));
}

/** The number format of labels. If they have none, or are linked to their source, it is that of the cells. */
function labelFormat(labels: XmlElement, source: MaybeElement): string | undefined {
  const [own, cells] = [formatCodeOf(labels), unlessGeneral(readCacheFormat(source))];
  return labels.child("c:numFmt")?.flag("sourceLinked") ? (cells ?? unlessGeneral(own)) : (own ?? cells);
}

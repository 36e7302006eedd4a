/** Data labels are set on a plot, on a series or on a point; the model has one set of switches and a list of points. */

import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact } from "../../../../shared/index.ts";
import type { ChartLabelPlace, ChartLabelPoint, ChartModel } from "../../model/index.ts";
import type { Plots } from "./plots.ts";
import {
  boldOf,
  flag,
  formatCodeOf,
  intVal,
  isOn,
  type MaybeElement,
  type MaybeTheme,
  nonEmpty,
  sizePtOf,
  solidColor,
  textDefaultsOf,
  unlessGeneral,
  val,
} from "./settings.ts";
import { richLines } from "./titles.ts";

type LabelLook = Omit<ChartLabelPoint, "idx" | "serIdx">;

interface OwnerLabels extends LabelLook {
  points: ChartLabelPoint[];
}

const PLACES: readonly ChartLabelPlace[] = ["bestFit", "ctr", "inBase", "inEnd", "outEnd", "l", "r", "t", "b"];

export function labelPlace(labels: MaybeElement): ChartLabelPlace | undefined {
  return PLACES.find((place) => place === val(labels, "c:dLblPos"));
}

export function readDataLabels(plots: Plots, theme: MaybeTheme): Partial<ChartModel> {
  const owners = plots.all.flatMap(({ element }) => [
    ...dLblsInfo(element, theme),
    ...element.all("c:ser").flatMap((ser, position) => dLblsInfo(ser, theme, intVal(ser, "c:idx") ?? position)),
  ]);
  const dataLabelPoints = nonEmpty(owners.flatMap((owner) => owner.points));
  const leading = owners.find((owner) => owner.on);
  if (!leading) return { dataLabelPoints };
  const separators = plots.all
    .flatMap(({ element }) => [element, ...element.all("c:ser")])
    .map((owner) => owner.at("c:dLbls", "c:separator")?.text);
  return {
    dataLabelPoints,
    dataLabels: true,
    dataLabelsPct: flag(leading.pct),
    dataLabelSerName: flag(leading.ser),
    dataLabelCatName: flag(leading.cat),
    dataLabelNoValue: flag(!leading.val),
    dataLabelFmt: leading.fmt ?? owners.find((owner) => owner.fmt)?.fmt,
    dataLabelSeparator: separators.find((separator) => separator !== undefined),
    dataLabelPt: leading.sizePt ?? owners.find((owner) => owner.sizePt)?.sizePt,
    dataLabelBold: flag(owners.some((owner) => owner.bold)),
  };
}

/** The labels of a plot or a series; none when it has no labels or has deleted them. */
function dLblsInfo(owner: XmlElement, theme: MaybeTheme, serIdx?: number): OwnerLabels[] {
  const group = owner.given("c:dLbls");
  if (!group || isOn(group, "c:delete")) return [];
  const points = group.all("c:dLbl").flatMap((point) => {
    const idx = intVal(point, "c:idx");
    return idx === undefined ? [] : [compact({ idx, ...labelLook(point, group, theme), serIdx })];
  });
  const look = labelLook(group, group, theme);
  return [{ ...look, on: look.on || points.some((point) => point.on), points }];
}

/** What `label` shows and how; whatever it leaves unsaid is as its `group` says. */
function labelLook(label: XmlElement, group: XmlElement, theme: MaybeTheme): LabelLook {
  if (isOn(label, "c:delete")) return { on: false, pct: false, ser: false, cat: false, val: false };
  const shows = (name: string) => isOn(label.given(name) ? label : group, name);
  const [value, percent] = [shows("c:showVal"), shows("c:showPercent")];
  const [ser, cat] = [shows("c:showSerName"), shows("c:showCatName")];
  const [text, groupText] = [textDefaultsOf(label), textDefaultsOf(group)];
  return {
    on: value || percent || ser || cat,
    pct: percent && !value,
    ser,
    cat,
    val: value || percent,
    text: richLines(label).join("\n") || undefined,
    fmt: unlessGeneral(formatCodeOf(label) ?? formatCodeOf(group)),
    sizePt: sizePtOf(text) ?? sizePtOf(groupText),
    bold: flag(boldOf(text) ?? boldOf(groupText)),
    color: solidColor(text, theme) ?? solidColor(groupText, theme),
    place: labelPlace(label) ?? labelPlace(group),
  };
}

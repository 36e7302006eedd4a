/** Reads an extended chart part (`cx:chartSpace`) into a chart model, if it is a funnel or a sunburst. */

import type { ThemeModel } from "../../../../ooxml/drawing/portable.ts";
import { tryParseXml, type XmlElement } from "../../../../ooxml/portable.ts";
import { clamp, compact, unlessEmpty } from "../../../../shared/index.ts";
import type { ChartLabelLook, ChartModel, ChartSeriesModel } from "../../model/index.ts";
import { AXIS_TEXTS, CHART_TEXTS, defaultLookFields, lookFields } from "../../model/portable.ts";
import { accentsOf } from "./chart-style.ts";
import { MAX_EMPTY_POINTS, perPointList } from "./point-caches.ts";
import { type MaybeElement, type MaybeTheme, solidColor, val } from "./settings.ts";
import { settleLooks } from "./settled-looks.ts";
import { textLook, themeTextFields } from "./text-look.ts";
import { AUTOMATIC_TITLE } from "./titles.ts";

export function parseChartExXml(xml: string, theme?: ThemeModel): ChartModel | undefined {
  const space = tryParseXml(xml)?.child("cx:chartSpace");
  const plotArea = space?.at("cx:chart", "cx:plotArea");
  const series = plotArea?.at("cx:plotAreaRegion", "cx:series");
  const kind = series?.attr("layoutId");
  if (!space || !series || (kind !== "funnel" && kind !== "sunburst")) return undefined;

  const data = dataOf(series, space);
  const numbers = onlyChild(data, "cx:numDim")?.child("cx:lvl");
  const [values, format] = [readLvl(numbers).map(leadingNumber), numbers?.attr("formatCode")];
  if (values.every((value) => value === undefined)) return undefined;
  const levels = (onlyChild(data, "cx:strDim")?.all("cx:lvl") ?? []).map(readLvl);

  const title = space.at("cx:chart", "cx:title");
  const axis = onlyChild(plotArea, "cx:axis");
  return settleLooks({
    kind,
    categories: levels[0] ?? [],
    series: [{ values, ...readLabels(series.child("cx:dataLabels"), format, theme) }],
    title: title && (titleText(title.child("cx:tx")) || AUTOMATIC_TITLE),
    ...lookFields(CHART_TEXTS.title, textLook(title, theme)),
    ...defaultLookFields(textLook(space, theme)),
    ...themeTextFields(theme),
    sunburst:
      kind === "sunburst" ? compact({ levels, sizes: values, pointColors: pointColorsOf(series, theme) }) : undefined,
    gapWidthPct: kind === "funnel" ? funnelGapPct(axis) : undefined,
    catAxis: unlessEmpty(lookFields(AXIS_TEXTS.labels, textLook(axis, theme))),
    themePalette: accentsOf(theme),
  });
}

function dataOf(series: XmlElement, space: XmlElement): MaybeElement {
  const id = val(series, "cx:dataId") ?? "0";
  const candidates = space.child("cx:chartData")?.all("cx:data") ?? [];
  return candidates.find((data) => data.attr("id") === id) ?? candidates[0];
}

function onlyChild(parent: MaybeElement, name: string): MaybeElement {
  const [first, another] = parent?.all(name) ?? [];
  return another ? undefined : first;
}

function readLvl(level: MaybeElement): string[] {
  const points = level?.all("cx:pt") ?? [];
  const texts = new Array<string>(clamp(level?.int("ptCount") ?? 0, 0, points.length + MAX_EMPTY_POINTS)).fill("");
  for (const point of points) {
    const index = point.int("idx") ?? -1;
    if (index >= 0 && index < texts.length) texts[index] = point.text;
  }
  return texts;
}

function leadingNumber(text: string | undefined): number | undefined {
  const value = Number.parseFloat(text ?? "");
  return Number.isFinite(value) ? value : undefined;
}

/** The text of a title, which is either rich text or plain. */
function titleText(text: MaybeElement): string | undefined {
  return collectAT(text).join("") || text?.at("cx:txData", "cx:v")?.text;
}

function readLabels(
  labels: MaybeElement,
  cellFormat: string | undefined,
  theme: MaybeTheme,
): Pick<ChartSeriesModel, "dataLabels" | "labelLook"> {
  const visibility = labels?.child("cx:visibility");
  if (!labels || !visibility) return {};
  const shows = (name: string) => visibility.flag(name) ?? false;
  const [val, ser, cat] = [shows("value"), shows("seriesName"), shows("categoryName")];
  const look: ChartLabelLook = {
    ...textLook(labels, theme),
    pct: false,
    val,
    ser,
    cat,
    fmt: labels.child("cx:numFmt")?.attr("formatCode") ?? cellFormat,
  };
  return { dataLabels: val || ser || cat, labelLook: compact(look) };
}

function collectAT(element: MaybeElement): string[] {
  return element?.name === "a:t" ? [element.text] : (element?.children.flatMap(collectAT) ?? []);
}

function pointColorsOf(series: XmlElement, theme: MaybeTheme): (string | undefined)[] | undefined {
  return perPointList(
    series.all("cx:dataPt"),
    (point) => point.int("idx"),
    (point) => solidColor(point.child("cx:spPr"), theme),
  );
}

function funnelGapPct(axis: MaybeElement): number | undefined {
  const gap = leadingNumber(axis?.child("cx:catScaling")?.attr("gapWidth"));
  return gap !== undefined && gap >= 0 ? gap * 100 : undefined;
}

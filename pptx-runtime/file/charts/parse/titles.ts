/** The titles of a chart and of its axes. */

import type { XmlElement } from "../../../../ooxml/index.ts";
import type { ChartAxisModel, ChartModel, ChartSeriesModel } from "../../model/index.ts";
import { readStrPoints } from "./point-caches.ts";
import {
  boldOf,
  flag,
  isOn,
  type MaybeElement,
  type MaybeTheme,
  sizePtOf,
  solidColor,
  textDefaultsOf,
} from "./settings.ts";

/** What a title shows while nobody has written one. */
export const AUTOMATIC_TITLE = "Chart Title";

export function readChartTitle(
  chart: XmlElement,
  series: readonly ChartSeriesModel[],
  theme: MaybeTheme,
): Partial<ChartModel> {
  const element = chart.given("c:title");
  if (!element) return {};
  const titleOverlay = flag(isOn(element, "c:overlay"));
  const title = collectText(element) || readStrPoints(element.child("c:tx"))[0] || automaticTitle(chart, series);
  if (!title) return { titleOverlay };

  const [own, defaults] = [firstRunProperties(element), textDefaultsOf(element)];
  const style = own ?? defaults;
  const lines = richLines(element);
  return {
    title,
    titleLines: lines.length > 1 ? lines : undefined,
    titleOverlay,
    titlePt: sizePtOf(defaults) ?? sizePtOf(own),
    titleBold: boldOf(style),
    titleItalic: flag(style?.attr("i") === "1"),
    titleColor: solidColor(style, theme),
  };
}

export function readAxisTitle(element: MaybeElement, theme: MaybeTheme): ChartAxisModel {
  // An axis title is shown on one line.
  const title = element && richLines(element).join(" ");
  if (!title) return {};
  const style = firstRunProperties(element) ?? textDefaultsOf(element);
  return {
    title,
    titleOverlay: flag(isOn(element, "c:overlay")),
    titleSizePt: sizePtOf(style),
    titleBold: boldOf(style),
    titleItalic: flag(style?.attr("i") === "1"),
    titleColor: solidColor(style, theme),
  };
}

function automaticTitle(chart: XmlElement, series: readonly ChartSeriesModel[]): string | undefined {
  if (chart.at("c:title", "c:tx") || isOn(chart, "c:autoTitleDeleted")) return undefined;
  return (series.length === 1 && series[0]?.name) || AUTOMATIC_TITLE;
}

/** The runs of a title's rich text as one line, unless they are blank. */
function collectText(title: MaybeElement): string | undefined {
  const runs = richParagraphs(title).flatMap((paragraph) => paragraph.all("a:r"));
  const text = runs.map((run) => run.child("a:t")?.text ?? "").join("");
  return text.trim() ? text : undefined;
}

/** The lines of an element's rich text that are not blank; a paragraph or a break ends one. */
export function richLines(title: XmlElement): string[] {
  const pieceOf = (child: XmlElement) => {
    if (child.name === "a:br") return "\n";
    return child.name === "a:r" || child.name === "a:fld" ? (child.child("a:t")?.text ?? "") : "";
  };
  return richParagraphs(title)
    .flatMap((paragraph) => paragraph.children.map(pieceOf).join("").split("\n"))
    .filter((line) => line.trim());
}

function richParagraphs(title: MaybeElement): XmlElement[] {
  return title?.at("c:tx", "c:rich")?.all("a:p") ?? [];
}

function firstRunProperties(title: MaybeElement): MaybeElement {
  const [paragraph] = richParagraphs(title);
  return paragraph?.child("a:r")?.given("a:rPr") ?? paragraph?.child("a:pPr")?.given("a:defRPr");
}

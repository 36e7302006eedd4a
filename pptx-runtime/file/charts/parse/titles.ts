/** The titles of a chart and of its axes. */

import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact } from "../../../../shared/index.ts";
import type { ChartAxisModel, ChartCaption, ChartModel, ChartSeriesModel } from "../../model/index.ts";
import { AXIS_TEXTS, CHART_TEXTS, lookFields } from "../../model/portable.ts";
import { readStrPoints } from "./point-caches.ts";
import { flag, isOn, type MaybeElement, type MaybeTheme, placeOf, turnOf, val } from "./settings.ts";
import { textLook } from "./text-look.ts";

/** The text of a title that nobody has changed yet. */
export const AUTOMATIC_TITLE = "Chart Title";

export function readChartTitle(
  chart: XmlElement,
  series: readonly ChartSeriesModel[],
  theme: MaybeTheme,
): Partial<ChartModel> {
  const element = chart.given("c:title");
  if (!element) return { title: untitledChartTitle(chart, series) };
  const titleOverlay = flag(isOn(element, "c:overlay"));
  const title = collectText(element) || readStrPoints(element.child("c:tx"))[0] || automaticTitle(chart, series);
  if (!title) return { titleOverlay };

  const lines = richLines(element);
  return {
    title,
    titleLines: lines.length > 1 ? lines : undefined,
    titleOverlay,
    ...lookFields(CHART_TEXTS.title, textLook(element, theme)),
    titlePlace: placeOf(element),
  };
}

export function readAxisTitle(element: MaybeElement, theme: MaybeTheme): ChartAxisModel {
  const caption = element && readCaption(element, theme);
  if (!caption) return {};
  const { text, turn, place, ...look } = caption;
  return {
    title: text,
    titleOverlay: flag(isOn(element, "c:overlay")),
    ...lookFields(AXIS_TEXTS.title, look),
    titleTurn: turn,
    titlePlace: place,
  };
}

/** The text beside an axis, as a single line. `automatic` is the text until somebody changes it. */
export function readCaption(element: XmlElement, theme: MaybeTheme, automatic = ""): ChartCaption | undefined {
  const text = richLines(element).join(" ") || automatic;
  const body = element.at("c:tx", "c:rich", "a:bodyPr") ?? element.at("c:txPr", "a:bodyPr");
  return text ? compact({ text, ...textLook(element, theme), turn: turnOf(body), place: placeOf(element) }) : undefined;
}

function automaticTitle(chart: XmlElement, series: readonly ChartSeriesModel[]): string | undefined {
  if (chart.at("c:title", "c:tx") || isOn(chart, "c:autoTitleDeleted")) return undefined;
  return (series.length === 1 && series[0]?.name) || AUTOMATIC_TITLE;
}

/**
 * The title of a chart without one. With a single series, that is the name of the series, unless the title was deleted.
 */
function untitledChartTitle(chart: XmlElement, series: readonly ChartSeriesModel[]): string | undefined {
  return val(chart, "c:autoTitleDeleted") === "0" && series.length === 1 ? series[0]?.name || undefined : undefined;
}

/** The runs of a title's rich text as one line, unless they are blank. */
function collectText(title: MaybeElement): string | undefined {
  const runs = richParagraphs(title).flatMap((paragraph) => paragraph.all("a:r"));
  const text = runs.map((run) => run.child("a:t")?.text ?? "").join("");
  return text.trim() ? text : undefined;
}

/** The lines of an element's rich text without blank ones. Paragraphs and line breaks end a line. */
export function richLines(title: XmlElement): string[] {
  return richParagraphs(title)
    .flatMap((paragraph) => paragraph.children.map(textOfPiece).join("").split("\n"))
    .filter((line) => line.trim());
}

export function textOfPiece(piece: XmlElement): string {
  if (piece.name === "a:br") return "\n";
  return piece.name === "a:r" || piece.name === "a:fld" ? (piece.child("a:t")?.text ?? "") : "";
}

export function richParagraphs(title: MaybeElement): XmlElement[] {
  return title?.at("c:tx", "c:rich")?.all("a:p") ?? [];
}

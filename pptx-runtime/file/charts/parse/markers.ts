/** The marks at the points of a line, a scatter or a radar chart. */
import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact, unlessEmpty } from "../../../../shared/index.ts";
import type { ChartMarkerLook } from "../../model/index.ts";
import { isStockPlot, type Plot } from "./plots.ts";
import { above, borderOf, intVal, isOn, type MaybeTheme, solidColor, TRANSPARENT, val } from "./settings.ts";

/** The symbols that series without one of their own get in turn. */
const AUTOMATIC_SYMBOLS = ["diamond", "square", "triangle", "x", "star", "circle", "plus", "dot", "dash"] as const;

/** Whether a series has markers. Undefined if that depends on the chart's style. */
export function hasMarker(ser: XmlElement, plot: Plot, noLine: boolean, isCombined: boolean): boolean | undefined {
  const shown = statesMarker(ser);
  if (plot.kind === "line") return shown ?? (isOn(plot.element, "c:marker") || noLine || isStockPlot(plot));
  if (plot.kind === "scatter") return isCombined ? (shown ?? true) : shown;
  return plot.kind === "radar" ? shown : undefined;
}

function statesMarker(owner: XmlElement): boolean | undefined {
  const symbol = val(owner.child("c:marker"), "c:symbol");
  return symbol === undefined ? undefined : symbol !== "none";
}

/** Reads the marker of a series or a point. */
export function readMarker(owner: XmlElement, theme: MaybeTheme): ChartMarkerLook {
  const marker = owner.child("c:marker");
  if (!marker) return {};
  const symbol = val(marker, "c:symbol");
  // The slide is visible through a hollow marker, so its outline determines the colour.
  const isHollow = marker.at("c:spPr", "a:noFill") !== undefined;
  return compact<ChartMarkerLook>({
    marker: statesMarker(owner),
    markerSymbol: AUTOMATIC_SYMBOLS.find((one) => one === symbol),
    markerSizePt: above(0, intVal(marker, "c:size")),
    markerColor: isHollow ? TRANSPARENT : solidColor(marker.child("c:spPr"), theme),
    markerOutline: borderOf(marker, theme),
  });
}

export function readPointMarker(point: XmlElement, theme: MaybeTheme): ChartMarkerLook | undefined {
  return unlessEmpty(readMarker(point, theme));
}

export function automaticSymbol(seriesIndex = 0): ChartMarkerLook["markerSymbol"] {
  return AUTOMATIC_SYMBOLS[seriesIndex % AUTOMATIC_SYMBOLS.length];
}

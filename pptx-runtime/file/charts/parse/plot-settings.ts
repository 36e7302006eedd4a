/** The settings that belong to one kind of plot, and the view of a 3D chart. */

import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact, unlessEmpty } from "../../../../shared/index.ts";
import type {
  ChartArea3D,
  ChartBoxLook,
  ChartDataTable,
  ChartModel,
  ChartStock,
  ChartStroke,
  ChartSurface,
} from "../../model/index.ts";
import { joinedPlot, type Plot, type Plots } from "./plots.ts";
import { perPointList } from "./point-caches.ts";
import {
  above,
  flag,
  intVal,
  isOn,
  type MaybeElement,
  type MaybeTheme,
  outlineOf,
  solidColor,
  statedBorderOf,
  strokeOf,
  TRANSPARENT,
  val,
} from "./settings.ts";
import { textLook } from "./text-look.ts";

/** The default gap between bars, and between the rows of a 3D chart, in percent of a bar. */
const DEFAULT_GAP_PCT = 150;
const PLOTS_3D = ["c:bar3DChart", "c:area3DChart", "c:line3DChart", "c:pie3DChart"];
const SURFACES = ["c:surface3DChart", "c:surfaceChart"];

export function readPlotSettings({ kind, element: plot }: Plot, theme: MaybeTheme): Partial<ChartModel> {
  switch (kind) {
    case "bar":
      return {
        grouping: val(plot, "c:grouping"),
        barDir: val(plot, "c:barDir") === "bar" ? "bar" : "col",
        gapWidthPct: intVal(plot, "c:gapWidth") ?? DEFAULT_GAP_PCT,
        overlapPct: intOrZero(plot, "c:overlap"),
        seriesLines: lineIn(plot, "c:serLines", theme),
      };
    case "area":
    case "line":
      return { grouping: val(plot, "c:grouping") };
    case "pie":
      return {
        holePct: intOrZero(plot, "c:holeSize") ?? (plot.name === "c:doughnutChart" ? 50 : 0),
        firstSliceAngDeg: intOrZero(plot, "c:firstSliceAng"),
        varyColors: ["0", "false"].includes(val(plot, "c:varyColors") ?? "") ? false : undefined,
      };
    case "scatter":
      return {
        scatterStyle: val(plot, "c:scatterStyle") || undefined,
        bubbleScale: above(0, intVal(plot, "c:bubbleScale")),
        bubbleSizeIsWidth: flag(val(plot, "c:sizeRepresents") === "w"),
      };
    case "radar": {
      const style = val(plot, "c:radarStyle");
      return { radarStyle: style === "filled" || style === "marker" ? style : "standard" };
    }
    case "surface":
      return {};
  }
}

/** The format of a line that a plot has if it contains an element of this name. */
export function lineIn(plot: XmlElement, name: string, theme: MaybeTheme): ChartStroke | undefined {
  return plot.child(name) && strokeOf(plot.child(name), theme);
}

/** The number in an element, or zero if that has no number. Undefined without the element. */
function intOrZero(plot: XmlElement, name: string): number | undefined {
  return plot.child(name) && (intVal(plot, name) ?? 0);
}

export function readStock(plots: Plots, theme: MaybeTheme): ChartStock | undefined {
  const plot = joinedPlot(plots)?.element;
  if (!plot) return undefined;
  const hiLowStroke = lineIn(plot, "c:hiLowLines", theme);
  const upDownBars = plot.child("c:upDownBars");
  return compact<ChartStock>({
    hiLowLines: hiLowStroke !== undefined,
    hiLowStroke: unlessEmpty(hiLowStroke ?? {}),
    upDownBars: upDownBars !== undefined,
    gapWidthPct: above(-1, intVal(upDownBars, "c:gapWidth")),
    upBar: readBoxLook(upDownBars?.child("c:upBars"), theme),
    downBar: readBoxLook(upDownBars?.child("c:downBars"), theme),
    dropLines: lineIn(plot, "c:dropLines", theme),
  });
}

function readBoxLook(box: MaybeElement, theme: MaybeTheme): ChartBoxLook | undefined {
  if (!box) return undefined;
  return unlessEmpty<ChartBoxLook>({
    fill: box.at("c:spPr", "a:noFill") ? TRANSPARENT : solidColor(box.child("c:spPr"), theme),
    outline: statedBorderOf(box, theme),
  });
}

export function readDataTable(table: MaybeElement, theme: MaybeTheme): ChartDataTable | undefined {
  if (!table) return undefined;
  return compact<ChartDataTable>({
    ...textLook(table, theme),
    rowLines: flag(isOn(table, "c:showHorzBorder")),
    columnLines: flag(isOn(table, "c:showVertBorder")),
    outline: flag(isOn(table, "c:showOutline")),
    keys: flag(isOn(table, "c:showKeys")),
    lineColor: solidColor(outlineOf(table), theme),
  });
}

export function read3DSettings(view: MaybeElement, plotArea: XmlElement, theme: MaybeTheme): Partial<ChartModel> {
  const surface = SURFACES.map((name) => plotArea.child(name)).find(Boolean);
  if (!surface && !PLOTS_3D.some((name) => plotArea.child(name))) return {};
  const seriesAxis = plotArea.given("c:serAx");
  const depthOf = (plot: XmlElement): ChartArea3D => ({
    rotX: intVal(view, "c:rotX") ?? 15,
    rotY: intVal(view, "c:rotY") ?? 20,
    gapDepthPct: intVal(plot, "c:gapDepth") ?? DEFAULT_GAP_PCT,
    serAxLabels:
      seriesAxis !== undefined && !isOn(seriesAxis, "c:delete") && val(seriesAxis, "c:tickLblPos") !== "none",
    rAngAx: val(view, "c:rAngAx") !== "0",
  });
  const depthPct = intVal(view, "c:depthPercent") ?? 100;
  if (surface) {
    const isContour = surface.name === "c:surfaceChart" && !view;
    return {
      surface: compact<ChartSurface>({
        ...depthOf(surface),
        ...(isContour && { rotX: 90, rotY: 0 }),
        rAngAx: false,
        depthPct,
        wireframe: flag(isOn(surface, "c:wireframe")),
        bandColors: perPointList(
          surface.child("c:bandFmts")?.all("c:bandFmt") ?? [],
          (band) => intVal(band, "c:idx"),
          (band) => solidColor(band.child("c:spPr"), theme),
        ),
      }),
    };
  }
  const bars = plotArea.child("c:bar3DChart");
  const areas = plotArea.child("c:area3DChart");
  const lines = plotArea.child("c:line3DChart");
  return {
    pseudo3D: true,
    rotXDeg: intVal(view, "c:rotX"),
    ...(plotArea.child("c:pie3DChart") && { firstSliceAngDeg: intVal(view, "c:rotY") }),
    bar3D: bars && { ...depthOf(bars), depthPct },
    area3D: areas && depthOf(areas),
    line3D: lines && depthOf(lines),
  };
}

import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact, unlessEmpty } from "../../../../shared/index.ts";
import type { ChartLegendLayout, ChartLegendPos, ChartModel } from "../../model/index.ts";
import { CHART_TEXTS, lookFields } from "../../model/portable.ts";
import { perPointList } from "./point-caches.ts";
import {
  above,
  decimalVal,
  flag,
  intVal,
  isHiddenText,
  isOn,
  type MaybeElement,
  type MaybeTheme,
  nonEmpty,
  placeOf,
  textDefaultsOf,
  val,
} from "./settings.ts";
import { textLook } from "./text-look.ts";

const LEGEND_POSITIONS: readonly ChartLegendPos[] = ["b", "t", "l", "r", "tr"];
const LEGEND_POS_ALIASES: ReadonlyMap<string, ChartLegendPos> = new Map([
  ["bottom", "b"],
  ["top", "t"],
  ["left", "l"],
  ["right", "r"],
]);

export function readLegend(legend: MaybeElement, theme: MaybeTheme): Partial<ChartModel> {
  if (!legend) return {};
  const text = textDefaultsOf(legend);
  const isUnplaced = !legend.child("c:overlay") && !legend.child("c:legendPos");
  return {
    legendPos: isHiddenText(text) ? undefined : normalizeLegendPos(val(legend, "c:legendPos")),
    legendOverlay: flag(isOn(legend, "c:overlay") || isUnplaced),
    legendLayout: readLegendLayout(legend),
    ...lookFields(CHART_TEXTS.legend, textLook(legend, theme)),
    legendEntryLooks: perPointList(
      legend.all("c:legendEntry"),
      (entry) => intVal(entry, "c:idx"),
      (entry) => unlessEmpty(textLook(entry, theme)),
    ),
    legendOmits: nonEmpty(
      legend.all("c:legendEntry").flatMap((entry) => (isOn(entry, "c:delete") ? (intVal(entry, "c:idx") ?? []) : [])),
    ),
  };
}

function normalizeLegendPos(value = ""): ChartLegendPos {
  return LEGEND_POSITIONS.find((code) => code === value) ?? LEGEND_POS_ALIASES.get(value.toLowerCase()) ?? "r";
}

function readLegendLayout(legend: XmlElement): ChartLegendLayout | undefined {
  const layout = legend.at("c:layout", "c:manualLayout");
  const place = placeOf(legend);
  return place && compact({ ...place, w: above(0, decimalVal(layout, "c:w")), h: above(0, decimalVal(layout, "c:h")) });
}

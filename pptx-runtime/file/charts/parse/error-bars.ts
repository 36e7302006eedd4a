import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact, sumOf } from "../../../../shared/index.ts";
import type { ChartErrorBars, ChartSeriesModel } from "../../model/index.ts";
import { readNumPoints } from "./point-caches.ts";
import { decimalVal, flag, isOn, type MaybeTheme, strokeOf, val } from "./settings.ts";

type Values = ChartSeriesModel["values"];

/**
 * Reads the error bars of a series. Undefined if their line is switched off. Only a scatter chart has values `across`.
 */
export function readErrorBars(
  bars: XmlElement,
  values: Values,
  across: Values | undefined,
  theme: MaybeTheme,
): ChartErrorBars | undefined {
  const stroke = strokeOf(bars, theme);
  if (!stroke) return undefined;
  const alongX = val(bars, "c:errDir") === "x" ? across : undefined;
  const sides = val(bars, "c:errBarType") ?? "both";
  const amounts = (side: "plus" | "minus") => errorAmounts(bars, side, alongX ?? values);
  return compact<ChartErrorBars>({
    ...stroke,
    isAcross: flag(alongX !== undefined),
    plus: sides === "minus" ? undefined : amounts("plus"),
    minus: sides === "plus" ? undefined : amounts("minus"),
    noEndCap: flag(isOn(bars, "c:noEndCap")),
  });
}

function errorAmounts(bars: XmlElement, side: "plus" | "minus", values: Values): Values {
  const amount = decimalVal(bars, "c:val") ?? 0;
  switch (val(bars, "c:errValType")) {
    case "cust": {
      const amounts = readNumPoints(bars.child(`c:${side}`));
      // A single amount applies to all points.
      return values.map((_, at) => amounts[amounts.length === 1 ? 0 : at]);
    }
    case "percentage":
      return values.map((value) => value && (Math.abs(value) * amount) / 100);
    case "stdDev": {
      // These bars have the same range at every point, around the mean of all values.
      const { mean, deviation } = spreadOf(values);
      const toMean = (value: number) => (side === "plus" ? mean - value : value - mean);
      return values.map((value) => (value === undefined ? undefined : toMean(value) + amount * deviation));
    }
    case "stdErr": {
      const { count, deviation } = spreadOf(values);
      return new Array<number>(values.length).fill(deviation / Math.sqrt(count));
    }
    default:
      return new Array<number>(values.length).fill(amount);
  }
}

function spreadOf(values: Values): { count: number; mean: number; deviation: number } {
  const present = values.filter((value) => value !== undefined);
  const count = Math.max(present.length, 1);
  const mean = sumOf(present) / count;
  const deviation = Math.sqrt(sumOf(present.map((value) => (value - mean) ** 2)) / Math.max(count - 1, 1));
  return { count, mean, deviation };
}

import type { XmlElement } from "../../../../ooxml/index.ts";
import { clamp, compact } from "../../../../shared/index.ts";
import type { ChartTrendLabel, ChartTrendline } from "../../model/index.ts";
import {
  above,
  decimalVal,
  flag,
  formatCodeOf,
  intVal,
  isOn,
  type MaybeTheme,
  strokeOf,
  unlessGeneral,
  val,
} from "./settings.ts";
import { textLook } from "./text-look.ts";
import { richLines } from "./titles.ts";

const FITS = ["exp", "linear", "log", "movingAvg", "poly", "power"] as const;

/** Reads a trendline. Undefined if its line is switched off. */
export function readTrendline(line: XmlElement, theme: MaybeTheme): ChartTrendline | undefined {
  const stroke = strokeOf(line, theme);
  const fit = FITS.find((name) => name === (val(line, "c:trendlineType") ?? "linear"));
  if (!stroke || !fit) return undefined;
  return compact<ChartTrendline>({
    ...stroke,
    fit,
    name: line.child("c:name")?.text || undefined,
    order: clamp(intVal(line, "c:order") ?? 2, 2, 6),
    period: Math.max(intVal(line, "c:period") ?? 2, 2),
    backward: above(0, decimalVal(line, "c:backward")),
    forward: above(0, decimalVal(line, "c:forward")),
    intercept: decimalVal(line, "c:intercept"),
    label: readLabel(line, theme),
  });
}

function readLabel(line: XmlElement, theme: MaybeTheme): ChartTrendLabel | undefined {
  const [equation, rSquared] = [flag(isOn(line, "c:dispEq")), flag(isOn(line, "c:dispRSqr"))];
  if (!equation && !rSquared) return undefined;
  const label = line.child("c:trendlineLbl");
  const layout = label?.at("c:layout", "c:manualLayout");
  const [x = 0, y = 0] = [decimalVal(layout, "c:x"), decimalVal(layout, "c:y")];
  return compact<ChartTrendLabel>({
    ...textLook(label, theme),
    equation,
    rSquared,
    text: (label && richLines(label).join("\n")) || undefined,
    numFmt: unlessGeneral(formatCodeOf(label)),
    movedBy: x || y ? { x, y } : undefined,
  });
}

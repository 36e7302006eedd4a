import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact, unlessEmpty } from "../../../../shared/index.ts";
import type { ChartAxisModel, ChartModel, ChartSeriesModel } from "../../model/index.ts";
import { AXIS_TEXTS, lookFields } from "../../model/portable.ts";
import { isOnAxis, type Plots, valueAxesOf } from "./plots.ts";
import {
  above,
  dashOf,
  decimalVal,
  flag,
  formatCodeOf,
  intVal,
  isHiddenText,
  isOn,
  isSwitchedOff,
  type MaybeElement,
  type MaybeTheme,
  outlineOf,
  solidColor,
  textDefaultsOf,
  turnOf,
  unlessGeneral,
  val,
} from "./settings.ts";
import { textLook } from "./text-look.ts";
import { readAxisTitle, readCaption } from "./titles.ts";

const AUTOMATIC_GRID_COLOR = "#E6E6E6";

const TICK_MARKS = ["in", "out", "cross"] as const;
const ENDS = ["min", "max"] as const;
const TIME_UNITS = ["days", "months", "years"] as const;

type ChartAxes = Pick<ChartModel, "catAxis" | "valAxis" | "valAxis2" | "scatterAxes">;

export function readAxes(
  plotArea: XmlElement,
  plots: Plots,
  series: readonly ChartSeriesModel[],
  theme: MaybeTheme,
): ChartAxes {
  const cartesian = plots.all.filter(({ kind }) => kind !== "scatter");
  const valueAxes = cartesian.length > 0 ? valueAxesOf(plotArea, cartesian) : plotArea.all("c:valAx");
  const valueAxisAt = (side: string) => valueAxes.find((axis) => val(axis, "c:axPos") === side) ?? valueAxes[0];
  if (plots.chosen.kind === "scatter" && valueAxes.length >= 2) {
    const x = valueAxisAt("b");
    const y = valueAxes.find((axis) => axis !== x);
    return { catAxis: parseAxis(x, theme), valAxis: parseAxis(y, theme) };
  }

  const category = categoryAxisOf(plotArea);
  const values = valueAxisAt("l");
  const catAxis = compact<ChartAxisModel>({
    ...parseAxis(category, theme),
    isDate: flag(category?.name === "c:dateAx"),
    baseTimeUnit: timeUnit(category, "c:baseTimeUnit"),
    majorTimeUnit: timeUnit(category, "c:majorTimeUnit"),
    edgeToEdge: flag(val(values, "c:crossBetween") === "midCat"),
  });
  return {
    catAxis: unlessEmpty(catAxis),
    valAxis: parseValueAxis(
      values,
      theme,
      series.find(({ secondaryAxis }) => !secondaryAxis),
    ),
    valAxis2: parseValueAxis(
      plots.secondaryAxis,
      theme,
      series.find(({ secondaryAxis }) => secondaryAxis),
    ),
    scatterAxes: unlessEmpty(readScatterAxes(plotArea, plots, valueAxes, theme)),
  };
}

function readScatterAxes(
  plotArea: XmlElement,
  plots: Plots,
  shared: readonly XmlElement[],
  theme: MaybeTheme,
): NonNullable<ChartModel["scatterAxes"]> {
  const points = plots.all.find(({ kind }) => kind === "scatter");
  const own = plotArea.all("c:valAx").filter((axis) => points && isOnAxis(points, axis) && !shared.includes(axis));
  const read = (...sides: string[]) => {
    const axis = own.find((one) => sides.includes(val(one, "c:axPos") ?? ""));
    return axis && (parseAxis(axis, theme) ?? {});
  };
  return compact({ x: read("b", "t"), y: read("l", "r") });
}

function timeUnit(axis: MaybeElement, name: string): ChartAxisModel["baseTimeUnit"] {
  return TIME_UNITS.find((unit) => unit === val(axis, name));
}

/** The visible category axis, or else the first one. */
export function categoryAxisOf(plotArea: XmlElement): MaybeElement {
  const axes = [...plotArea.all("c:catAx"), ...plotArea.all("c:dateAx")];
  return axes.find((axis) => !isOn(axis, "c:delete")) ?? axes[0];
}

/** Reads a value axis. If it follows the cells, its numbers have the format of the first series. */
function parseValueAxis(
  axis: MaybeElement,
  theme: MaybeTheme,
  first: ChartSeriesModel | undefined,
): ChartAxisModel | undefined {
  const isLinked = axis?.child("c:numFmt")?.flag("sourceLinked");
  return unlessEmpty(
    compact<ChartAxisModel>({ numFmt: isLinked ? first?.numFmt : undefined, ...parseAxis(axis, theme) }),
  );
}

/** Reads an axis. Undefined if it has no settings that are part of the model. */
function parseAxis(axis: MaybeElement, theme: MaybeTheme): ChartAxisModel | undefined {
  if (!axis) return undefined;
  const scaling = axis.child("c:scaling");
  const model = compact<ChartAxisModel>({
    hidden: flag(isOn(axis, "c:delete")),
    min: decimalVal(scaling, "c:min"),
    max: decimalVal(scaling, "c:max"),
    reversed: flag(val(scaling, "c:orientation") === "maxMin"),
    logBase: above(1, decimalVal(scaling, "c:logBase")),
    crossing: ENDS.find((end) => end === val(axis, "c:crosses")) ?? decimalVal(axis, "c:crossesAt"),
    ...readTickLabels(axis, theme),
    lineColor: solidColor(outlineOf(axis), theme),
    lineHidden: flag(isSwitchedOff(outlineOf(axis))),
    lineWidthEmu: above(0, outlineOf(axis)?.int("w")),
    majorTickMark: TICK_MARKS.find((mark) => mark === val(axis, "c:majorTickMark")),
    ...readMajorGridlines(axis.child("c:majorGridlines"), theme),
    ...readMinorGridlines(axis.child("c:minorGridlines"), theme),
    majorUnit: above(0, decimalVal(axis, "c:majorUnit")),
    minorUnit: above(0, decimalVal(axis, "c:minorUnit")),
    tickLblSkip: above(1, intVal(axis, "c:tickLblSkip")),
    tickMarkSkip: above(1, intVal(axis, "c:tickMarkSkip")),
    ...readAxisTitle(axis.child("c:title"), theme),
    ...readDisplayUnit(axis.child("c:dispUnits"), theme),
  });
  return unlessEmpty(model);
}

function readTickLabels(axis: XmlElement, theme: MaybeTheme): ChartAxisModel {
  const text = textDefaultsOf(axis);
  const look = textLook(axis, theme);
  const turn = turnOf(axis.at("c:txPr", "a:bodyPr"));
  return {
    tickLblHidden: flag(val(axis, "c:tickLblPos") === "none"),
    tickLblLow: flag(val(axis, "c:tickLblPos") === "low"),
    tickLblHigh: flag(val(axis, "c:tickLblPos") === "high"),
    // A size of zero makes the labels invisible, but they still exist.
    ...lookFields(AXIS_TEXTS.labels, text?.int("sz") === 0 ? { ...look, sizePt: 0 } : look),
    tickLblGarbage: flag(isHiddenText(text)),
    labelRotDeg: (turn !== "stacked" && turn) || undefined,
    labelStacked: flag(turn === "stacked"),
    numFmt: unlessGeneral(formatCodeOf(axis)),
  };
}

/** The display units that have names in the format. */
export const BUILT_IN_UNITS: Readonly<Record<string, [factor: number, name: string]>> = {
  hundreds: [1e2, "百"],
  thousands: [1e3, "千"],
  tenThousands: [1e4, "万"],
  hundredThousands: [1e5, "十万"],
  millions: [1e6, "百万"],
  tenMillions: [1e7, "千万"],
  hundredMillions: [1e8, "亿"],
  billions: [1e9, "十亿"],
  trillions: [1e12, "万亿"],
};

function readDisplayUnit(units: MaybeElement, theme: MaybeTheme): ChartAxisModel {
  const [builtIn, name = ""] = BUILT_IN_UNITS[val(units, "c:builtInUnit") ?? ""] ?? [];
  const displayUnit = builtIn ?? above(0, decimalVal(units, "c:custUnit"));
  const label = units?.child("c:dispUnitsLbl");
  return displayUnit ? { displayUnit, unitLabel: label && readCaption(label, theme, name) } : {};
}

function readMajorGridlines(gridlines: MaybeElement, theme: MaybeTheme): ChartAxisModel {
  const line = outlineOf(gridlines);
  if (!gridlines || isSwitchedOff(line)) return {};
  const color = solidColor(line, theme);
  const dash = dashOf(line);
  return {
    gridColor: color ?? AUTOMATIC_GRID_COLOR,
    gridColorAuto: flag(!color),
    gridDash: flag(dash !== undefined),
    gridDashVal: dash,
    gridWidthEmu: above(0, line?.int("w")),
  };
}

function readMinorGridlines(gridlines: MaybeElement, theme: MaybeTheme): ChartAxisModel {
  const line = outlineOf(gridlines);
  if (!gridlines || isSwitchedOff(line)) return {};
  const color = solidColor(line, theme);
  return color ? { minorGridColor: color, minorGridWidthEmu: above(0, line?.int("w")) } : { minorGridAuto: true };
}

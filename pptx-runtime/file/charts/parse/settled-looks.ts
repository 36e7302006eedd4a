/**
 * Removes the default values from the formats of a chart after it was read. Programs often write for every text that it
 * isn't bold and has the theme's font, which only matters if the chart's own text differs, and repeat a format at the
 * labels of each series.
 */
import { compact, unlessEmpty } from "../../../../shared/index.ts";
import type { ChartAxisModel, ChartLabelLook, ChartModel, ChartTextLook } from "../../model/index.ts";
import {
  AXIS_TEXTS,
  CHART_TEXTS,
  defaultLookFields,
  defaultLookIn,
  fontNames,
  LOOK_PROPERTIES,
  lookFields,
  lookIn,
} from "../../model/portable.ts";

export function settleLooks(chart: ChartModel): ChartModel {
  const usual = defaultLookIn(chart);
  const usualTitle = { ...usual, bold: true };
  const settleAxis = (axis: ChartAxisModel | undefined) =>
    axis &&
    unlessEmpty({
      ...axis,
      ...lookFields(AXIS_TEXTS.labels, differingLook(lookIn(AXIS_TEXTS.labels, axis), usual)),
      ...lookFields(AXIS_TEXTS.title, differingLook(lookIn(AXIS_TEXTS.title, axis), usualTitle)),
    });

  const labelLooks = chart.series.map(({ labelLook }) => labelLook && differingLook(labelLook, usual));
  const shared = sharedLook(labelLooks.flatMap((look, index) => (chart.series[index]?.dataLabels && look) || []));
  const { x, y } = chart.scatterAxes ?? {};
  return compact<ChartModel>({
    ...chart,
    ...defaultLookFields(differingLook(usual, {})),
    ...lookFields(CHART_TEXTS.title, differingLook(lookIn(CHART_TEXTS.title, chart), usualTitle)),
    ...lookFields(CHART_TEXTS.legend, differingLook(lookIn(CHART_TEXTS.legend, chart), usual)),
    ...lookFields(CHART_TEXTS.dataLabels, shared),
    series: chart.series.map((series, index) => {
      const look = labelLooks[index];
      return compact({ ...series, labelLook: look && without(shared, look) });
    }),
    dataLabelPoints: chart.dataLabelPoints?.map((point) => differingLook(point, usual)),
    catAxis: settleAxis(chart.catAxis),
    valAxis: settleAxis(chart.valAxis),
    valAxis2: settleAxis(chart.valAxis2),
    scatterAxes: chart.scatterAxes && compact({ x: x && (settleAxis(x) ?? {}), y: y && (settleAxis(y) ?? {}) }),
  });
}

/** The part of a look that differs from the text's default. */
function differingLook<Look extends ChartTextLook>(look: Look, usual: ChartTextLook): Look {
  const [fonts, usualFonts] = [fontNames({ ...usual, ...look }), fontNames(usual)];
  const isInUsualFonts = fonts.latin === usualFonts.latin && fonts.eastAsian === usualFonts.eastAsian;
  return compact({
    ...look,
    bold: look.bold || (usual.bold ? look.bold : undefined),
    italic: look.italic || (usual.italic ? look.italic : undefined),
    script: look.script === usual.script ? undefined : look.script,
    ...(isInUsualFonts && { font: undefined, eaFont: undefined }),
  });
}

function sharedLook([first, ...others]: readonly ChartTextLook[]): ChartTextLook {
  if (!first) return {};
  const shared = LOOK_PROPERTIES.filter((property) => others.every((other) => other[property] === first[property]));
  return Object.fromEntries(shared.map((property) => [property, first[property]]));
}

function without(shared: ChartTextLook, look: ChartLabelLook): ChartLabelLook {
  const repeated = LOOK_PROPERTIES.filter((property) => look[property] === shared[property]);
  return compact({ ...look, ...Object.fromEntries(repeated.map((property) => [property, undefined])) });
}

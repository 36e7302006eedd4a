/** Reads charts, as far as the newer format supports them. */
import { rgbToHex } from "../../../../ooxml/drawing/portable.ts";
import { compact, readIfComplete } from "../../../../shared/index.ts";
import type { ChartSeries } from "../../../book/index.ts";
import type { PlotKind } from "../../saving/drawings/chart-markup.ts";
import { type FormulaNames, formulaText } from "./formulas.ts";
import { Fields, recordsFrom } from "./records.ts";

const CHART = {
  lineLook: 0x1007,
  areaLook: 0x100a,
  labels: 0x100c,
  text: 0x100d,
  series: 0x1003,
  dataLook: 0x1006,
  group: 0x1014,
  legend: 0x1015,
  bars: 0x1017,
  lines: 0x1018,
  pie: 0x1019,
  areas: 0x101a,
  points: 0x101b,
  axis: 0x101d,
  axisText: 0x1025,
  axisScale: 0x101f,
  axisLine: 0x1021,
  textLink: 0x1027,
  begin: 0x1033,
  end: 0x1034,
  web: 0x103e,
  filledWeb: 0x1040,
  axes: 0x1041,
  seriesGroup: 0x1045,
  source: 0x1051,
} as const;

interface ChartNode {
  readonly type: number;
  readonly data: Uint8Array;
  readonly children: ChartNode[];
}

export interface OldSeries extends ChartSeries {
  /** A literal name, which doesn't come from a cell. */
  readonly title?: string;
  readonly color?: string;
  readonly pointColors: Readonly<Record<string, string>>;
}

export interface OldPlot {
  readonly kind: PlotKind;
  readonly grouping?: "stacked" | "percentStacked";
  readonly isSecondary: boolean;
  readonly gapWidth?: number;
  readonly holeSize?: number;
  readonly labels?: "value" | "percent" | "category-percent";
  readonly series: readonly OldSeries[];
}

export interface OldChart {
  readonly title?: string;
  readonly legend?: "bottom" | "top" | "right" | "left";
  readonly axisTitles: { readonly category?: string; readonly value?: string };
  readonly hasGridlines: boolean;
  readonly valueAxis?: { readonly min?: number; readonly max?: number };
  readonly plots: readonly OldPlot[];
}

/** The records between a begin and an end record are the children of the record before them. */
function treeOf(stream: Uint8Array, start: number): ChartNode[] {
  const root: ChartNode = { type: 0, data: new Uint8Array(), children: [] };
  const open = [root];
  for (const { type, data } of recordsFrom(stream, start)) {
    const parent = open.at(-1) ?? root;
    if (type === CHART.begin) open.push(parent.children.at(-1) ?? parent);
    else if (type === CHART.end) open.pop();
    else parent.children.push({ type, data, children: [] });
  }
  return root.children;
}

function* all(nodes: readonly ChartNode[], type: number): Generator<ChartNode> {
  for (const node of nodes) {
    if (node.type === type) yield node;
    yield* all(node.children, type);
  }
}

const own = ({ children }: ChartNode, type: number) => children.filter((child) => child.type === type);

/** The colour of a chart's element. Undefined for an automatic one. */
function colorOf(look: ChartNode): string | undefined {
  const area = own(look, CHART.areaLook)[0];
  const line = own(look, CHART.lineLook)[0];
  const flags = area && new Fields(area.data).skip(10).u16();
  const source = area && flags !== undefined && !(flags & 1) ? area : line;
  if (!source || (source === line && new Fields(source.data).skip(8).u16() & 1)) return undefined;
  const [red = 0, green = 0, blue = 0] = source.data;
  return rgbToHex(red, green, blue);
}

const WHOLE_SERIES = 0xffff;

function readSeries(node: ChartNode, names: FormulaNames): OldSeries & { readonly group: number } {
  const references: (string | undefined)[] = [];
  for (const { data } of own(node, CHART.source)) {
    const fields = new Fields(data);
    const [part, kind] = [fields.u8(), fields.u8()];
    const size = fields.skip(4).u16();
    if (kind === 2) references[part] = formulaText(fields.take(size), names);
  }
  const texts = own(node, CHART.text).map(({ data }) => new Fields(data).skip(2).shortText());
  const pointColors: Record<string, string> = {};
  let color: string | undefined;
  for (const look of own(node, CHART.dataLook)) {
    const point = new Fields(look.data).u16();
    const found = colorOf(look);
    if (point === WHOLE_SERIES) color = found;
    else if (found) pointColors[point] = found;
  }
  const group = own(node, CHART.seriesGroup)[0];
  const [name, values, categories] = references;
  return {
    ...compact({ name, values, categories, color, title: texts[0] || undefined }),
    pointColors,
    group: group ? new Fields(group.data).u16() : 0,
  };
}

function labelsOf(node: ChartNode): OldPlot["labels"] {
  const [labels] = all([node], CHART.labels);
  const flags = labels ? new Fields(labels.data).u16() : 0;
  if (flags & 0x04) return "category-percent";
  return flags & 0x02 ? "percent" : flags & 0x01 ? "value" : undefined;
}

type PlotLook = Omit<OldPlot, "series" | "isSecondary">;

const stacking = (isStacked: number, isWhole: number) =>
  isWhole ? "percentStacked" : isStacked ? "stacked" : undefined;

function plotLook(group: ChartNode): PlotLook | undefined {
  for (const { type, data } of group.children) {
    const fields = new Fields(data);
    if (type === CHART.bars) {
      const [, gapWidth, flags] = [fields.u16(), fields.u16(), fields.u16()];
      return compact({ kind: flags & 1 ? "bar" : "column", gapWidth, grouping: stacking(flags & 2, flags & 4) });
    }
    if (type === CHART.lines || type === CHART.areas) {
      const flags = fields.u16();
      return compact({ kind: type === CHART.lines ? "line" : "area", grouping: stacking(flags & 1, flags & 2) });
    }
    if (type === CHART.pie) {
      const holeSize = fields.skip(2).u16();
      return holeSize ? { kind: "doughnut", holeSize } : { kind: "pie" };
    }
    if (type === CHART.points) return { kind: "scatter" };
    if (type === CHART.web || type === CHART.filledWeb) return { kind: "radar" };
  }
  return undefined;
}

const TITLE = 1;
const VALUE_AXIS = 2;
const CATEGORY_AXIS = 3;
const LEGEND_PLACES = new Map([
  [0, "bottom"],
  [2, "top"],
  [4, "left"],
] as const);

function titleFor(nodes: readonly ChartNode[], wanted: number): string | undefined {
  for (const node of all(nodes, CHART.axisText)) {
    const link = own(node, CHART.textLink)[0];
    const text = own(node, CHART.text)[0];
    if (link && text && new Fields(link.data).u16() === wanted) return new Fields(text.data).skip(2).shortText();
  }
  return undefined;
}

function boundsOf(axis: ChartNode | undefined): OldChart["valueAxis"] {
  const scale = axis && own(axis, CHART.axisScale)[0];
  if (!scale) return undefined;
  const fields = new Fields(scale.data);
  const [min, max, flags] = [fields.f64(), fields.f64(), fields.skip(24).u16()];
  const found = compact({ min: flags & 1 ? undefined : min, max: flags & 2 ? undefined : max });
  return Object.keys(found).length > 0 ? found : undefined;
}

/** Reads a chart. Undefined for the few kinds that the newer format doesn't have, such as surfaces. */
export function readChart(stream: Uint8Array, start: number, names: FormulaNames): OldChart | undefined {
  const nodes = treeOf(stream, start);
  const series = [...all(nodes, CHART.series)].flatMap((node) => readIfComplete(() => readSeries(node, names)) ?? []);
  const groups = [...all(nodes, CHART.axes)].flatMap((axes) => {
    const isSecondary = new Fields(axes.data).u16() === 1;
    return own(axes, CHART.group).map((node) => ({ node, isSecondary }));
  });
  const plots = groups.flatMap(({ node, isSecondary }, at) => {
    const look = plotLook(node);
    const shown = series.filter(({ group, values }) => group === at && values);
    const labels = labelsOf(node);
    return look && shown.length > 0 ? { ...look, isSecondary, series: shown, ...(labels && { labels }) } : [];
  });
  if (plots.length === 0) return undefined;
  const [legend] = all(nodes, CHART.legend);
  const valueAxis = [...all(nodes, CHART.axis)].find(({ data }) => new Fields(data).u16() === 1);
  const place = legend && LEGEND_PLACES.get(new Fields(legend.data).skip(16).u8() as 0);
  return compact({
    title: titleFor(nodes, TITLE),
    legend: legend && (place ?? "right"),
    axisTitles: compact({ category: titleFor(nodes, CATEGORY_AXIS), value: titleFor(nodes, VALUE_AXIS) }),
    hasGridlines: (valueAxis ? own(valueAxis, CHART.axisLine) : []).some(({ data }) => new Fields(data).u16() === 1),
    valueAxis: boundsOf(valueAxis),
    plots,
  });
}
